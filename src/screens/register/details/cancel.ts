/*
 * Cancels units of a dish that the kitchen already has, by a separate ticket.
 * handleOrderItemCancel turns away what cannot be cancelled this way, asks for a PIN and opens the
 * dialog. Its confirm waits until the order has settled in the cloud and then creates the ticket.
 * The ids in `unanswered` outlive the dialog, so a second try after a lost answer sends the same
 * ticket and not another one.
 */
import { html, nothing } from "lit-html";
import { readNumber } from "../../../base/money";
import { SECOND } from "../../../base/time";
import { settledOrderId } from "../../../services/orders/edits/settled";
import {
  CANCEL_REASONS,
  createCancelAfterKitchenTicket,
  newTicketId,
} from "../../../services/orders/edits/tickets";
import { namedLines, readLine } from "../../../services/orders/rules/items/line";
import { moneyOf } from "../../../services/orders/rules/money/money";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import { isLikelyLocalRow } from "../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../services/orders/today";
import { isUnreached } from "../../../services/outbox/failure";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { button } from "../../../ui/controls/button";
import { form, numberField, selectField, textField } from "../../../ui/controls/field";
import { openModal } from "../../../ui/overlays/modal";
import { showRegisterNotice, showRegisterPaidOrderMessage, tellOfFailure } from "../notices";

/** Takes something off a ticket, by the rules that its state allows. */
export async function handleOrderItemCancel(ticket: TodayOrderRow, index: number): Promise<void> {
  // The index counts the named lines, not the raw items, so whoever draws the cancel buttons has
  // to count in the same way.
  const item = namedLines(ticket.items)[index];
  if (!item) return;
  // The order of these checks decides which notice is seen: a locked order is told as paid even if
  // it never went to the kitchen. The PIN comes last, so nobody is asked for it in vain.
  if (moneyOf(ticket).isLocked) showRegisterPaidOrderMessage("itemDelete");
  else if (!ticket.sentToKitchen)
    showRegisterNotice("This item was not sent to the kitchen. Use Edit Order to remove it.", {
      ttlMs: 6_500,
    });
  else if (isLikelyLocalRow(ticket))
    showRegisterNotice("This order is on its way to the cloud. Try again in a moment, or use Edit Order.", {
      ttlMs: 6_500,
    });
  else {
    // as for one unit less in the editor: what the kitchen has is taken back only by somebody who may
    const approval = await psRequirePin("void", { reason: "Void item", action: "void" });
    // Without approval nothing opens. The name of whoever approved goes onto the ticket.
    if (approval) openCancelAfterKitchenDialog(item, ticket, approval.employee.name);
  }
}

/** Tickets of which nobody knows whether they have arrived, by order and dish: whoever tries again means the same units. */
const unanswered = new Map<string, string>();

const CAME_LATE =
  "The first try had arrived after all, and nothing more was cancelled. See what the order has now.";

/** The kitchen hears of it by a ticket of its own, and the guest does not pay for it. */
function openCancelAfterKitchenDialog(item: OrderItem, order: TodayOrderRow, voidedBy: string): void {
  const { name, quantity, lineId } = readLine(item);
  // Order and line together, as a line id alone need not be unique among orders.
  const dish = `${order.id} ${lineId}`;
  // Kept as typed and read only on confirming. For a quantity of 3, "2.7" cancels 2, "0" cancels
  // 1, "9" cancels 3, and text that is no number cancels 1.
  let count = "1";
  let reason: string = CANCEL_REASONS[0];
  let other = "";
  // Stops a second confirm and keeps the dialog open while the first one runs. It is not set back,
  // because the dialog closes after success and failure alike.
  let isBusy = false;
  const confirm = async () => {
    if (isBusy) return;
    isBusy = true;
    modal.redraw();
    // whole units: nobody cooks half of a soup
    const units = Math.min(quantity, Math.max(1, Math.floor(readNumber(count) ?? 1)));
    // "other" with nothing but spaces typed stays "other", so the ticket has a reason in any case.
    const why = reason === "other" ? other.trim() || "other" : reason;
    try {
      // what was added a moment ago has to be there
      if (!(await settledOrderId(order, 8 * SECOND)))
        throw new Error("The order is still on its way to the cloud. Try again in a few seconds.");
      // Has to be read before the id is stored below, or each try would look like a second one. An
      // order that did not settle has thrown before this and leaves no id behind.
      const isAgain = unanswered.has(dish);
      const ticketId = unanswered.get(dish) ?? newTicketId();
      // Stored before the call, so that the id is still there if no answer comes.
      unanswered.set(dish, ticketId);
      const how = { reason: why, voidedBy, ticketId };
      const { wasDone } = await createCancelAfterKitchenTicket(order, item, units, how).catch((error) => {
        // A failure that did reach the cloud is an answer, and the next try gets a new id. Only
        // when it is unknown whether the ticket arrived is the id kept.
        if (!isUnreached(error)) unanswered.delete(dish);
        throw error;
      });
      // Forgotten after success, so that cancelling another unit of the same dish makes a new
      // ticket.
      unanswered.delete(dish);
      // Only a repeated try that finds its ticket already made is told as late. The units entered
      // this time were then not cancelled on top.
      if (isAgain && wasDone) showRegisterNotice(CAME_LATE, { type: "warn", ttlMs: 6_500 });
      else
        showRegisterNotice("Cancel-after-Kitchen ticket created and sent to kitchen.", { type: "success" });
    } catch (error) {
      tellOfFailure("Failed to create cancel ticket", error);
    }
    modal.close();
  };
  // The fields are drawn from the variables above, so each change needs a redraw. Choosing "other"
  // brings up its text field in this way.
  const set = (change: () => void) => {
    change();
    modal.redraw();
  };
  const modal = openModal({
    title: "Cancel Item (After Kitchen)",
    message: `${name} (Qty: ${quantity})`,
    onDismiss: () => !isBusy && modal.close(),
    // Runs at each redraw and so reads the present values. Choosing another reason empties the
    // text typed for "other".
    content: () =>
      form(
        () => void confirm(),
        html`${numberField({
          label: "Quantity to cancel:",
          name: "cancelQty",
          value: count,
          onInput: (value) =>
            set(() => {
              count = value;
            }),
        })}
        ${selectField({
          label: "Reason:",
          name: "cancelReason",
          value: reason,
          options: CANCEL_REASONS.map((value) => ({ value, label: value.replaceAll("_", " ") })),
          onInput: (value) =>
            set(() => {
              reason = value;
              other = "";
            }),
        })}
        ${
          reason === "other"
            ? textField({
                label: "Reason (if other)",
                name: "cancelOther",
                value: other,
                placeholder: "Reason (if other)",
                onInput: (value) =>
                  set(() => {
                    other = value;
                  }),
              })
            : nothing
        }
        <div class="ui-modal-actions">
          ${button({ label: "Cancel", onTap: () => !isBusy && modal.close() })}
          ${button({ label: "Confirm Cancel", look: "dangerous", busy: isBusy })}
        </div>`,
      ),
  });
}
