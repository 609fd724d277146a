import { randomText } from "../../../base/ids";
import type { NewId } from "../../../services/menu/rules/cards/copies";

const begun = new Map<string, string>();

/**
 * Ids for what `what` copies. As long as it has not ended they are the same at each try: the cloud can still carry out one
 * that was given up.
 */
export function newIdsFor(what: string): NewId {
  const seed = begun.get(what) ?? `${Date.now()}_${randomText(6)}`;
  begun.set(what, seed);
  return newIdsOf(seed);
}

/** The same ones for the same seed, also after the page was loaded anew. */
export function newIdsOf(seed: string): NewId {
  let count = 0;
  return (kind) => `${kind}_${seed}${(count++).toString(36)}`;
}

export const forgetIdsFor = (what: string) => begun.delete(what);
