import { createHook } from "../../../base/hook";
import type { TodayOrderRow } from "../../../services/orders/today";

/** A second tap on a card. */
export const showOrderDetails = createHook<[order: TodayOrderRow]>();
