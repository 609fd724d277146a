import { type Cents, readNumber, toCents } from "../../../../base/money";
import { firstText, textOf } from "../../../../base/text";
import type { ItemRefund, OrderItem, StoredPathEntry } from "../order-document";
import { isNoteEntry, isNoteItem, noteText } from "./notes";

/** A line of an order as people read it. What was refunded of an item stands below it as lines of its own. */
export interface ItemLine {
  /** Its place among the order's lines. */
  index: number;
  state: "ordered" | "refunded" | "voided";
  quantity: number;
  texts: LineText[];
  /** Nothing for a voided line and for the order's own note. */
  cents: Cents | undefined;
  /** Why it was voided once, or how the money went back. */
  remark: string;
}

export interface LineText {
  label: string;
  /** Of the normal size. */
  percent: number;
}

/** Fields that stored orders have besides those of `OrderItem`. */
export type ShownItem = OrderItem & { notes?: string; extra?: { note?: string } };

/** The id of a line that shows the order's own note among its items. It is never stored. */
export const ORDER_NOTE_LINE = "__order_note__";

export interface ItemLinesOptions {
  /** The items are themselves what was refunded. */
  isRefunded?: boolean;
  refundMethod?: string;
}

export function itemLinesOf(items: readonly ShownItem[], options: ItemLinesOptions = {}): ItemLine[] {
  return items.flatMap((item, index) => {
    const cents = toCents(amountOf(item));
    const line = { index, texts: textsOf(item), remark: textOf(item.voidReason) };
    if (item.voided) {
      return { ...line, state: "voided", quantity: item.quantity || 1, cents: undefined, remark: "" };
    }
    if (options.isRefunded) {
      const remark = refundRemark(options.refundMethod);
      return { ...line, state: "refunded", quantity: item.quantity ?? 0, cents: -Math.abs(cents), remark };
    }
    if (item.id === ORDER_NOTE_LINE) return { ...line, state: "ordered", quantity: 1, cents: undefined };
    return withoutRefunds(item, { ...line, state: "ordered", quantity: item.quantity ?? 0, cents });
  });
}

/** Less than that is a remainder of arithmetic. */
const NOTHING = 0.0001;

function withoutRefunds(item: ShownItem, line: ItemLine): ItemLine[] {
  const refunds = (item.refunds ?? []).filter(({ qty = 0 }) => qty > NOTHING);
  const counted = refunds.reduce((sum, { qty = 0 }) => sum + qty, 0);
  const refunded = Math.max(readNumber(item.refundedQty) ?? 0, counted);
  if (refunded <= NOTHING) return [line];
  const quantity = line.quantity > 0 ? line.quantity : 1;
  const each = amountOf(item) / quantity;
  const left = quantity - refunded;
  const records: ItemRefund[] = refunds.length > 0 ? refunds : [{ qty: refunded }];
  return [
    ...(left > NOTHING ? [{ ...line, quantity: left, cents: toCents(each * left) }] : []),
    ...records.map(
      ({ qty = 0, subtotal, method }): ItemLine => ({
        ...line,
        state: "refunded",
        quantity: qty,
        cents: -Math.abs(toCents(readNumber(subtotal) ?? each * qty)),
        remark: refundRemark(method),
      }),
    ),
  ];
}

function refundRemark(method = ""): string {
  return `${method} refund`.trim().toUpperCase();
}

/** Before tax. A total that stands on the line holds. */
function amountOf(item: ShownItem): number {
  if (item.totalPrice !== undefined) return readNumber(item.totalPrice) ?? 0;
  const each = item.price ?? (readNumber(item.basePrice) ?? 0) + (readNumber(item.modifiersPrice) ?? 0);
  return (readNumber(each) ?? 0) * (readNumber(item.quantity) || 1);
}

function textsOf(item: ShownItem): LineText[] {
  const path = item.path ?? [];
  const chosen = path.flatMap((entry) =>
    typeof entry === "object" && entry.isDefault ? [] : textOfEntry(entry),
  );
  const notes = path.some(isNoteEntry) ? [] : noteLinesOf(item);
  const id = firstText(item.itemId, item.id);
  const isNote = notes.length > 0 && (id === ORDER_NOTE_LINE || isNoteItem(id));
  const name = { label: firstText(item.name, item.title) || "Item", percent: 100 };
  return [...(chosen.length > 0 || isNote ? chosen : [name]), ...notes];
}

function textOfEntry(entry: StoredPathEntry | string): LineText[] {
  const { label, fontScale } = typeof entry === "object" ? entry : { label: entry, fontScale: undefined };
  const text = textOf(label);
  const percent = Math.min(300, Math.max(50, readNumber(fontScale) ?? 100));
  return text === "" ? [] : [{ label: text, percent }];
}

function noteLinesOf({ note, notes, extra }: ShownItem): LineText[] {
  return noteText(firstText(note, notes, extra?.note))
    .split("\n")
    .map((line) => line.trim())
    .filter((label) => label !== "")
    .map((label) => ({ label, percent: 90 }));
}
