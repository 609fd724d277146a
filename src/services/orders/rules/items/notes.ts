import { textOf } from "../../../../base/text";

/** Notes stand among an order's lines, and among what was chosen for a line. */

/** The id of a note to a line, in the line's path. */
const NOTE_ENTRY = "__note__";
/** The item id of a note that stands by itself begins so. */
const NOTE_LINE_PREFIX = "__note_item__";

/** Whether a line of this item id is a note of its own, not something from the menu. */
export function isNoteItem(itemId: string): boolean {
  return itemId.startsWith(NOTE_LINE_PREFIX) || itemId.startsWith("__kitchen_note");
}

export function isNoteEntry(entry: string | { id?: unknown; __src?: unknown }): boolean {
  return typeof entry === "object" && (entry.__src === "note" || textOf(entry.id) === NOTE_ENTRY);
}

/** Without the "Note:" with which some writers begin. */
export function noteText(note: unknown): string {
  return textOf(note).replace(/^note\s*[:-]\s*/i, "");
}
