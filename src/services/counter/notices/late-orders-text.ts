import { moneyText, readCents } from "../../../base/money";
import { joinNames, textOf } from "../../../base/text";
import { dayKey, MINUTE, readTime } from "../../../base/time";
import { endOfLastNight } from "../../kitchen-print/rules/to-cook";
import { moneyOf } from "../../orders/rules/money/money";
import { getDisplayNumber, numberTold } from "../../orders/rules/numbers";
import { getOrderDateMs, type OrderRow, orderDayOf, startOfCooking } from "../../orders/rules/order-row";
import { stateOf } from "../../orders/rules/state";
import { sourcesOf } from "../../orders/rules/successors";
import { byAge, orderNamesOf } from "../../outbox/rules/task";
import type { PaymentWork, TaskOf } from "../../outbox/rules/work";
import { type Lack, lackOf } from "./kitchen-lacks";

/**
 * A late payment is told only when it takes unusually long: its money is in the drawer, so there is nothing to do for a
 * guest.
 */
const LATE_PAYMENT = 3 * MINUTE;

/**
 * The kitchen knows of an order what the cloud has of it. This names the orders that have waited here for long, and before
 * them what the cooks go on with as it was: a longer text is cut off at its end.
 */
export function unknownToKitchen(
  tasks: readonly TaskOf[],
  now: number,
  orderOf: (task: TaskOf) => OrderRow | undefined = () => undefined,
): string {
  const waiting = [...tasks].sort(byAge);
  const byOrder = new Map<string, TaskOf[]>();
  for (const task of waiting)
    for (const name of orderNamesOf(task)) byOrder.set(name, [...(byOrder.get(name) ?? []), task]);
  // the newest first: the others were named when they were new
  const found = waiting.toReversed().map((task) => {
    const others = [...new Set(orderNamesOf(task).flatMap((name) => byOrder.get(name) ?? []))];
    return { number: numberOf(task), lack: lackOf(task, orderOf(task), others, now) };
  });
  const numbersOf = (wanted: Lack) => [
    ...new Set(found.filter(({ lack }) => lack === wanted).map(({ number }) => number)),
  ];
  const [unknown, changed, ended] = [numbersOf("order"), numbersOf("change"), numbersOf("end")];
  const news = [
    ended.length > 0 && `that ${joinNames(ended)} ${ended.length > 1 ? "were" : "was"} cancelled`,
    changed.length > 0 && `what has changed on ${joinNames(changed)}`,
  ].filter(Boolean);
  const papers = unknown.length > 1 ? ["receipts", "tickets come"] : ["a receipt", "ticket comes"];
  // else the cooks take the ticket for one more change
  const isPaperUntold = changed.length > 0 && unknown.length === 0;
  return [
    news.length > 0 && `Tell the cooks ${news.join(", and ")}.`,
    unknown.length > 0 &&
      `The kitchen has not heard of ${joinNames(unknown)}: the cloud does not answer. Bring ${papers[0]} to the kitchen, or tell the cooks. Its own ${papers[1]} later.`,
    isPaperUntold && `The kitchen's own ${changed.length > 1 ? "tickets come" : "ticket comes"} later.`,
  ]
    .filter(Boolean)
    .join(" ");
}

/** Names the payments that no report has yet, also those that cannot find their order: drawer and reports differ by them. */
export function unrecordedPayments(tasks: readonly TaskOf[], now: number): string {
  const late = tasks.flatMap((task) =>
    task.type === "updateOrderPayment" && now - (readTime(task.createdAt) ?? now) > LATE_PAYMENT
      ? centsTaken(task.payload)
      : [],
  );
  const sum = late.reduce((all, cents) => all + cents, 0);
  if (sum === 0) return "";
  const what =
    late.length === 1
      ? `A payment of ${moneyText(sum)} has`
      : `${late.length} payments of ${moneyText(sum)} have`;
  return `${what} not reached the cloud. This goes on by itself: do not take the money again.`;
}

export function centsTaken({ paymentDetails }: PaymentWork): number {
  return readCents(paymentDetails?.applyAmount) ?? readCents(paymentDetails?.amountReceived) ?? 0;
}

/** By then the guests have their food, or have asked for it. */
const WAIT = 30 * MINUTE;

/** Whether the order's guest may still wait for the number that it had before: not after a night without the cloud. */
export function isAwaited(order: OrderRow, now: number): boolean {
  const begin = Math.max(startOfCooking(order), getOrderDateMs(order));
  return now - (readTime(order.createdAt) ?? 0) < WAIT && begin >= endOfLastNight(now);
}

/**
 * Two counters that do not hear of each other give out the same numbers, and the cloud gives the later order another one.
 * Empty where that came soon enough for its guest to hear no other, else also what tells the two guests apart.
 */
export function newNumber(order: OrderRow, orders: readonly OrderRow[]): string {
  const told = numberTold(order);
  const given = getDisplayNumber(order);
  // the tickets of a split order still say what its guest was told
  const isOwn = sourcesOf(order).length === 0 && stateOf(order) === "open";
  if (told === given || !isOwn) return "";
  const day = dayKey(getOrderDateMs(order));
  const isOther = (row: OrderRow) =>
    [getDisplayNumber(row), numberTold(row)].every((number) => number === told) &&
    orderDayOf(row) === day &&
    stateOf(row) === "open";
  const other = orders.find(isOther);
  return `${guestOf(order, told)} is now #${given}${other ? `, ${guestOf(other, told)} stays` : ""}`;
}

/** "#12 (Ann, 12:41 PM, $18.40)" */
function guestOf(order: OrderRow, number: string): string {
  const time = TIME.format(getOrderDateMs(order));
  const known = [textOf(order.customerName), time, moneyText(moneyOf(order).total)];
  return `#${number} (${known.filter(Boolean).join(", ")})`;
}

const TIME = new Intl.DateTimeFormat("en-US", { timeStyle: "short" });

function numberOf({ payload }: TaskOf): string {
  const said = payload as { localDisplayNumber?: string; orderNumber?: string };
  return `#${(said.localDisplayNumber ?? said.orderNumber ?? "").replace(/^#/, "")}`;
}
