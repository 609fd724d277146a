/*
 * Sums up by kind the tasks that wait on a device. A first pass gathers the orders still to be
 * placed. A second takes the tasks in turn: payments and payouts fill their own lists, edits renew
 * the gathered orders, and other work counts as a change if its order is not among them. Orders
 * are valued only at the end, when they have their last lines.
 */
import { type Cents, centsOf } from "../../../../base/money";
import { recordOf } from "../../../../base/text";
import { orderNamesOf } from "../../../outbox/rules/task";
import type { TaskOf } from "../../../outbox/rules/work";
import { recalcOrderTotalsFromItems } from "../edits/item-total";
import { costOf } from "../money/money";
import { tenderOf } from "../money/taken";
import { TENDER_NAMES } from "../money/tenders";
import type { Tender } from "../order-document";
import type { OrderRow } from "../order-row";
import { orderOfTask } from "./queued-work";

const WORDS = {
  orders: ["unsent order", "unsent orders"],
  cash: ["unsent cash payment", "unsent cash payments"],
  card: ["unsent card payment", "unsent card payments"],
  payouts: ["unsent payout", "unsent payouts"],
  changes: ["unsent change", "unsent changes"],
} as const;

/** One kind of work that waits on a device. */
interface UnsentSum {
  kind: keyof typeof WORDS;
  count: number;
  /** "2 unsent orders" */
  label: string;
  /** What it is worth; nothing for changes, whose worth is that of their order. */
  cents?: Cents;
}

/** All kinds, also those of which there is nothing. */
export function unsentSums(tasks: readonly TaskOf[], taxRate: number): UnsentSum[] {
  // Gathered before the other tasks are read, so an edit finds its order wherever it stands in the
  // queue. Two tasks with one clientOrderId leave one order, the later.
  const orders = new Map(
    tasks.flatMap((task) => {
      const order = orderOfTask(task, taxRate);
      return order ? [[order.clientOrderId as string, order]] : [];
    }),
  );
  const taken: Record<Tender, Cents[]> = { cash: [], card: [] };
  const payouts: Cents[] = [];
  // Holds an order's first name, or the task's id where it has none, so several changes under one
  // name count once.
  const changed = new Set<string>();
  for (const task of tasks) {
    const names = orderNamesOf(task);
    const order = names.map((name) => orders.get(name)).find(Boolean);
    if (task.type === "updateOrderPayment") {
      const { paymentType, paymentDetails } = task.payload;
      // an older version may have left it without
      const { applyAmount, amountReceived } = recordOf(paymentDetails);
      // An applied amount of 0 stands; only a missing one gives way to what was received.
      taken[tenderOf(paymentType)].push(centsOf(applyAmount ?? amountReceived));
    } else if (task.type === "createPayout") payouts.push(centsOf(task.payload.amount));
    else if (!order) changed.add(names[0] ?? task.id);
    else if ("items" in task.payload) {
      const edited = { ...order, ...task.payload } as OrderRow;
      const totals = recalcOrderTotalsFromItems(task.payload.items, edited, taxRate);
      // Put back under the same key, so the count stays and a further edit builds on this one.
      orders.set(order.clientOrderId!, { ...edited, ...totals });
    }
  }
  const sum = (kind: UnsentSum["kind"], amounts: Cents[]) => ({
    ...counted(kind, amounts.length),
    cents: amounts.reduce((all, cents) => all + cents, 0),
  });
  return [
    sum(
      "orders",
      [...orders.values()].map((order) => costOf(order).total),
    ),
    ...TENDER_NAMES.map((tender) => sum(tender, taken[tender])),
    sum("payouts", payouts),
    counted("changes", changed.size),
  ];
}

function counted(kind: UnsentSum["kind"], count: number): UnsentSum {
  return { kind, count, label: `${count} ${WORDS[kind][count === 1 ? 0 : 1]}` };
}
