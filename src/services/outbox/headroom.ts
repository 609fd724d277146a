import { keysWith, remove, writeText } from "../../base/store";
import { BRAIN_PREFIX, LAYOUT_KEYS } from "../menu/copies";
import { MENU_CACHE_PREFIX } from "../menu/rules/menu-bundle";

/**
 * The device's small store also holds copies of what the cloud has. When they fill it, no order can be stored any
 * more. What is missed least goes first; the menu last, as nothing can be sold without it while the cloud is away.
 */
const COPIES: (() => string[])[] = [
  () => keysWith("").filter((key) => LAYOUT_KEYS.test(key)),
  () => keysWith("ps:v2:today-orders:v1:"),
  () => keysWith(BRAIN_PREFIX),
  () => keysWith(MENU_CACHE_PREFIX),
];

const PROBE = "__ps:quota-probe:v1";
/** An order on its way to the cloud, with its payment. */
const NEEDED = 10_000;

/** Answers whether there is room now. Only copies are ever removed: no queue, no draft, no setting. */
export function makeRoom(): boolean {
  for (const find of COPIES) {
    if (hasRoom()) return true;
    for (const key of find()) remove(key);
  }
  return hasRoom();
}

function hasRoom(): boolean {
  const stored = writeText(PROBE, "x".repeat(NEEDED));
  remove(PROBE);
  return stored === "stored";
}
