import { createHook } from "../../base/hook";
import type { Cents } from "../../base/money";
import type { OrderRow } from "../../services/orders/rules/order-row";

/** Charges this amount of the order on the reader. Until it is filled, the Card button says that it is missing. */
export const payByCard = createHook<[order: OrderRow, cents: Cents]>();
/** Whether the screen may be left, or show another order: a card may be at the reader. */
export const isCardBusy = createHook<[], boolean>();
