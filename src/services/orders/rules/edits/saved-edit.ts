import { toCents } from "../../../../base/money";
import { haveSameContent } from "../copies";
import { namedLines, type OrderLine, readLine, readLines } from "../items/line";
import { moneyOf } from "../money/money";
import type { OrderDoc, OrderItem } from "../order-document";
import { type OrderDetails, unsavedDetails } from "./details";
import { recalcOrderTotalsFromItems } from "./item-total";
import { changesOf, unsavedOf } from "./unsaved";

/** What may be saved over an order, and what becomes of lines that somebody else has changed meanwhile. */

export interface LineEdit {
  /** Names the edit: an order says in `savedEdits` which ones it has. */
  idempotencyKey?: string | undefined;
  items: readonly OrderItem[];
  /** The order's lines as the edit began. */
  startItems?: readonly OrderItem[] | undefined;
  /** The edits that this one has taken up, the oldest first. Any of them may have arrived all the same. */
  earlier?: readonly EarlierEdit[] | undefined;
  /** What the order does not take of the edit, as the last try has found. */
  unsaved?: readonly string[] | undefined;
  /** The edit was made before the order was sent, and comes to the cloud with it: each copy from there has it. */
  isInOrder?: boolean;
}

interface EarlierEdit {
  key: string;
  /** The lines that the edit changed, as it wanted them. */
  items: readonly OrderItem[];
  /** What the order had not taken of the edit, should it have arrived. */
  unsaved?: readonly string[] | undefined;
}

interface Merged {
  items: OrderItem[];
  /** What the order does not take of the edit, in sentences for whoever made it. */
  unsaved: string[];
}

type Lines = Map<string, OrderItem>;

const idOf = ({ lineId = "" }: OrderItem) => lineId;
const byId = (items: readonly OrderItem[]): Lines => new Map(items.map((line) => [idOf(line), line]));

/** Some edits take over lines of the order as another program has left them. */
const withNames = <Edit extends LineEdit>(edit: Edit): Edit => ({
  ...edit,
  items: namedLines(edit.items),
  ...(edit.startItems && { startItems: namedLines(edit.startItems) }),
});

/**
 * The order's lines with an edit on top. A line that only one side has changed is as that side wants it; one that both
 * have changed stays as the order has it. Saved already, the edit changes nothing.
 */
export function editOnTop(said: LineEdit, order: OrderDoc, isByLook = !order.savedEdits): Merged {
  const [edit, items] = [withNames(said), namedLines(order.items)];
  if (isSaved(edit, order)) return { items, unsaved: [] };
  const before = startOf(edit, { ...order, items }, isByLook);
  const [wanted, there] = [byId(edit.items), byId(items)];
  const unsaved: string[] = [];
  const disputed = new Set<string>();
  const merged = [...new Set([...wanted.keys(), ...there.keys()])].flatMap((id) => {
    const [was, wish, current] = [before, wanted, there].map((lines) => lines.get(id));
    if (isSame(was, wish)) return current ?? [];
    if (isSame(was, current)) return wish ?? [];
    disputed.add(id);
    if (was) unsaved.push(...unsavedOf(was, wish, current));
    return current ?? [];
  });
  // units voided of a line that stays as others have it stay with it
  const isMoot = (line: OrderItem) => !there.has(idOf(line)) && disputed.has(line.voidsLineId ?? "");
  return { items: merged.filter((line) => !isMoot(line)), unsaved };
}

/** Whether the order says that it has the edit; not every cloud notes that. */
export function isSaved({ idempotencyKey: key }: LineEdit, { savedEdits }: OrderDoc): boolean {
  return key !== undefined && savedEdits?.includes(key) === true;
}

/** Whether the other one is a part of this edit, or this edit itself. */
export function hasTakenUp(
  { idempotencyKey, earlier = [] }: LineEdit,
  { idempotencyKey: key }: LineEdit,
): boolean {
  return key !== undefined && (key === idempotencyKey || earlier.some((each) => each.key === key));
}

/**
 * The lines with which the edit was made: those of its start, and what the order has since of the edits that it has taken up.
 * Not every order says which ones it has: `isByLook`, a line counts as their work that looks as they wanted it.
 */
function startOf(edit: LineEdit, { items = [], savedEdits = [] }: OrderDoc, isByLook: boolean): Lines {
  const { startItems = items, earlier = [] } = edit;
  const last = earlier.findLastIndex(({ key }) => savedEdits.includes(key));
  const lines = byId([...startItems, ...earlier.slice(0, last + 1).flatMap((each) => each.items)]);
  if (!isByLook) return lines;
  const there = byId(items);
  for (const line of [...earlier.slice(last + 1).flatMap((each) => each.items), ...edit.items]) {
    if (isSame(line, there.get(idOf(line)))) lines.set(idOf(line), line);
  }
  return lines;
}

