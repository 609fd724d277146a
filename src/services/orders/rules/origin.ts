import { wordOf } from "../../../base/text";
import type { OrderDoc } from "./order-document";
import { sourceOf } from "./order-row";
import { PLATFORMS } from "./platforms";

/** Where a guest has ordered. */
export type Origin = "website" | "kiosk" | "counter" | "platform";

/** How screens and services name themselves. The first that fits holds. */
export const ORIGIN_WORDS: Record<Origin, RegExp> = {
  website: /online|website|web-order/,
  kiosk: /kiosk/,
  counter: /panel|register|zuriz-ivere/,
  platform: new RegExp(Object.keys(PLATFORMS).join("|")),
};

/** By the order's source, else by its type. Nothing when neither says it. */
export function originOf(order: OrderDoc): Origin | undefined {
  const find = (text: string) => ORIGINS.find((origin) => ORIGIN_WORDS[origin].test(text));
  return find(sourceOf(order)) ?? find(wordOf(order.orderType || order.type));
}

const ORIGINS = Object.keys(ORIGIN_WORDS) as Origin[];
