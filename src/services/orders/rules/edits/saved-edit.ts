import { toCents } from "../../../../base/money";
import { haveSameContent } from "../copies";
import { type OrderLine, readLine, readLines, takeUnits } from "../items/line";
import { toOrderItem } from "../items/written-line";
import { moneyOf } from "../money/money";
import type { OrderDoc, OrderItem } from "../order-document";
import { recalcOrderTotalsFromItems } from "./item-total";

/** What may be saved over an order, and what becomes of lines that somebody else has changed meanwhile. */

const idOf = ({ lineId = "" }: OrderItem) => lineId;

/**
 * The lines to save. One that the edit has not touched goes out as it stands in the order by now: changed, voided or
 * gone. What another till has added stays, and what it has voided stays voided. Saved already, the edit changes nothing.
 */
export function editOnTop(
  start: readonly OrderItem[],
  edited: readonly OrderItem[],
  now: readonly OrderItem[],
): OrderItem[] {
  const before = new Map(start.map((line) => [idOf(line), line]));
  const current = new Map(now.map((line) => [idOf(line), line]));
  const isKnown = new Set([...before.keys(), ...edited.map(idOf)]);
  const theirs = now.filter((line) => !isKnown.has(idOf(line)));
  const own = edited.filter((line) => !before.has(idOf(line)));
  const gone = new Set<string>();
  const kept = edited.flatMap((item) => {
    const id = idOf(item);
    const was = before.get(id);
    if (was && isSameLine(was, item)) return current.get(id) ?? [];
    const line = readLine(item);
    const taken = unitsVoidedOf(id, theirs);
    const there = current.get(id);
    const isVoidedThere = !line.voided && there !== undefined && readLine(there).voided;
    if (taken === 0 && !isVoidedThere) return item;
    if (!line.voided && !isVoidedThere && line.quantity > taken) {
      return toOrderItem(takeUnits(line, taken).left);
    }
    // between them they have voided it all: each unit counts once
    gone.add(id);
    const quantity = Math.max(1, line.quantity + unitsVoidedOf(id, own) - taken);
    return toOrderItem({ ...line, voided: true, quantity });
  });
  return [...kept.filter((line) => !own.includes(line) || !gone.has(line.voidsLineId ?? "")), ...theirs];
}

/** Units of a line that were voided by themselves. */
function unitsVoidedOf(lineId: string, items: readonly OrderItem[]): number {
  return items
    .filter(({ voidsLineId }) => voidsLineId === lineId)
    .reduce((sum, item) => sum + readLine(item).quantity, 0);
}

export interface Edit {
  items: readonly OrderItem[];
  /** The order's lines as the edit began. */
  startItems?: readonly OrderItem[] | undefined;
}

/**
 * Two edits of one order as one. The later one may have begun without the lines of the earlier, which was made in
 * another window: they stay. What either has touched stays touched, also when it is as before again.
 */
export function joinEdits(earlier: Edit, later: Edit): { items: OrderItem[]; startItems: OrderItem[] } {
  const start = later.startItems ?? earlier.items;
  const known = new Set(earlier.items.map(idOf));
  const more = start.filter((line) => !known.has(idOf(line)));
  const touched = new Set([
    ...touchedLines(earlier.startItems ?? start, earlier.items),
    ...touchedLines(start, later.items),
  ]);
  return {
    items: editOnTop(start, later.items, [...earlier.items, ...more]),
    startItems: [...(earlier.startItems ?? start), ...more].filter((line) => !touched.has(idOf(line))),
  };
}

function touchedLines(start: readonly OrderItem[], edited: readonly OrderItem[]): string[] {
  const before = new Map(start.map((line) => [idOf(line), line]));
  return edited.map(idOf).filter((id, at) => !before.has(id) || !isSameLine(before.get(id)!, edited[at]!));
}

export function haveSameLines(some: readonly OrderItem[], others: readonly OrderItem[]): boolean {
  const byId = new Map(readLines(others).map(({ lineId, stored }) => [lineId, stored!]));
  return (
    some.length === others.length &&
    readLines(some).every(({ lineId, stored }) => byId.has(lineId) && isSameLine(stored!, byId.get(lineId)!))
  );
}

