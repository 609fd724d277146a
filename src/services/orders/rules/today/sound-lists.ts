import { isRecord } from "../../../../base/text";

/** What the screens go through entry by entry, in an order, its lines and its add-ons. */
const LISTS = [
  "items",
  "refundedItems",
  "addons",
  "payments",
  "paymentsV2",
  "serviceFees",
  "splitInto",
  "mergedFrom",
  "mergedFromOrderNumbers",
  "refundTicketIds",
  "path",
  "refunds",
  "optionalItems",
  "extraPrinterRoutes",
];

/**
 * The order without lists that are none and without empty entries. Websites and partners write orders too, and one
 * that a screen cannot go through would take all the others from it.
 */
export function withSoundLists<Doc extends object>(document: Doc): Doc {
  const sound = { ...document } as Record<string, unknown>;
  for (const name of LISTS) {
    const list = sound[name];
    if (Array.isArray(list)) {
      const entries = list.filter((entry) => entry !== null && entry !== undefined);
      sound[name] = entries.map((entry) => (isRecord(entry) ? withSoundLists(entry) : entry));
    } else if (list !== undefined) delete sound[name];
  }
  return sound as Doc;
}
