import { priceLine } from "../../../src/services/menu/rules/prices";
import type { OrderLine } from "../../../src/services/orders/rules/items/line";
import type { OrderDiscount } from "../../../src/services/orders/rules/order-document";
import {
  calculateCartTotalsFromCart,
  type StoredTotals,
  storedTotals,
} from "../../../src/services/orders/rules/totals";
import type { Reader } from "../../database/types";
import { openMenu } from "./menu";

interface Unpriced {
  branch: string;
  /** Whose menu prices the lines. */
  viewId: string;
  lines: OrderLine[];
  discount: OrderDiscount | undefined;
  taxRate: number;
  taxExempt: boolean;
}

/** The lines and totals of an order as the branch's menu makes them. */
export function priceOrder(
  reader: Reader,
  { branch, viewId, lines, ...terms }: Unpriced,
): { lines: OrderLine[]; totals: StoredTotals } {
  const findPrice = openMenu(reader, branch, viewId);
  // what else was sent with a line would be stored with the order
  const priced = lines.map((line) => {
    const { stored, ...own } = priceLine(line, findPrice);
    return own;
  });
  return { lines: priced, totals: storedTotals(calculateCartTotalsFromCart(priced, terms)) };
}
