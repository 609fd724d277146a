import { textOf, wordOf } from "../../../../base/text";
import { moneyOf } from "../../../../services/orders/rules/money/money";
import { recordsOf } from "../../../../services/orders/rules/money/taken";
import type { OrderDoc } from "../../../../services/orders/rules/order-document";

/** Which orders a card may have paid without anybody here knowing, and what the check of them says. */

interface CardMarks {
  paymentProvider?: string;
  stripeCheckoutSessionId?: string;
}

export function isStripeRelatedPanelOrder(order: OrderDoc & CardMarks): boolean {
  if (wordOf(order.paymentProvider) === "stripe" || textOf(order.stripeCheckoutSessionId)) return true;
  const isCharge = (...ids: unknown[]) => textOf(ids.find(Boolean)).startsWith("pi_");
  return (
    recordsOf(order.paymentsV2).some(({ paymentIntentId, id }) => isCharge(paymentIntentId, id)) ||
    recordsOf(order.payments).some(({ paymentIntentId, terminalRef, paymentId }) =>
      isCharge(paymentIntentId, terminalRef, paymentId),
    )
  );
}

export function isPanelOrderFullyPaid(order: OrderDoc): boolean {
  return moneyOf(order).due === 0;
}

export interface CheckAnswer {
  reconciled?: boolean;
  paymentStatus?: string;
  reason?: string;
}

/** What is known of an order to ask for: its id in the cloud, or its whole number. */
export interface CheckRequest {
  orderId?: string;
  orderNumber?: string;
}

interface Check {
  selected?: CheckRequest | undefined;
  /** Ids of today's other ones. */
  today: readonly string[];
  ask: (request: CheckRequest) => Promise<CheckAnswer>;
  /** Whether a failure means that the cloud cannot be reached: the next would only wait, too. */
  isUnreachable: (error: unknown) => boolean;
  onProgress: (text: string) => void;
}

/** One after the other. Answers what to tell, or nothing when there was nothing to ask. */
export async function runCardCheck(check: Check): Promise<{ text: string; isWhole: boolean } | undefined> {
  const { selected, ask, isUnreachable } = check;
  const today = check.today.filter((id) => id !== selected?.orderId);
  if (!selected && today.length === 0) return undefined;
  const counts = { checked: 0, fixed: 0, "already paid": 0, "still unpaid": 0 };
  let failed = 0;
  let isOver = false;
  const look = async (request: CheckRequest): Promise<string> => {
    counts.checked++;
    try {
      const { reconciled, paymentStatus, reason } = await ask(request);
      if (reconciled || wordOf(paymentStatus) === "paid") {
        counts.fixed++;
        return "Selected order: fixed to paid. ";
      }
      if (wordOf(reason) === "already_paid") {
        counts["already paid"]++;
        return "Selected order: already paid. ";
      }
      counts["still unpaid"]++;
      return `Selected order still unpaid (${wordOf(reason) || "unknown_reason"}). `;
    } catch (error) {
      failed++;
      isOver = isUnreachable(error);
      return "";
    }
  };
  const sentence = selected ? await look(selected) : "";
  if (!isOver) {
    const scope = `${selected ? "selected order + " : ""}${today.length} today`;
    check.onProgress(`Checking ${today.length + (selected ? 1 : 0)} unpaid Stripe order(s) (${scope})…`);
  }
  for (const orderId of today) {
    if (isOver) break;
    await look({ orderId });
  }
  const all = Object.entries(counts).map(([name, count]) => `${name} ${count}`);
  const text = [...all, ...(failed > 0 ? [`failed ${failed}`] : [])].join(", ");
  const why = isOver ? " The cloud does not answer." : "";
  return { text: `${sentence}Stripe check done: ${text}.${why}`, isWhole: failed === 0 };
}
