import { randomUuid } from "../../../../base/ids";
import { type Cents, parseMoney, toCents } from "../../../../base/money";
import { firstText, isRecord, readFlag, recordOf, textOf, wordOf } from "../../../../base/text";
import type { ItemRefund, OrderDoc, OrderItem, StoredPathEntry } from "../order-document";
import { type KitchenTexts, readKitchenTexts } from "./kitchen-texts";
import { isNoteEntry, isNoteItem, noteLines } from "./notes";
import { collectItemsFromTicket } from "./order-items";

/**
 * A line of an order, as everything reckons with it. Stored lines have many spellings: `readLine` knows them all, and
 * `written-line.ts` writes the one that every device reads.
 */
export interface OrderLine extends KitchenTexts {
  /** Its name for life: unique in its order, never given to another line. */
  lineId: string;
  itemId: string;
  /** Of the dish; the text of a note by itself. */
  name: string;
  /** Ordered and not cancelled; on a voided line the units that were voided. */
  quantity: number;
  /** Stays in the order and costs nothing. */
  voided: boolean;
  /** One unit with all that is on it, not rounded. */
  unitPrice: number;
  /** One unit of the dish alone. */
  basePrice: number;
  /** What was chosen, in order: neither the dish itself nor the note. */
  path: readonly PathEntry[];
  /** Lines joined by "\n", each once. */
  note: string;
  /** For one unit; 0 on a note by itself, whose price is its base price. */
  notePrice: number;
  /** A note that stands by itself. */
  isNote: boolean;
  /** Units that were paid back; they still count in `quantity`. */
  refunds: readonly ItemRefund[];
  /** The order's own line, if it has one: what nobody here knows of goes back as it was. */
  stored?: OrderItem;
  level?: string;
  choices?: Record<string, unknown>;
  categoryId?: string;
  categoryTitle?: string;
  /** Something else was chosen for it than the menu proposes. */
  customizationsModified?: boolean;
  /** On voided units of a line that stays in the order: that line. */
  voidsLineId?: string;
}

/** Something chosen for a line: an option, a default taken off, a discount. */
export interface PathEntry extends Omit<StoredPathEntry, "title" | "name"> {
  id: string;
  /** With its count: "Bacon (x2)". */
  label: string;
  /** For one unit of the line, all `count` of them; below 0 for a discount. */
  price: number;
  count: number;
}

export function newLineId(): string {
  return `line_${randomUuid()}`;
}

/** All lines of an order. */
export function linesOf(order: OrderDoc | undefined): OrderLine[] {
  return readLines(collectItemsFromTicket(order));
}

export function readLines(items: unknown): OrderLine[] {
  return namedLines(Array.isArray(items) ? items : []).map((item, at) => readLine(item, at));
}

/** The same lines, each with a name of its own, also where another program has left it out or doubled it. */
export function namedLines(items: readonly OrderItem[] = []): OrderItem[] {
  const lines = items.filter(isRecord) as OrderItem[];
  const names = new Set(lines.map(({ lineId }) => textOf(lineId)));
  const taken = new Set([""]);
  return lines.map((item, place) => {
    let lineId = textOf(item.lineId);
    if (taken.has(lineId)) {
      lineId = placeId(place, itemIdOf(item));
      // a line that was named so by its place can stand at another one by now
      while (names.has(lineId)) lineId += "_";
    }
    for (const known of [taken, names]) known.add(lineId);
    return lineId === item.lineId ? item : { ...item, lineId };
  });
}

/** How every device names the lines of orders that name none. */
function placeId(place: number, itemId: string): string {
  return `line_${place}_${itemId || "item"}`;
}

type Stored = { readonly [field: string]: unknown };

function itemIdOf(item: object): string {
  const { itemId, id, menuItemId } = item as Stored;
  return firstText(itemId, id, menuItemId);
}

/** Reads a line of an order, a queue, a cancel ticket or another program. Without an id its place names it. */
export function readLine(item: object, place = 0): OrderLine {
  const stored = item as Stored;
  const itemId = itemIdOf(stored);
  const entries = [stored.path].flat().filter(Boolean).map(readEntry);
  const noteEntries = entries.filter(isNoteEntry);
  const chosen = entries.filter((entry) => !isNoteEntry(entry));
  const isNote = isNoteItem(itemId) || readFlag(stored.__isKitchenNote) || readFlag(stored.__noteItem);
  const note = noteLines(
    stored.note,
    stored.notes,
    recordOf(stored.extra).note,
    stored.itemNote,
    stored.specialInstructions,
    ...noteEntries.map(({ label }) => label),
  ).join("\n");
  const name =
    (isNote && note) ||
    firstText(stored.name, stored.title, stored.itemName, stored.item) ||
    chosen.find(({ isDefault }) => !isDefault)?.label ||
    "Item";
  const path = chosen.filter((entry) => !isDishItself(entry, itemId, name));
  const notePrice = sumOf(noteEntries);
  const units = readUnits(stored);
  return {
    lineId: textOf(stored.lineId) || placeId(place, itemId),
    itemId,
    name,
    quantity: units.quantity,
    voided: units.voided,
    ...readPrices(stored, units, sumOf(path) + (isNote ? 0 : notePrice)),
    path,
    note: isNote ? name : note,
    notePrice: isNote ? 0 : notePrice,
    isNote,
    refunds: readRefunds(stored),
    stored,
    ...readKitchenTexts(stored),
    ...present("level", textOf(stored.level)),
    ...present("choices", isRecord(stored.choices) && stored.choices),
    ...present("categoryId", firstText(stored.categoryId, stored.menuCategoryId)),
    ...present(
      "categoryTitle",
      firstText(stored.categoryTitle, stored.categoryName, stored.menuCategoryTitle),
    ),
    ...present("customizationsModified", stored.customizationsModified === true),
    ...present("voidsLineId", textOf(stored.voidsLineId)),
  };
}

