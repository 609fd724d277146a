/** A page that is a counter by what every counter shares, for tests/small-counter.test.ts. */
import { getOrdersStore } from "../src/services/counter/orders";
import { startCounter } from "../src/services/counter/start";
import { handOver } from "../src/services/orders/hand-over";
import { WALK_IN } from "../src/services/orders/rules/customer-info";
import { readLines } from "../src/services/orders/rules/items/line";
import { getTaxRate } from "../src/services/orders/tax-rate";
import { takePayment } from "../src/services/payments/take-payment";
import { startSignIn } from "../src/services/sign-in/sign-in";

export { openRecords } from "../src/base/records";
export { getOrdersState, listOrders } from "../src/services/counter/orders";

// Sign-in begins as soon as the page loads, and the counter only after it. Nothing waits for
// startCounter, so a caller has to watch getOrdersState before taking orders.
startSignIn({
  element: document.body.appendChild(document.createElement("main")),
  login: { title: "Counter", subtitle: "", footer: "" },
  device: "none",
  onSignedIn: (context) => void startCounter(context, { notices: document.body }),
});

/**
 * The key becomes the order's id, by which takeCash finds it again. The order goes into the local
 * store at once, without waiting for the cloud.
 */
export function takeOrder(key: string): void {
  const lines = readLines([{ itemId: "soup", name: "Soup", quantity: 1, basePrice: 10, totalPrice: 10 }]);
  const terms = { taxRate: getTaxRate(), taxExempt: false };
  const { order } = handOver({ key, lines, note: "", customer: WALK_IN, terms, viewId: "main" }, "kitchen");
  getOrdersStore()!.upsertLocalOrder(order);
}

/**
 * Needs an order taken before under the same key. The payment counts as full whatever the sum, so
 * pass the whole amount: 1080 for the soup at 10.
 */
export function takeCash(key: string, cents: number): void {
  const order = getOrdersStore()!.find({ orderId: key })!;
  const amounts = { appliedCents: cents, receivedCents: cents, serviceFees: [], isFull: true };
  takePayment({ order, tender: "cash", ...amounts });
}
