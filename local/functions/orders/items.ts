import { isRecord } from "../../../src/base/text";
import { newLineId, type OrderLine, readLines } from "../../../src/services/orders/rules/items/line";

export interface RequestedLine extends OrderLine {
  /** Whether it says what the guest was told. Older screens leave the prices to the menu, and name no lines. */
  isPriced: boolean;
}

/** The lines of a request, whatever was sent. Its `price` is that of the dish alone. */
export function readItems(sent: unknown): RequestedLine[] {
  const items = (Array.isArray(sent) ? sent : []).filter(isRecord);
  return readLines(items.map(({ price, ...item }) => ({ basePrice: price, ...item }))).map(
    ({ stored, ...line }) => {
      const lineId = stored?.lineId ? line.lineId : newLineId();
      return { ...line, lineId, isPriced: stored?.pathPrices !== undefined };
    },
  );
}
