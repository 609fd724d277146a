/*
 * Shows one order in a modal with its payments and items, and can delete it from the cloud. The
 * modal opens with the sale the report already has; openOrderModal then asks the server and
 * replaces it, so the parts below are drawn again from fresh money sums. Deleting goes through a
 * question, a PIN and a cloud call, and the caller is told once the order is gone. Amounts are
 * counted in cents and become text when drawn.
 */
import { doc, getDocFromServer } from "firebase/firestore";
import { html, nothing, type TemplateResult } from "lit-html";
import { centsOf, toCents } from "../../../base/money";
import { firstText, messageOf, textOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { awaitAnswer, branchCollection } from "../../../services/cloud/branch";
import { callCloud } from "../../../services/cloud/functions";
import { linesOf, type OrderLine } from "../../../services/orders/rules/items/line";
import { lineTexts } from "../../../services/orders/rules/items/line-texts";
import { hasPaidStatus, overText } from "../../../services/orders/rules/money/money";
import { type ListedPayment, paymentsOf } from "../../../services/orders/rules/money/taken";
import { TENDER_NAMES, TENDERS } from "../../../services/orders/rules/money/tenders";
import { getFullNumber } from "../../../services/orders/rules/numbers";
import type { CloudOrderId } from "../../../services/orders/rules/order-document";
import { hasUnsentWork, isLikelyLocalRow } from "../../../services/orders/rules/order-row";
import { getOrderCreatedAtForDisplay } from "../../../services/orders/rules/sales/date";
import { saleOf } from "../../../services/orders/rules/sales/takings";
import { withSoundLists } from "../../../services/orders/rules/today/sound-lists";
import { openPermPinModal } from "../../../services/permissions/prompts";
import { button } from "../../../ui/controls/button";
import { askConfirm } from "../../../ui/overlays/dialog";
import { openModal } from "../../../ui/overlays/modal";
import {
  editedAtOf,
  getOrderSentAtForDisplay,
  getOrderVoidedAtForDisplay,
  type ReportOrder,
  type Sale,
} from "../figures/dates";
import { getOrderSentModeLabel, isFree, isLate, paidAtOf } from "../figures/statuses";
import {
  deductionText,
  formatCurrency,
  formatReportDateOnly,
  formatReportTimeOnly,
  momentText,
} from "../texts";

interface OrderOptions {
  branch: string;
  /** Whether lines that were taken off may be seen. */
  showsDeleted: boolean;
  /** The order is gone from the cloud. */
  deleted: () => void;
}

/** One order with all that the figures took from it: at once as the report has it, then as the cloud has it now. */
export function openOrderModal(given: Sale, { branch, showsDeleted, deleted }: OrderOptions): void {
  // These three change while the modal is open. `content` reads them at each draw, so every change
  // must be followed by modal.redraw().
  let sale = given;
  let note = "";
  let isDeleting = false;
  const { id = "" } = given.order;
  const label = `#${getFullNumber(given.order)}`;

  // Runs the whole deletion with the button marked busy. On success the modal closes before the
  // caller hears of it; if it was refused or called off, the button comes back and the order stays
  // open.
  const erase = async () => {
    isDeleting = true;
    modal.redraw();
    if (await deleteOrderFromReports({ id, branch, label })) {
      modal.close();
      deleted();
      return;
    }
    isDeleting = false;
    modal.redraw();
  };

  const modal = openModal({
    name: "orderModal",
    title: `Order ${label}`,
    size: "large",
    // `modal` is not yet assigned while openModal gets these options. That works because the
    // function looks it up when it is called, not when it is made.
    onDismiss: () => modal.close(),
    content: () => html`<div id="orderModalBody" class="report-order">
      ${note ? html`<p class="late" role="status">${note}</p>` : nothing} ${facts(sale, branch)}
      <div class="report-order-parts">
        <section>${payment(sale)}</section>
        <section>${items(sale, showsDeleted)}</section>
      </div>
      <footer data-action="delete-order" data-order-id=${id} data-branch=${branch} data-order-number=${label.slice(1)}>
        ${button({
          label: isDeleting ? "Deleting..." : "Delete from Database",
          sign: "trash",
          look: "delete",
          busy: isDeleting,
          disabled: isLikelyLocalRow(given.order) ? "This order has not reached the cloud yet." : undefined,
          onTap: erase,
        })}
      </footer>
    </div>`,
  });

  // the cloud does not know yet what this till has still to send
  if (isLikelyLocalRow(given.order) || hasUnsentWork(given.order)) return;
  // The second function handles a read that failed, which says nothing about whether the order
  // exists; an answer without an order says that it is gone. In both cases the sale from the
  // figures stays in sight under the note.
  findOrder(branch, id).then(
    (order) => {
      // The cloud has the bare order, so money, kind and takings are worked out again before it is
      // drawn.
      if (order) sale = saleOf(order);
      else note = "Order not found: it was deleted after these figures were read.";
      modal.redraw();
    },
    () => {
      note = "The cloud does not answer. This is the order as the figures have it.";
      modal.redraw();
    },
  );
}

/**
 * Undefined means that the server has no such order. Not reaching the server rejects instead, and
 * both callers depend on that difference.
 */
async function findOrder(branch: string, id: string): Promise<ReportOrder | undefined> {
  // Asks the server and not the local cache, which could still hold an order deleted elsewhere.
  const found = await awaitAnswer(getDocFromServer(doc(branchCollection("orders", branch), id)));
  // The id comes after the data, so the document's own id wins over an `id` field stored in it.
  return found.exists() ? withSoundLists({ ...(found.data() as ReportOrder), id }) : undefined;
}

/** Answers whether the order is gone. Who may delete it, the cloud says by the PIN. */
async function deleteOrderFromReports(order: {
  id: string;
  branch: string;
  label: string;
}): Promise<boolean> {
  const { id, branch, label } = order;
  const isMeant = await askConfirm({
    title: `Delete order ${label} from database?`,
    message: "This cannot be undone.",
    confirmLabel: "Delete",
    dangerous: true,
  });
  // Calling it off here leaves before the PIN is asked for and before anything is sent.
  if (!isMeant) return false;
  const texts = {
    title: "Employee PIN",
    subtitle: "Delete Order",
    message: `Enter PIN to delete order ${label}.`,
    confirmLabel: "Delete",
  };
  // The function runs with the PIN that was entered. It answers `refused` with a text for the
  // prompt, or `result` once the order is gone.
  const isGone = await openPermPinModal(texts, async (pin) => {
    try {
      await callCloud("deleteOrderByPin", { orderId: id as CloudOrderId, branchCode: branch, pin });
    } catch (error) {
      // the answer may have got lost on its way
      const isThere = await findOrder(branch, id).catch(() => true);
      // The call failed, but the order may be deleted all the same. If the server no longer has
      // it, that counts as success; if this check fails too, the order is taken to be still there
      // and the first error is told.
      if (isThere) return { refused: `Delete failed: ${messageOf(error)}` };
    }
    return { result: true };
  });
  // Whatever else the prompt ends with counts as not deleted, so the report is not read again for
  // nothing.
  return isGone === true;
}

function facts(sale: Sale, branch: string): TemplateResult {
  const { order, money, kind } = sale;
  // One cent still due is let pass: paid 1999 with 1 due is PAID. With nothing due and nothing
  // paid, the stored status has to say paid; otherwise isFree decides between NOTHING DUE and
  // UNPAID. A refund counts as paid whatever is due.
  const isPaid = kind === "refund" || (money.due <= 1 && (money.paid > 0 || hasPaidStatus(order)));
  const payment = isPaid ? "PAID" : isFree(sale) ? "NOTHING DUE" : "UNPAID";
  // The status as stored, shown as "raw" where it differs from the one worked out above. An empty
  // one becomes a dash, which differs too and is therefore shown.
  const stored = textOf(order.paymentStatus).toUpperCase() || "—";
  const created = getOrderCreatedAtForDisplay(order);
  const sent = getOrderSentAtForDisplay(order);
  const mode = getOrderSentModeLabel(order);
  // The first time that is known, from creation down to payment, so that an order without a
  // creation time still gets a date.
  const day = created ?? sent ?? editedAtOf(order) ?? paidAtOf(order);
  const times: [string, number | undefined][] = [
    ["Paid", paidAtOf(order)],
    ["Edited", editedAtOf(order)],
    ["Voided", getOrderVoidedAtForDisplay(order)],
  ];
  return html`<p>
      <b>Payment: ${payment}</b>${stored === payment ? nothing : ` (raw:${stored})`} • Status:
      ${firstText(order.orderStatus, order.status).toUpperCase() || "—"} •
      <span class="ui-badge ui-badge-off">${branch}</span>
    </p>
    <p class="ui-number">
      Date: ${formatReportDateOnly(day) || "—"}
      ${created === undefined ? nothing : ` • Created: ${formatReportTimeOnly(created)}`}
      ${
        sent === undefined
          ? nothing
          : html` • <span class=${isLate(created, sent) ? "late" : nothing}
              >Sent: ${formatReportTimeOnly(sent)}${mode && ` (${mode})`}</span
            >`
      }
      ${times.map(([name, time]) => (time === undefined ? nothing : ` • ${name}: ${formatReportTimeOnly(time)}`))}
    </p>`;
}

/**
 * Draws the sums first, then each payment entry by time. For a refund the amounts come from
 * `takings`, what this sale moved, and not from the order's whole money.
 */
function payment({ order, money, kind, takings }: Sale): TemplateResult {
  const { paid, due, addonsDue, refunded } = money;
  const isRefund = kind === "refund";
  const ways = isRefund ? takings : money;
  // An entry without a readable time gets 0: it sorts to the front, and paymentEntry leaves its
  // time out. The sort works on the mapped copy, not on the list from paymentsOf.
  const entries = paymentsOf(order)
    .map((payment) => ({ ...payment, at: readTime(payment.entry.at) ?? 0 }))
    .sort((one, other) => one.at - other.at);
  const over = isRefund ? "" : overText(money);
  // Anything due wins: 1500 paid with 500 due is "owing". With nothing due, a sale without payment
  // is "nothing", but a refund gets no mark.
  const look = due > 0 ? "owing" : paid === 0 && !isRefund ? "nothing" : "";
  // A refund shows as a negative payment: 1250 cents given back stand as -1250 under Paid.
  return html`<h2>Payment</h2>
    <div class="report-paid ui-number ${look}">
      <p>Paid: ${formatCurrency(isRefund ? -takings.refunded.total : paid)}</p>
      <p>Remaining: ${formatCurrency(due)}</p>
      ${addonsDue > 0 ? html`<p>Add-ons due: ${formatCurrency(addonsDue)}</p>` : nothing}
      <p>${TENDER_NAMES.map((tender) => `${TENDERS[tender].word}: ${formatCurrency(ways[tender])}`).join(" · ")}</p>
      ${refunded.total > 0 ? html`<p>Refunded: ${formatCurrency(refunded.total)}</p>` : nothing}
      ${over ? html`<p>${over}</p>` : nothing}
    </div>
    ${entries.length === 0 ? html`<p class="quiet">No payment entries.</p>` : nothing}
    <ol>${entries.map(paymentEntry)}</ol>`;
}

/**
 * `at` is in milliseconds, with 0 for a time that could not be read.
 */
type Entry = ListedPayment & { at: number };

/**
 * `place` is the index from the map and starts at 0, hence the 1 added for the number shown.
 */
function paymentEntry({ entry, method, cents, at }: Entry, place: number): TemplateResult {
  // What was handed over and given back comes from the raw entry, while Applied is the amount
  // already worked out for the listed payment.
  const [received, change] = [entry.amountReceived, entry.changeDue].map((amount) =>
    formatCurrency(centsOf(amount)),
  );
  return html`<li class="ui-number">
    <div>
      <b>${place + 1}. ${method.toUpperCase() || "UNKNOWN"}</b>
      <small>Applied: ${formatCurrency(cents)} · Received: ${received} · Change: ${change}</small>
      ${at > 0 ? html`<small>${momentText(at)}</small>` : nothing}
      ${textOf(entry.note) ? html`<small>📝 ${textOf(entry.note)}</small>` : nothing}
    </div>
    <b>${formatCurrency(cents)}</b>
  </li>`;
}

/**
 * Splits the lines into those that count and those taken off. The latter are drawn just for
 * somebody who may see them, and if no line counts, the text tells an empty order from one whose
 * lines were all taken off.
 */
function items({ order, money }: Sale, showsDeleted: boolean): TemplateResult {
  const lines = linesOf(order);
  const live = lines.filter(({ voided }) => !voided);
  const deleted = showsDeleted ? lines.filter(({ voided }) => voided) : [];
  // Each line is turned into cents before adding, so the subtotal is the sum of the very amounts
  // behind the rows: 3 at 2.50 and 1 at 4.00 give 750 + 400 = 1150. Discount and tax are not in
  // it.
  const subtotal = live.reduce((sum, line) => sum + priceOf(line), 0);
  return html`<h2>Items</h2>
    ${live.length === 0 ? html`<p class="quiet">${lines.length === 0 ? "No items." : "No active items."}</p>` : nothing}
    <ul>${live.map(itemRow)}</ul>
    ${
      live.length > 0
        ? html`<p class="report-order-sum ui-number">
            Subtotal: ${formatCurrency(subtotal)}
            ${money.discount > 0 ? html`<br />Discount: ${deductionText(money.discount)}` : nothing}
            ${order.taxExempt ? html`<br />Tax exempt` : nothing}
          </p>`
        : nothing
    }
    ${
      deleted.length > 0
        ? html`<h2 class="late">Deleted Items</h2>
            <ul class="report-order-deleted">${deleted.map(itemRow)}</ul>`
        : nothing
    }`;
}

/** Also of a line that was taken off: what it would cost. */
const priceOf = ({ unitPrice, quantity }: OrderLine) => toCents(unitPrice * quantity);

function itemRow(line: OrderLine): TemplateResult {
  // The first text is the item's own, the rest are its additions and notes. Without any text the
  // line's plain name stands in.
  const [name, ...others] = lineTexts(line);
  const cents = priceOf(line);
  // A line that costs nothing shows no amount at all, rather than a zero.
  return html`<li>
    <div>
      <span class="report-order-line">
        ${line.quantity}x ${name?.text ?? line.name}
        ${others.map(({ kind, text }) => html`<small>${kind === "note" ? "📝 " : ""}${text}</small>`)}
      </span>
      ${line.refunds.map(
        ({ qty = 0, total, method }) =>
          html`<small class="late">${qty}x refunded: ${formatCurrency(centsOf(total))} ${method ?? ""}</small>`,
      )}
      ${line.voided ? voidNote(line) : nothing}
    </div>
    ${cents === 0 ? nothing : html`<b class="ui-number">${formatCurrency(Math.abs(cents))}</b>`}
  </li>`;
}

/**
 * Reason, person and time may each be absent, and what is absent leaves no empty label behind.
 */
function voidNote({ stored = {} }: OrderLine): TemplateResult {
  const [reason, by] = [stored.voidReason, stored.voidedBy].map(textOf);
  // A time that can't be read is shown as it was stored, so the record isn't lost from sight.
  const at = formatReportTimeOnly(readTime(stored.voidedAt)) || textOf(stored.voidedAt);
  // Empty parts are dropped before joining, so the dot stands just between two that are there.
  const details = [by && `By: ${by}`, at && `At: ${at}`].filter(Boolean).join(" • ");
  return html`<small>${reason ? html`<span class="ui-badge ui-badge-unpaid">${reason}</span>` : nothing} ${details}</small>`;
}
