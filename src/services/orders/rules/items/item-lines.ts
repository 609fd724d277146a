import { type Cents, readNumber, toCents } from "../../../../base/money";
import { getCartItemLineTotal, type OrderLine } from "./line";
import { type LineText, lineTexts } from "./line-texts";

/** A row of an order's list. What was refunded of a line stands below it in rows of its own. */
export interface ItemLine {
  /** The place of its line in the order. */
  index: number;
  state: "ordered" | "refunded" | "voided";
  quantity: number;
  texts: LineText[];
  /** Nothing for a voided line and for the order's own note. */
  cents: Cents | undefined;
  /** How the money went back. */
  remark: string;
}

/** The item id of a line that shows the order's own note among its dishes. It is never stored. */
export const ORDER_NOTE_LINE = "__order_note__";

export interface ItemLinesOptions {
  /** The lines are themselves what was refunded. */
  isRefunded?: boolean;
  refundMethod?: string;
}

export function itemLinesOf(lines: readonly OrderLine[], options: ItemLinesOptions = {}): ItemLine[] {
  return lines.flatMap((line, index): ItemLine | ItemLine[] => {
    const { quantity, voided, itemId } = line;
    const cents = voided || itemId === ORDER_NOTE_LINE ? undefined : getCartItemLineTotal(line);
    const row = { index, quantity, texts: lineTexts(line), cents, remark: "" };
    if (voided) return { ...row, state: "voided" };
    if (!options.isRefunded || cents === undefined) return withoutRefunds(line, { ...row, state: "ordered" });
    const remark = refundRemark(options.refundMethod);
    return { ...row, state: "refunded", cents: -Math.abs(cents), remark };
  });
}

/** Less than that is a remainder of arithmetic. */
const NOTHING = 0.0001;

function withoutRefunds(line: OrderLine, row: ItemLine): ItemLine[] {
  const refunds = line.refunds.filter(({ qty = 0 }) => qty > NOTHING);
  if (refunds.length === 0) return [row];
  const quantity = line.quantity - refunds.reduce((sum, { qty = 0 }) => sum + qty, 0);
  return [
    ...(quantity > NOTHING ? [{ ...row, quantity, cents: getCartItemLineTotal({ ...line, quantity }) }] : []),
    ...refunds.map(
      ({ qty = 0, subtotal, method }): ItemLine => ({
        ...row,
        state: "refunded",
        quantity: qty,
        cents: -Math.abs(toCents(readNumber(subtotal) ?? line.unitPrice * qty)),
        remark: refundRemark(method),
      }),
    ),
  ];
}

function refundRemark(method = ""): string {
  return `${method} refund`.trim().toUpperCase();
}
