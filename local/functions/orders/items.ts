import { isRecord } from "../../../src/base/text";
import { newLineId, type OrderLine, readLine } from "../../../src/services/orders/rules/items/line";

export interface RequestedLine extends OrderLine {
  /** Whether it says what the guest was told. Older screens leave the prices to the menu, and name no lines. */
  isPriced: boolean;
}

/** The lines of a request, whatever was sent. Its `price` is that of the dish alone. */
export function readItems(sent: unknown): RequestedLine[] {
  return (Array.isArray(sent) ? sent : []).filter(isRecord).map(({ price, ...item }) => {
    const { stored, ...line } = readLine({ basePrice: price, ...item });
    const isPriced = item.pathPrices !== undefined;
    return { ...line, isPriced, ...(!item.lineId && { lineId: newLineId() }) };
  });
}