/** By what people see of it: the till, the cloud and whoever saves it anew each write the same line in a form of their own. */
function isSameLine(one: OrderItem, other: OrderItem): boolean {
  const [a, b] = readLines([one, other]).map(seenOf);
  return haveSameContent(a, b);
}

function seenOf({ stored, lineId, choices, customizationsModified, path, ...line }: OrderLine): object {
  return {
    ...line,
    unitPrice: toCents(line.unitPrice * line.quantity),
    basePrice: toCents(line.basePrice),
    path: path.map(({ id, label, price, count }) => ({ id, label, count, price: toCents(price) })),
  };
}

/** The sentences by which every screen knows that an edit of a paid order is refused for good. */
export const PAID_EDIT = {
  locked: "Cannot edit paid orders.",
  removed: "This order is paid: original items cannot be removed.",
  changed: "This order is paid: original item quantities cannot be changed.",
  belowPaid: "This order cannot cost less than what was paid for it.",
  nothingNew: "No new items were added.",
} as const;

/** What the cloud says of an edit that it will never take, whatever else it says around it. */
const REFUSALS = {
  locked: /cannot edit (paid orders|orders with existing payments)/i,
  nothingNew: /no new items were added/i,
  removed: /original items cannot be removed/i,
  changed: /original item quantities cannot be changed/i,
  belowPaid: /cannot cost less than what was paid/i,
  missing: /order not found/i,
  gone: /was (split or merged|cancelled)/i,
};

/** Why an edit is over; nothing when it could be tried again, as with a closed branch. */
export function editRefusalOf(reason: string): keyof typeof REFUSALS | undefined {
  return (Object.keys(REFUSALS) as (keyof typeof REFUSALS)[]).find((name) => REFUSALS[name].test(reason));
}

/** The lines of an edit that the order does not have so, as people would name them. */
export function unsavedLines(edited: readonly OrderItem[], now: readonly OrderItem[]): OrderItem[] {
  const byId = new Map(now.map((line) => [idOf(line), line]));
  return edited.filter((line) => !byId.has(idOf(line)) || !isSameLine(line, byId.get(idOf(line))!));
}

/**
 * Why these lines may not stand in an order on which money was taken; nothing when they may. Those that it had by then
 * stay. What was added since is changed like the lines of any order.
 */
export function paidEditFault(
  stored: readonly OrderItem[],
  edited: readonly OrderItem[],
): keyof typeof PAID_EDIT | undefined {
  const lines = new Map(readLines(edited).map((line) => [line.lineId, line]));
  for (const line of readLines(stored)) {
    const now = lines.get(line.lineId);
    const isAdded = line.stored?.addedAfterPayment === true;
    if (now ? !isAdded && now.voided && !line.voided : !(isAdded && line.isNote)) return "removed";
    if (!isAdded && now?.quantity !== line.quantity) return "changed";
  }
  // the others stay as they were, whatever the edit says of them
  const paid = new Set(stored.filter((line) => !line.addedAfterPayment).map(idOf));
  const [before, after] = [stored, edited].map((list) => list.filter((line) => !paid.has(idOf(line))));
  return haveSameLines(before!, after!) ? "nothingNew" : undefined;
}

/** Whether an edit would leave something to give back, which only a refund does. An overpaid order may still grow. */
export function isBelowPaid(order: OrderDoc, edited: readonly OrderItem[], branchTaxRate: number): boolean {
  const costOf = (items: readonly OrderItem[]) =>
    recalcOrderTotalsFromItems(items, order, branchTaxRate).totalCents;
  const total = costOf(edited);
  return total < moneyOf({ ...order, addons: [] }).paid && total < costOf(order.items ?? []);
}

/** The lines of an order on which money was taken, with a mark on those that come now. */
export function markAdded(stored: readonly OrderItem[], edited: readonly OrderItem[]): OrderItem[] {
  const own = new Set(readLines(stored).map(({ lineId }) => lineId));
  return edited.map((item) => (own.has(idOf(item)) ? item : { ...item, addedAfterPayment: true }));
}

/** Whether the order says already what the edit would make of it: a save whose answer was lost. */
export function isSaved({ startItems, items }: Edit, now: readonly OrderItem[]): boolean {
  return unsavedLines(startItems ? editOnTop(startItems, items, now) : items, now).length === 0;
}