/** Some orders know only how many units were paid back, or note fewer refunds than there were. */
function readRefunds({ refunds, refundedQty }: Stored): ItemRefund[] {
  const listed = Array.isArray(refunds) ? refunds.filter(isRecord) : [];
  const known = listed.map((refund) => ({ ...refund, qty: parseMoney(refund.qty) ?? 0 }));
  const missing = (parseMoney(refundedQty) ?? 0) - known.reduce((sum, { qty }) => sum + qty, 0);
  return missing > 0.0001 ? [...known, { qty: missing }] : known;
}

function present<Name extends string, Value>(name: Name, value: Value | "" | false) {
  return (value ? { [name]: value } : {}) as { [key in Name]?: Value };
}

function readEntry(stored: unknown): PathEntry {
  if (!isRecord(stored)) return { id: "", label: textOf(stored), price: 0, count: 1 };
  const { title, name, quantity, ...others } = stored;
  const { prep, printToKitchen, printToKitchenSecondLanguage, extraPrinterRoutes, ...entry } = others;
  const id = textOf(entry.id);
  const label = firstText(entry.label, title, name);
  // only an option that can be had several times says so in its label: "Nuggets (x6)" is a name
  const said = id.includes(":") ? /\(x(\d+)\)$/.exec(label)?.[1] : undefined;
  const count = Math.max(1, Math.floor(parseMoney(entry.count ?? quantity ?? said) ?? 1));
  const isTakenOff = id.startsWith("default_off_") || textOf(entry.__src).endsWith("default_off");
  return {
    ...entry,
    id,
    label: label !== "" && withoutCount(label, count) === label && count > 1 ? `${label} (x${count})` : label,
    price: isTakenOff ? 0 : priceOfEntry(entry),
    count,
    ...readKitchenTexts(stored),
  };
}

/** What a choice costs: other programs have many names for that. */
function priceOfEntry(entry: Stored): number {
  if (typeof entry.price === "number" && entry.price !== 0) return entry.price;
  const { price, priceDelta, optionPrice, priceAdjust, priceAdjustment, amount, priceChange, deltaPrice } =
    entry;
  const prices = [
    price,
    priceDelta,
    optionPrice,
    priceAdjust,
    priceAdjustment,
    amount,
    priceChange,
    deltaPrice,
  ];
  return prices.map(parseMoney).find(Boolean) ?? 0;
}

/** "Bacon (x2)" and "Large x2" are "Bacon" and "Large" for a count of two. */
export function withoutCount(label: string, count: number): string {
  const [end = "", said] = /\s+\(?x(\d+)\)?$/.exec(label) ?? [];
  return count > 1 && Number(said) === count ? label.slice(0, -end.length) : label;
}

/** Saved lines name their dish in the path too. */
function isDishItself({ id, label }: PathEntry, itemId: string, name: string): boolean {
  if (id !== "" && id !== itemId) return false;
  return label === "" ? id !== "" : label.toLowerCase() === name.toLowerCase();
}

function sumOf(entries: readonly PathEntry[]): number {
  return entries.reduce((sum, { price }) => sum + price, 0);
}

interface Units {
  quantity: number;
  voided: boolean;
  /** The units that the stored total is for. */
  priced: number;
}

function readUnits(stored: Stored): Units {
  const first = (...fields: string[]) =>
    fields.map((field) => parseMoney(stored[field]) ?? 0).find((units) => units > 0) ?? 0;
  // a ticket that takes units back copies the order's line around their number
  const isTakenBack = parseMoney(stored.lineTotal) !== undefined;
  const ordered =
    (isTakenBack && first("qty")) || first("quantity", "qty", "count", "activeQty", "originalQty") || 1;
  const active = parseMoney(stored.activeQty ?? stored.quantity) ?? 0;
  const isRefunded = first("refundedQty") > 0 || (Array.isArray(stored.refunds) && stored.refunds.length > 0);
  const isCancelled = first("cancelledQty") > 0 && !isTakenBack;
  const voided =
    readFlag(stored.voided) ||
    [stored.itemStatus, stored.voidStatus].some((status) => wordOf(status) === "cancelled") ||
    (isCancelled && active <= 0 && !isRefunded);
  if (voided) {
    const quantity = first("quantity", "cancelledQty", "originalQty", "kitchenQuantity") || ordered;
    return { quantity, voided, priced: first("originalQty") || quantity };
  }
  if (!isCancelled) return { quantity: ordered, voided, priced: ordered };
  // a refund takes its units off the active ones too
  const quantity = (!isRefunded && active) || ordered;
  return { quantity, voided, priced: first("originalQty") || quantity };
}

