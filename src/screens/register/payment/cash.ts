/*
 * Builds the cash part of the payment dialog. cashForm keeps the typed amount and the busy mark in
 * its closure and returns a function that draws them, so they outlive each redraw. A tap on the
 * confirm button or Enter runs confirm, which guards take: amount, PIN, card check, then the
 * amount once more before the payment is stored. Only after that does the dialog close and the
 * drawer open.
 */
import { html, type TemplateResult } from "lit-html";
import { type Cents, moneyText } from "../../../base/money";
import type { TodayOrderRow } from "../../../services/orders/today";
import { namesOf } from "../../../services/payments/card/names";
import { mayTakeCash } from "../../../services/payments/card/run";
import { takeTogether } from "../../../services/payments/take-payment";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { openCashDrawerByContext } from "../../../services/printing/drawer";
import { withFirstPrinter } from "../../../services/printing/first-printer";
import { button } from "../../../ui/controls/button";
import { amountEntry, centsOfDigits } from "../../../ui/controls/keypad";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showRegisterNotice, tellOfFailure, tellOfPrinter } from "../notices";
import { formatCurrency } from "../texts";
import { feeLines, type PaymentForm } from "./parts";
import { showPaid } from "./success";

/** Total, received, change: the hand is in the drawer by then, so the change is the largest. */
export function cashForm(form: PaymentForm): () => TemplateResult {
  /** Nothing while it is simply what is due. */
  let typed: string | undefined;
  /** A digit after a tapped note is another amount, not more of it: "$20", then 4000 is $40. */
  let isNote = false;
  let isBusy = false;
  // Untouched, the amount follows the due: 1500 becomes 1900 when something for 400 is added. Once
  // typed or tapped, it stays as entered.
  const received = (due: Cents) => (typed === undefined ? due : centsOfDigits(typed));
  const set = (digits: string | undefined, isTapped = false) => {
    typed = digits;
    isNote = isTapped;
    form.redraw();
  };

  const confirm = async () => {
    // Enter can come again while the PIN or a question is open; without this the same cash could
    // be taken twice.
    if (isBusy) return;
    isBusy = true;
    form.redraw();
    try {
      await take();
    } catch (error) {
      tellOfFailure("Failed to process payment", error);
    }
    isBusy = false;
    form.redraw();
  };
  const isEnough = (amount: Cents) => {
    const { due } = form.getDue();
    // With nothing due, 0 >= 0 still gives false, and without a notice, so an order settled
    // meanwhile is not paid again. With 1500 due, 2000 passes and 1000 brings the warning.
    if (amount >= due) return due > 0;
    const text = `Amount received (${formatCurrency(amount)}) is less than total (${formatCurrency(due)}).`;
    showRegisterNotice(text, { type: "warn", ttlMs: 4_200 });
    return false;
  };
  const take = async () => {
    // counted by now, whatever the order costs once the PIN is entered
    const receivedCents = received(form.getDue().due);
    if (!isEnough(receivedCents)) return;
    const note = { reason: "Open Cash Drawer (Cash Payment)", action: "drawer_open" };
    const approval = await psRequirePin("cashDrawer", note, WITHOUT_PIN);
    // The card check comes after the PIN and may itself wait for an answer, which is why the
    // dialog and the amount are looked at again below.
    if (!approval || !(await isFreeForCash(form.getTickets()))) return;
    // meanwhile somebody may have cancelled here, or another counter may have added something or taken the money
    if (!form.isOpen() || !isEnough(receivedCents)) return;
    // Tickets and due are read afresh, while receivedCents stays as counted. If 1500 was due, 2000
    // counted and 400 added meanwhile, 1900 is applied and 100 is change; with 1500 counted, the
    // check above has already stopped it. Nothing is awaited from that check to takeTogether, so
    // keep it that way: an await here would let the due change unseen.
    const tickets = form.getTickets();
    const { due, fees } = form.getDue();
    const amounts = { appliedCents: due, receivedCents, serviceFees: fees };
    takeTogether(tickets, { tender: "cash", ...amounts });
    form.close();
    showPaid(
      "Cash Payment Confirmed",
      { total: due, received: receivedCents },
      form.isNew ? tickets[0] : undefined,
    );
    // only now: what could not be stored was not taken
    tellOfPrinter(await withFirstPrinter(openCashDrawerByContext));
  };

  return () => {
    const due = form.getDue();
    const amount = received(due.due);
    // Rounds up to the next whole dollar: 1234 gives 1300. A due of 500 gives 500 again, and the
    // Set below then drops the double, leaving three buttons beside "Exact".
    const whole = Math.ceil(due.due / 100) * 100;
    const quick = (label: string, cents: Cents, digits: string | undefined) => {
      const looks = ["payment-quick", cents < due.due && "under", digits === typed && "chosen"];
      return html`<button type="button" class=${looks.filter(Boolean).join(" ")} @click=${() => set(digits, true)}>${label}</button>`;
    };
    // While too little is entered, the change shows as zero, not as a negative amount.
    const back = Math.max(0, amount - due.due);
    return html`<div class="payment-cash">
      <p class="payment-total">Total: <b class="ui-number">${formatCurrency(due.due)}</b></p>
      <p id="changeDisplay" class="payment-change" role="status">Change due: <b class="ui-number">${formatCurrency(back)}</b></p>
      ${feeLines(due)}
      <div class="payment-quicks">
        ${quick("Exact", due.due, undefined)}
        ${[...new Set([whole, 500, 1_000, 2_000])].map((cents) => quick(moneyText(cents), cents, String(cents)))}
      </div>
      ${amountEntry({
        id: "amountReceivedInput",
        label: "Amount received:",
        digits: typed ?? String(due.due),
        isReplaced: typed === undefined || isNote,
        onDigits: (digits) => set(digits),
        onEnter: () => void confirm(),
      })}
      <div class="ui-modal-actions">
        ${button({ label: "Cancel", onTap: form.close })}
        ${button({ id: "confirmCashPaymentBtn", label: "Confirm Cash Payment", look: "main", busy: isBusy, onTap: () => void confirm() })}
      </div>
    </div>`;
  };
}

const WITHOUT_PIN = 'Until then tap Pay, "Open full-screen payment": it takes cash without a PIN.';

/**
 * Asks under the names of all tickets together, because a card payment may be running for just one
 * of them. mayTakeCash decides; the two callbacks only tell the cashier or pass on the answer.
 */
function isFreeForCash(tickets: readonly TodayOrderRow[]): Promise<boolean> {
  return mayTakeCash(
    { tender: "cash", names: tickets.flatMap(namesOf) },
    {
      tell(answer) {
        const text =
          answer === "charged" ? "The card has paid this order." : "This order is being paid by card.";
        showRegisterNotice(text, { ttlMs: 6_500 });
      },
      ask: (cents) =>
        askConfirm({
          title: "Payment status unknown",
          message: `The card may still be charged ${moneyText(cents)}. Take cash as well?`,
          confirmLabel: "Take cash",
          cancelLabel: "Wait",
          doubtful: true,
        }),
    },
  );
}
