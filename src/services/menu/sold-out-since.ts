import { currentTime } from "../../base/clock";
import { joinNames } from "../../base/text";
import { isForGuests } from "../devices/binding";
import { getRestaurantContext } from "../identity/context";
import { linesOf } from "../orders/rules/items/line";
import type { OrderDoc } from "../orders/rules/order-document";
import { isHeldBack } from "../orders/rules/state";
import { readStockSettings } from "./out-of-stock";
import { orderedPartsOf } from "./rules/stock/ordered";
import { findMark, readStockMarks } from "./rules/stock/out-of-stock";

/**
 * For who is about to take a guest's money: what the kitchen cannot make any more of an order that it has not begun. Empty for
 * all others, as those dishes were there when somebody sent them.
 */
export function soldOutSinceText(tickets: readonly OrderDoc[]): string {
  const waiting = tickets.filter(isHeldBack);
  if (waiting.length === 0) return "";
  const now = currentTime();
  const marks = readStockMarks(readStockSettings(getRestaurantContext().branch), now);
  const things = waiting
    .flatMap(linesOf)
    .filter(({ voided }) => !voided)
    .flatMap((line) => orderedPartsOf(line).map(({ thing }) => thing));
  const names = new Set(things.filter((thing) => findMark(marks, thing, now)).map(({ title }) => title));
  if (names.size === 0) return "";
  const advice = isForGuests() ? "Please ask at the counter." : "Edit the order before it is paid.";
  return `Sold out since it was ordered: ${joinNames([...names])}. ${advice}`;
}
