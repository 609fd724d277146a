import { timedId } from "../../../base/ids";
import { namesOf } from "../../../services/payments/card/names";
import { isFreeFor } from "../../../services/payments/card/run";
import { takeTogether } from "../../../services/payments/take-payment";
import { showRegisterNotice, tellOfFailure } from "../notices";
import type { PaymentForm } from "./parts";
import { showPaid } from "./success";

/** Approved by a tap: it has a name of its own, so that it counts once, and names no charge of the card processor. */
export function takeSimulatedCard({ getTickets, getDue, isNew, close }: PaymentForm): void {
  const { due, fees } = getDue();
  const tickets = getTickets();
  if (due <= 0) return;
  // it may be paid by a real card at this moment
  if (!isFreeFor({ tender: "cash", names: tickets.flatMap(namesOf) })) {
    showRegisterNotice("This order is being paid by card.", { ttlMs: 6_500 });
    return;
  }
  const amounts = { appliedCents: due, receivedCents: due, serviceFees: fees };
  try {
    takeTogether(tickets, { tender: "card", paymentId: timedId("card_test"), ...amounts });
  } catch (error) {
    tellOfFailure("Failed to process payment", error);
    return;
  }
  close();
  showPaid("Card Payment Confirmed", "Card payment processed successfully.", isNew ? tickets[0] : undefined);
}
