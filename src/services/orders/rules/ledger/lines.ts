import { roundToCents, toCents } from "../../../../base/money";
import type { NewOp } from "../../../ledger/rules/operations";
import type { LineSnapshot } from "../../../ledger/rules/snapshot";
import { haveSameContent } from "../copies";
import { getCartItemLineTotal, type OrderLine, readLines } from "../items/line";

/** The lines of an order as the ledgers of all devices know them, and what changes them. */

/** An order's lines as the ledger keeps them: it has no voided ones. */
export function ledgerLinesOf(items: unknown): Omit<LineSnapshot, "meta">[] {
  return readLines(items)
    .filter(({ voided }) => !voided)
    .map(ledgerLineOf);
}

/** The operations that make these items of the known lines, one for each difference. */
export function opsOfEdit(known: readonly LineSnapshot[], items: unknown): NewOp[] {
  const lines = readLines(items);
  const changes = lines.flatMap((line): NewOp[] => {
    const { lineId, name, voided } = line;
    const before = known.find((other) => other.lineId === lineId);
    if (!before) return voided ? [] : [{ type: "ADD_ITEM", payload: ledgerLineOf(line) }];
    if (voided) return [{ type: "REMOVE_ITEM", payload: { lineId, voided: true, name } }];
    const now = ledgerLineOf(line);
    const fields = FIELDS.filter((field) => !haveSameContent(before[field], now[field]));
    if (fields.length === 0) return [];
    const different = Object.fromEntries(fields.map((field) => [field, now[field]]));
    return [{ type: "EDIT_ITEM", payload: { lineId, changes: different } }];
  });
  const ids = new Set(lines.map(({ lineId }) => lineId));
  const gone = known.filter(({ lineId }) => !ids.has(lineId));
  return [...changes, ...gone.map(({ lineId }): NewOp => ({ type: "REMOVE_ITEM", payload: { lineId } }))];
}

const FIELDS = ["name", "itemId", "quantity", "unitPriceCents", "totalPriceCents", "detail"] as const;

function ledgerLineOf(line: OrderLine): Omit<LineSnapshot, "meta"> {
  const { lineId, itemId, name, unitPrice, basePrice } = line;
  return {
    lineId,
    itemId: itemId || lineId,
    name,
    // the ledger counts in whole units, and knows no amount below 0
    quantity: Math.max(1, Math.round(line.quantity)),
    unitPriceCents: Math.max(0, toCents(unitPrice)),
    totalPriceCents: Math.max(0, getCartItemLineTotal(line)),
    detail: detailOf({
      note: line.note.slice(0, 1000),
      path: line.path,
      basePrice: roundToCents(basePrice),
      pathPrices: roundToCents(unitPrice - basePrice),
    }),
  };
}

/** Only what has content, so that a line without extras is small and equal to itself. */
function detailOf(fields: Record<string, unknown>): LineSnapshot["detail"] {
  return Object.fromEntries(
    Object.entries(fields).filter(([, value]) => (Array.isArray(value) ? value.length > 0 : value)),
  );
}
