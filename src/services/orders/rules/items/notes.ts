import { textOf } from "../../../../base/text";

/** Notes stand among an order's lines, and among what was chosen for a line. */

/** The id of a note to a line, in the line's path. */
export const NOTE_ENTRY = "__note__";
/** The item id of a note that stands by itself begins so. */
const NOTE_LINE_PREFIX = "__note_item__";

/** Whether a line of this item id is a note of its own, not something from the menu. */
export function isNoteItem(itemId: string): boolean {
  return itemId.startsWith(NOTE_LINE_PREFIX) || itemId.startsWith("__kitchen_note");
}

export function noteItemId(lineId: string): string {
  return NOTE_LINE_PREFIX + lineId;
}

export function isNoteEntry(entry: string | { id?: unknown; __src?: unknown }): boolean {
  return typeof entry === "object" && (entry.__src === "note" || textOf(entry.id) === NOTE_ENTRY);
}

/** Without the "Note:" with which some writers begin. */
export function noteText(note: unknown): string {
  return textOf(note).replace(/^note\s*[:-]\s*/i, "");
}

/** The lines of these notes, each once: the same note often stands in several places. */
export function noteLines(...notes: unknown[]): string[] {
  const lines = new Map<string, string>();
  for (const note of notes) {
    for (const line of textOf(note).split("\n")) {
      const text = noteText(line);
      const key = text.replace(/\s+/g, " ").toLowerCase();
      if (text !== "" && !lines.has(key)) lines.set(key, text);
    }
  }
  return [...lines.values()];
}

/** What is said of the order as a whole. What stands on one of its lines already is not said again. */
export function ownNotesOf(
  order: { notes?: unknown; note?: unknown },
  lines: readonly { note: string }[],
): string[] {
  const onLines = noteLines(...lines.map(({ note }) => note));
  // the first of equal texts counts
  return noteLines(...onLines, order.notes, order.note).slice(onLines.length);
}
