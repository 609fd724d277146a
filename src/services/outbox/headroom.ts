import { keysWith, remove, type Stored, writeText } from "../../base/store";
import { BRAIN_PREFIX, LAYOUT_KEYS } from "../menu/copies";
import { MENU_CACHE_PREFIX } from "../menu/rules/menu-bundle";

/**
 * Older programs kept here all that had ever happened to orders, and copies of each menu and of the newest orders, until
 * nothing else found room. Nobody reads that any more.
 */
export const leftovers = () =>
  ["zel:ops:v1:", "ps:v2:today-orders:v1:", "quickMenuCache:", "ps:paymentLocalSnapshot:v1:"].flatMap(
    keysWith,
  );

/**
 * The device's small store also holds copies of what the cloud has. When they fill it, no order can be stored any
 * more. What is missed least goes first; the menu last, as nothing can be sold without it while the cloud is away.
 */
const COPIES: (() => string[])[] = [
  leftovers,
  () => keysWith("").filter((key) => LAYOUT_KEYS.test(key)),
  () => keysWith(BRAIN_PREFIX).filter((key) => !isQuickMenu(key)),
  () => [...keysWith(BRAIN_PREFIX), ...keysWith(MENU_CACHE_PREFIX)],
];

const isQuickMenu = (key: string) => key.includes(":m2QuickMenu");

const PROBE = "__ps:quota-probe:v1";
/** An order on its way to the cloud, with its payment. */
const NEEDED = 10_000;

/** Stores what is worth more than copies of the cloud's data: these go when the device has no room for it. */
export function writeForSure(key: string, text: string): Stored {
  const stored = writeText(key, text);
  return stored === "full" && makeRoom(key.length + text.length) ? writeText(key, text) : stored;
}

/** Answers whether there is room now. Only copies are ever removed: no queue, no draft, no setting. */
export function makeRoom(length = NEEDED): boolean {
  for (const find of COPIES) {
    if (hasRoom(length)) return true;
    for (const key of find()) remove(key);
  }
  return hasRoom(length);
}

function hasRoom(length: number): boolean {
  const stored = writeText(PROBE, "x".repeat(length));
  remove(PROBE);
  return stored === "stored";
}