/**
 * A stored total holds over the unit prices: it is what the guest was told. `chosen` is what the path and the note of
 * one unit cost.
 */
function readPrices(stored: Stored, units: Units, chosen: number): { unitPrice: number; basePrice: number } {
  const base = localOrStored(stored.localBasePrice, stored.basePrice);
  const options = localOrStored(stored.localPathPrices, stored.pathPrices) || chosen;
  const parts = [base, options, parseMoney(stored.optionalPrices), parseMoney(stored.modifiersPrice)];
  const unitPrice =
    readTotal(stored, units) ??
    (parseMoney(stored.price) ||
      Math.max(
        0,
        parts.reduce<number>((sum, part) => sum + (part ?? 0), 0),
      ));
  return { unitPrice, basePrice: base ?? Math.max(Math.min(0, unitPrice), unitPrice - options) };
}

/** What one unit costs by the line's stored total. A voided line was often stored with a total of 0. */
function readTotal(stored: Stored, { quantity, priced, voided }: Units): number | undefined {
  const local = parseMoney(stored.localPrice);
  if (local && local > 0) return local / (parseMoney(stored.quantity) || quantity);
  const total = [stored.lineTotal, stored.totalPrice, local, stored.total]
    .map(parseMoney)
    .find((amount) => amount !== undefined);
  return total === undefined || (voided && total === 0) ? undefined : total / priced;
}

/** Lines of older carts can have local prices of 0 beside their real ones. */
function localOrStored(local: unknown, stored: unknown): number | undefined {
  const prices = [local, stored].map(parseMoney).filter((price) => price !== undefined);
  return prices.find((price) => price > 0) ?? prices[0];
}

/** What a line adds to its order. */
export function getCartItemLineTotal(line: Pick<OrderLine, "unitPrice" | "quantity" | "voided">): Cents {
  return line.voided ? 0 : toCents(line.unitPrice * line.quantity);
}

/**
 * The line with something else on it. What stays keeps the price that it has on this line, whatever the menu says by
 * now, and so does the line when its total never was the sum of its parts.
 */
export function withPath<Line extends OrderLine>(
  line: Line,
  change: Partial<Pick<OrderLine, "basePrice" | "path" | "note" | "notePrice">>,
): Line {
  const changed = { ...line, ...change };
  return { ...changed, unitPrice: Math.max(0, line.unitPrice + priceOfParts(changed) - priceOfParts(line)) };
}

/** What one unit costs by its parts. A discount takes off no more than the rest costs. */
export function priceOfParts({ basePrice, path, notePrice }: OrderLine): number {
  return Math.max(0, basePrice + sumOf(path) + notePrice);
}

/**
 * Splits units off a line. They cost what the line loses, so that no cent comes or goes. How many the kitchen once had stays
 * noted on the line: it still has to hear of those that are gone.
 */
export function takeUnits<Line extends OrderLine>(line: Line, count: number): { taken: Line; left: Line } {
  const quantity = Math.min(count, line.quantity);
  const left = { ...line, quantity: line.quantity - quantity };
  const cents = toCents(line.unitPrice * line.quantity) - toCents(line.unitPrice * left.quantity);
  const taken = { ...line, quantity, unitPrice: cents / 100 / quantity };
  if (line.stored) taken.stored = { ...line.stored, kitchenQuantity: quantity };
  return { taken, left };
}

/** Units taken off a line that the order keeps: they are listed by themselves, and name that line. */
export function voidedUnits<Line extends OrderLine>({ stored, ...taken }: Line) {
  return { ...taken, lineId: newLineId(), voided: true, voidsLineId: taken.lineId };
}

/** Puts units of the same dish together again, at what both cost. */
export function addUnits<Line extends OrderLine>(line: Line, { quantity, unitPrice }: OrderLine): Line {
  const all = line.quantity + quantity;
  return { ...line, quantity: all, unitPrice: (line.unitPrice * line.quantity + unitPrice * quantity) / all };
}

/** Whether two lines could be one: the same dish with the same on it, at the same price. */
export function isSameDish(one: OrderLine, other: OrderLine): boolean {
  return (
    one.itemId === other.itemId &&
    wordOf(one.name) === wordOf(other.name) &&
    toCents(one.unitPrice) === toCents(other.unitPrice) &&
    one.level === other.level &&
    wordOf(one.note) === wordOf(other.note) &&
    one.path.length === other.path.length &&
    one.path.every((entry, place) => isSameEntry(entry, other.path[place]!))
  );
}

function isSameEntry(one: PathEntry, other: PathEntry): boolean {
  return (
    one.id === other.id &&
    one.count === other.count &&
    wordOf(one.label) === wordOf(other.label) &&
    toCents(one.price) === toCents(other.price)
  );
}
