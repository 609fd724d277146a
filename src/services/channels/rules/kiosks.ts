import { recordOf, textOf, wordOf } from "../../../base/text";

/** How each kiosk of a branch takes money, in the branch's settings. Ids are compared without regard to capitals. */

const LONGEST_ID = 120;

export type ReaderSide = "left" | "right";

/** Those that complete each order as cash, without asking for a card. */
export function readCashKiosks(stored: unknown): string[] {
  const ids = new Map<string, string>();
  for (const value of Array.isArray(stored) ? stored : []) {
    const id = textOf(value).slice(0, LONGEST_ID);
    if (id !== "" && !ids.has(wordOf(id))) ids.set(wordOf(id), id);
  }
  return [...ids.values()];
}

export function withCashKiosk(stored: unknown, kioskId: string, takesCash: boolean): string[] {
  const ids = readCashKiosks(stored);
  if (takesCash) return readCashKiosks([...ids, kioskId]);
  return ids.filter((id) => wordOf(id) !== wordOf(kioskId));
}

/** To which side its arrow points a guest who wants to pay by card. */
function readReaderSides(stored: unknown): Record<string, ReaderSide> {
  const sides = new Map<string, [string, ReaderSide]>();
  for (const [key, side] of Object.entries(recordOf(stored))) {
    const id = key.trim().slice(0, LONGEST_ID);
    if (id === "" || sides.has(wordOf(id))) continue;
    sides.set(wordOf(id), [id, wordOf(side) === "left" ? "left" : "right"]);
  }
  return Object.fromEntries(sides.values());
}

export function readerSideOf(stored: unknown, kioskId: string): ReaderSide {
  const sides = Object.entries(readReaderSides(stored));
  return sides.find(([id]) => wordOf(id) === wordOf(kioskId))?.[1] ?? "right";
}

export function withReaderSide(
  stored: unknown,
  kioskId: string,
  side: ReaderSide,
): Record<string, ReaderSide> {
  const others = Object.entries(readReaderSides(stored)).filter(([id]) => wordOf(id) !== wordOf(kioskId));
  return Object.fromEntries([...others, [kioskId.slice(0, LONGEST_ID), side]]);
}
