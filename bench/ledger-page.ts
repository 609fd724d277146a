/** A day of operations in the browser's own storage, for bench/ledger.ts. */
import { compareWithLedger } from "../src/screens/shell/boot/parity";
import { emitEventStoreDebug } from "../src/services/ledger/health";
import { OrderStore } from "../src/services/ledger/order-store";
import type { NewOp, OrderOp } from "../src/services/ledger/rules/operations";
import type { OrderRow } from "../src/services/orders/rules/order-row";
import { median } from "./median-page";
import type { Figures } from "./page";

const ORDERS_A_DAY = 1_000;

/**
 * Amounts are whole cents: two plates at 980 make 1960.
 */
const line = (lineId: string) => ({
  lineId,
  itemId: "plate",
  name: "Chicken Shawarma Plate",
  quantity: 2,
  unitPriceCents: 980,
  totalPriceCents: 1960,
  detail: {
    path: [1, 2].map((id) => ({ id: `group:${id}`, label: `Extra ${id}`, price: 0.6, fontScale: 100 })),
  },
});

/**
 * Five dollars in cash, all of it used for the order. It serves both as a part of each order and
 * as the payment that is timed.
 */
const payment: NewOp = {
  type: "RECORD_CASH_PAYMENT",
  payload: { amountReceivedCents: 500, applyAmountCents: 500 },
};

/** An order of four lines that gets a fifth, is paid in two parts and handed out. */
function opsOf(orderId: string, emittedAt: number): OrderOp[] {
  const items = ["a", "b", "c", "d"].map(line);
  // The sums fit together: four lines make 7840, with 7% tax 8389. The fifth line brings that to
  // 9800 and 686 tax, 10486 in all, which is the 500 in cash and the 9986 by card.
  const ops: NewOp[] = [
    {
      type: "CREATE_ORDER",
      payload: { totalCents: 8389, subtotalCents: 7840, taxCents: 549, taxRate: 7, items },
    },
    { type: "ADD_ITEM", payload: line("e") },
    payment,
    { type: "RECORD_CARD_PAYMENT", payload: { paymentIntentId: `pi_${orderId}`, amountCents: 9986 } },
    { type: "MARK_DONE", payload: {} },
  ];
  // The place in the list is the sequence number and starts at 0 for each order. All five
  // operations carry the same time, so only this number tells their order.
  return ops.map((op, localSeq) => {
    const envelope = { opId: `${orderId}_${localSeq}`, orderId, branchCode: "BENCH", deviceId: "till" };
    return { ...op, ...envelope, localSeq, emittedAt } as OrderOp;
  });
}

/** The same order as the board has it once the cloud knows it. */
function rowOf(id: string, updatedAt: number): OrderRow {
  const items = ["a", "b", "c", "d", "e"].map((lineId) => ({ lineId, quantity: 2, totalPrice: 19.6 }));
  const payments = [{ paymentIntentId: `pi_${id}`, method: "card" as const, amount: 104.86 }];
  const paid = { amountPaid: 104.86, cardPaid: 104.86, cashPaid: 0, paidCents: 10486, balanceDueCents: 0 };
  // Five lines of 19.6 make 98, and 7% tax makes 104.86: the ledger's 10486 cents.
  const cost = { subtotal: 98, tax: 6.86, total: 104.86, taxRate: 7, paymentStatus: "paid" };
  return { id, updatedAt, items, payments, ...paid, ...cost };
}

export async function measure(): Promise<Figures> {
  // Opened twice with the same user, branch and device, so that the second time finds what the
  // first has stored.
  const open = () => OrderStore.open({ uid: "bench", branchCode: "BENCH", deviceId: "till" });
  const store = await open();
  const now = Date.now();
  const day = Array.from({ length: ORDERS_A_DAY }, (_, index) => opsOf(`order_${index}`, now + index));
  // Each run pays on another order. In the morning only orders 0 to 49 exist, so there may be no
  // more than 50 runs.
  const pay = (run: number) => store.change(`order_${run}`, () => [payment]);

  await store.applyRemoteOps(day.slice(0, 50).flat());
  const morning = await median(pay);
  // Brings the first 50 orders once more, with the same operation ids; the count at the end would
  // show if that had made more orders of them.
  await store.applyRemoteOps(day.flat());
  const figures: Figures = {
    "a payment, stored, after 50 orders": morning,
    "a payment, stored, after 1,000 orders": await median(pay),
    "reading one order": await median((run) => store.getOrder(`order_${run}`)),
    "listing all": await median(() => store.listOrders()),
  };
  const board = day.map(([opening]) => rowOf(opening!.orderId, now));
  const compare = () => compareWithLedger(board, store);
  // Timed by hand, because only one comparison can be the first; those below come after it.
  const begun = performance.now();
  compare();
  const first = performance.now() - begun;
  Object.assign(figures, {
    "telling technicians of one change": await median((run) =>
      emitEventStoreDebug("pay_later_marked", { reason: "bench", orderId: `order_${run}` }),
    ),
    "comparing all with the board, the first time": first,
    "comparing all with the board, after one has changed": await median((run) => {
      // An equal copy is a new object, while the other 999 rows stay the same objects.
      board[run] = { ...board[run]! };
      return compare();
    }),
  });
  // Closed before the clock starts, so that the new store has to read the day from the browser's
  // storage.
  store.close();
  const start = performance.now();
  const again = await open();
  figures["reading the day when the shell starts"] = performance.now() - start;
  // A reading that brought only some of the orders would look fast, so its time counts only if all
  // 1,000 are there.
  if (again.listOrders().length !== ORDERS_A_DAY) throw new Error("Orders are missing");
  return figures;
}
