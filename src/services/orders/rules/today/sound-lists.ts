import { isRecord, recordOf } from "../../../../base/text";
import { lineIdsOf } from "../items/line";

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
 * The order without lists that are none and without empty entries, each of its lines with a name. Websites and partners
 * write orders too: one that a screen cannot go through would take all the others from it, and changes of lines without
 * names would be taken for changes of one line.
 */
export function withSoundLists<Doc extends object>(document: Doc): Doc {
  const sound = { ...document } as Record<string, unknown>;
  for (const name of LISTS) {
    const list = sound[name];
    if (Array.isArray(list)) {
      const entries = list.filter((entry) => entry !== null && entry !== undefined);
      const ids = name === "items" && lineIdsOf(entries.map(recordOf));
      sound[name] = entries.map((entry, place) =>
        isRecord(entry) ? { ...withSoundLists(entry), ...(ids && { lineId: ids[place] }) } : entry,
      );
    } else if (list !== undefined) delete sound[name];
  }
  return sound as Doc;
}
