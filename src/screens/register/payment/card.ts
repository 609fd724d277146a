import { timedId } from "../../../base/ids";
import { messageOf } from "../../../base/text";
import { takeTogether } from "../../../services/payments/take-payment";
import type { PaymentForm } from "./parts";
import { showPaid } from "./success";

/** Approved by a tap: it has a name of its own, so that it counts once, and names no charge of the card processor. */
export function takeSimulatedCard({ getTickets, getDue, isNew, close }: PaymentForm): void {
  const { due, fees } = getDue();
  const tickets = getTickets();
  if (due <= 0) return;
  const amounts = { appliedCents: due, receivedCents: due, serviceFees: fees };
  try {
    takeTogether(tickets, { tender: "card", paymentId: timedId("card_test"), ...amounts });
  } catch (error) {
    alert(`Failed to process payment: ${messageOf(error)}`);
    return;
  }
  close();
  showPaid("Card Payment Confirmed", "Card payment processed successfully.", isNew ? tickets[0] : undefined);
}