/**
 * Two edits of one order as one. The later one may have begun without the earlier, which was made in another window, or
 * have seen what others did since.
 */
export function joinEdits(
  one: LineEdit,
  next: LineEdit,
  savedEdits: readonly string[] = [],
): LineEdit & Merged {
  const [earlier, later] = [withNames(one), withNames(next)];
  const { idempotencyKey: key = "", startItems = [], unsaved } = earlier;
  const seen = later.startItems ?? earlier.items;
  const first = editOnTop(earlier, { items: [...seen], savedEdits: [...savedEdits] }, true);
  const both = editOnTop({ items: later.items, startItems: seen }, { items: first.items, savedEdits: [] });
  // by the other lines the later edit has seen more than the earlier
  const [wanted, there] = [byId(earlier.items), byId(first.items)];
  const isOwn = (line: OrderItem) => isSame(wanted.get(idOf(line)), there.get(idOf(line)));
  const known = earlier.earlier ?? [];
  const before = byId([...startItems, ...known.flatMap(({ items }) => items)]);
  const changed = earlier.items.filter((line) => !isSame(line, before.get(idOf(line))));
  return {
    items: both.items,
    startItems: [...startItems.filter(isOwn), ...seen.filter((line) => !isOwn(line))],
    earlier: [...known, { key, items: changed, unsaved }].map((each) => ({
      ...each,
      items: each.items.filter(isOwn),
    })),
    unsaved: [...first.unsaved, ...both.unsaved],
  };
}

export function haveSameLines(some: readonly OrderItem[], others: readonly OrderItem[]): boolean {
  const there = byId(namedLines(others));
  return (
    some.length === others.length && namedLines(some).every((line) => isSame(line, there.get(idOf(line))))
  );
}

const isSame = (one: OrderItem | undefined, other: OrderItem | undefined) =>
  one && other ? isSameLine(one, other) : one === other;

/**
 * Whether people would see the same line. The till, the cloud and whoever saves it anew each write it in a form of their own,
 * and the kitchen's words and stations are added on the way.
 */
function isSameLine(one: OrderItem, other: OrderItem): boolean {
  return haveSameContent(seenOf(readLine(one)), seenOf(readLine(other)));
}

function seenOf({ stored, lineId, choices, customizationsModified, path, ...more }: OrderLine): object {
  const { prep, printToKitchen, printToKitchenSecondLanguage, extraPrinterRoutes, ...line } = more;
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
  nothingNew: /no new items were added/i,
  removed: /original items cannot be removed/i,
  changed: /original item quantities cannot be changed/i,
  belowPaid: /cannot cost less than what was paid/i,
  missing: /order not found/i,
  // an operation that was cancelled is tried again
  gone: /(?<!operation )was (split or merged|cancelled)/i,
  // each cloud has words of its own for it
  locked: /^(?=.*\b(paid|existing payments)\b).*(edit|update|modify|cannot|order)/is,
};

/** Why an edit is over; nothing when it could be tried again, as with a closed branch. */
export function editRefusalOf(reason: string): keyof typeof REFUSALS | undefined {
  return (Object.keys(REFUSALS) as (keyof typeof REFUSALS)[]).find((name) => REFUSALS[name].test(reason));
}

/** The lines as an edit wanted them and the order does not have them, but for those that others have changed as well. */
export function unsavedLines(edit: LineEdit, order: OrderDoc): OrderItem[] {
  const there = byId(namedLines(order.items));
  return editOnTop(edit, order).items.filter((line) => !isSame(line, there.get(idOf(line))));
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
  const [there, wanted] = [namedLines(stored), namedLines(edited)];
  const paid = new Set(there.filter((line) => !line.addedAfterPayment).map(idOf));
  const [before, after] = [there, wanted].map((list) => list.filter((line) => !paid.has(idOf(line))));
  return haveSameLines(before!, after!) ? "nothingNew" : undefined;
}

/** What an order on which money was taken leaves as it is, in a sentence for whoever wanted it otherwise. */
export function unsavedOnPaid(
  order: OrderDoc,
  edited: readonly OrderItem[],
  details: OrderDetails,
): string[] {
  const wanted = new Map(readLines(edited).map((line) => [line.lineId, line]));
  const { taxExempt, discountType, discountValue } = details;
  const missing = [
    ...readLines(order.items)
      .filter(({ stored }) => !stored?.addedAfterPayment)
      .flatMap((line) =>
        changesOf(line, wanted.get(line.lineId) ?? line, line).map((text) => `${text} on ${line.name}`),
      ),
    ...unsavedDetails({ taxExempt, discountType, discountValue }, order),
  ];
  return missing.length > 0 ? [`Not saved, as the order was paid: ${missing.join(", ")}.`] : [];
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
