import { haveSameContent } from "../copies";
import { readLines } from "../items/line";
import type { OrderItem } from "../order-document";

/** What may be saved over an order, and what becomes of lines that somebody else has changed meanwhile. */

const idOf = ({ lineId = "" }: OrderItem) => lineId;

/**
 * The lines to save. One that the edit has not touched goes out as it stands in the order by now: changed, voided or
 * gone. What another till has added stays.
 */
export function editOnTop(
  start: readonly OrderItem[],
  edited: readonly OrderItem[],
  now: readonly OrderItem[],
): OrderItem[] {
  const before = new Map(start.map((line) => [idOf(line), line]));
  const current = new Map(now.map((line) => [idOf(line), line]));
  const kept = edited.flatMap((line) => {
    const id = idOf(line);
    const was = before.get(id);
    const isTouched = !was || !isSameLine(was, line);
    return isTouched ? line : (current.get(id) ?? []);
  });
  const isKnown = new Set([...before.keys(), ...kept.map(idOf)]);
  return [...kept, ...now.filter((line) => !isKnown.has(idOf(line)))];
}

/** The lines with which an edit began, without those that it has changed: whatever follows it decides about these anew. */
export function untouchedLines(start: readonly OrderItem[], edited: readonly OrderItem[]): OrderItem[] {
  const after = new Map(edited.map((line) => [idOf(line), line]));
  return start.filter((line) => {
    const now = after.get(idOf(line));
    return now !== undefined && isSameLine(line, now);
  });
}

/** By what people see of it: saved anew, a line has other forms of the same. */
function isSameLine(one: OrderItem, other: OrderItem): boolean {
  const [a, b] = readLines([one, other]).map(({ stored, lineId, ...line }) => line);
  return haveSameContent(a, b);
}

/** The sentences by which every screen knows that an edit of a paid order is refused for good. */
export const PAID_EDIT = {
  locked: "Cannot edit paid orders.",
  removed: "This order is paid: original items cannot be removed.",
  changed: "This order is paid: original item quantities cannot be changed.",
  nothingNew: "No new items were added.",
} as const;

/** Why these lines may not stand in an order on which money was taken; nothing when they may. */
export function paidEditFault(
  stored: readonly OrderItem[],
  edited: readonly OrderItem[],
): keyof typeof PAID_EDIT | undefined {
  const lines = new Map(readLines(edited).map((line) => [line.lineId, line]));
  const own = readLines(stored);
  for (const line of own) {
    const now = lines.get(line.lineId);
    if (!now || (now.voided && !line.voided)) return "removed";
    if (now.quantity !== line.quantity) return "changed";
    lines.delete(line.lineId);
  }
  return lines.size === 0 ? "nothingNew" : undefined;
}

/** Whether the order has these lines already: a save whose answer was lost. */
export function isSaved(edited: readonly OrderItem[], now: readonly OrderItem[]): boolean {
  const ids = new Set(now.map(idOf));
  return edited.every((line) => ids.has(idOf(line)));
}
