import { readNumber, toCents } from "../../../../base/money";
import { firstText, textOf, wordOf } from "../../../../base/text";
import type { NewOp } from "../../../ledger/rules/operations";
import type { LineSnapshot } from "../../../ledger/rules/snapshot";
import { haveSameContent } from "../copies";
import { DISCOUNT_ENTRY, type OrderItem, type StoredPathEntry } from "../order-document";
import type { PricedLine } from "../totals";

/** The lines of an order as the ledgers of all devices know them, and what changes them. */

/** A line as an order or a cart holds it. */
export type EditedItem = OrderItem &
  PricedLine & {
    unitPrice?: number;
    modifiers?: unknown[];
    voidStatus?: string;
    itemNote?: string;
    specialInstructions?: string;
  };

export interface LedgerLine extends Omit<LineSnapshot, "meta"> {
  /** Still listed in the order; the ledger has no such line. */
  voided: boolean;
}

export function ledgerLinesOf(items: readonly EditedItem[]): LedgerLine[] {
  const lines = new Map<string, LedgerLine>();
  for (const [index, item] of items.entries()) {
    const lineId = textOf(item.lineId) || `line_${index}_${firstText(item.itemId, item.id) || "item"}`;
    if (!lines.has(lineId)) lines.set(lineId, ledgerLineOf(lineId, item));
  }
  return [...lines.values()];
}

/** What makes the known lines these items, one operation a difference. */
export function opsOfEdit(known: readonly LineSnapshot[], items: readonly EditedItem[]): NewOp[] {
  const lines = ledgerLinesOf(items);
  const changes = lines.flatMap(({ voided, ...line }): NewOp[] => {
    const { lineId, name } = line;
    const before = known.find((other) => other.lineId === lineId);
    if (!before) return voided ? [] : [{ type: "ADD_ITEM", payload: line }];
    if (voided) return [{ type: "REMOVE_ITEM", payload: { lineId, voided: true, name } }];
    const fields = FIELDS.filter((field) => !haveSameContent(before[field], line[field]));
    if (fields.length === 0) return [];
    const different = Object.fromEntries(fields.map((field) => [field, line[field]]));
    return [{ type: "EDIT_ITEM", payload: { lineId, changes: different } }];
  });
  const gone = known.filter(({ lineId }) => !lines.some((line) => line.lineId === lineId));
  return [...changes, ...gone.map(({ lineId }): NewOp => ({ type: "REMOVE_ITEM", payload: { lineId } }))];
}

const FIELDS = ["name", "itemId", "quantity", "unitPriceCents", "totalPriceCents", "detail"] as const;

function ledgerLineOf(lineId: string, item: EditedItem): LedgerLine {
  const itemId = firstText(item.itemId, item.id, lineId);
  const name = firstText(item.name, item.title) || "Item";
  const quantity = Math.max(1, Math.round(readNumber(item.quantity) ?? 1));
  const total = Math.max(
    0,
    readNumber(item.totalPrice) ?? 0,
    readNumber(item.localPrice) ?? 0,
    unitPriceOf(item, itemId, name) * quantity,
  );
  const ownPrice = readNumber(item.unitPrice ?? item.basePrice ?? item.localBasePrice) ?? 0;
  const totalPriceCents = toCents(total);
  return {
    lineId,
    itemId,
    name,
    quantity,
    unitPriceCents: Math.max(0, toCents(ownPrice), Math.round(totalPriceCents / quantity)),
    totalPriceCents,
    detail: detailOf(item),
    voided: isVoided(item),
  };
}

function isVoided({ voided, itemStatus, voidStatus, cancelledQty = 0, activeQty = 0 }: EditedItem): boolean {
  const isCancelled = [itemStatus, voidStatus].some((status) => wordOf(status) === "cancelled");
  return voided === true || isCancelled || (cancelledQty > 0 && activeQty <= 0);
}

function unitPriceOf(item: EditedItem, itemId: string, name: string): number {
  const { basePrice, localBasePrice, pathPrices, localPathPrices, optionalPrices, modifiersPrice } = item;
  const path = readNumber(pathPrices ?? localPathPrices) || pathPriceOf(item.path ?? [], itemId, name);
  const others = [basePrice ?? localBasePrice, optionalPrices, modifiersPrice].map(readNumber);
  return others.reduce<number>((sum, price) => sum + (price ?? 0), path);
}

function pathPriceOf(path: (StoredPathEntry | string)[], itemId: string, name: string): number {
  const priced = path.filter((entry) => typeof entry === "object");
  return priced
    .filter((entry) => wordOf(entry.__src) !== "discount" && entry.id !== DISCOUNT_ENTRY)
    .filter((entry) => !isItemItself(entry, itemId, name))
    .reduce((sum, entry) => sum + (readNumber(entry.price) ?? 0), 0);
}

/** Some paths begin with the item, whose price is the base price already. */
function isItemItself(entry: StoredPathEntry, itemId: string, name: string): boolean {
  const label = firstText(entry.label, entry.title, entry.name).toLowerCase();
  return textOf(entry.id) === itemId && (label === "" || label === name.toLowerCase());
}

/** Only what has content, so that a line without extras is small and equal to itself. */
function detailOf(item: EditedItem): LineSnapshot["detail"] {
  const { modifiers, optionalItems, path, optionalPrices, modifiersPrice } = item;
  const fields: Record<string, unknown> = {
    note: firstText(item.note, item.itemNote, item.specialInstructions).slice(0, 1000),
    modifiers,
    optionalItems,
    path,
    basePrice: readNumber(item.basePrice ?? item.localBasePrice),
    modifiersPrice: readNumber(modifiersPrice),
    optionalPrices: readNumber(optionalPrices),
    pathPrices: readNumber(item.pathPrices ?? item.localPathPrices),
  };
  return Object.fromEntries(
    Object.entries(fields).filter(([, value]) => (Array.isArray(value) ? value.length > 0 : value)),
  );
}
