import { keysWith, remove, writeText } from "../../base/store";

/**
 * The device's small store also holds copies of what the cloud has. When they fill it, no order can be stored any
 * more. What is missed least goes first; the menu last, as nothing can be sold without it while the cloud is away.
 */
const COPIES = [
  /m2CellPlacementsV1|m2CellPlacementsMetaV1|m2pRectPositionsV2|m2GridStepPctV1|submenuBlockMapV1/i,
  /^ps:v2:today-orders:v1:/i,
  /^ps:warningBanner:v1$/i,
  /^zel:brain:v1:/i,
  /^zel:menuBundle:v1:/i,
];

const PROBE = "__ps:quota-probe:v1";
/** An order on its way to the cloud, with its payment. */
const NEEDED = 10_000;

/** Answers whether there is room now. Only copies are ever removed: no queue, no draft, no setting. */
export function makeRoom(): boolean {
  for (const copies of COPIES) {
    if (hasRoom()) return true;
    for (const key of keysWith("")) if (copies.test(key)) remove(key);
  }
  return hasRoom();
}

function hasRoom(): boolean {
  const stored = writeText(PROBE, "x".repeat(NEEDED));
  remove(PROBE);
  return stored === "stored";
}
