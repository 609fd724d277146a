import { firstText, textOf } from "../../../base/text";
import { ORDER_NOTE_LINE, type ShownItem } from "../../../services/orders/rules/items/item-lines";
import { noteText } from "../../../services/orders/rules/items/notes";
import { collectItemsFromTicket } from "../../../services/orders/rules/items/order-items";
import type { OrderRow } from "../../../services/orders/rules/order-row";

/** The lines of an order as the panel lists them, with the order's own notes as the last one. */
export function shownItems(tickets: readonly OrderRow[]): ShownItem[] {
  const items: ShownItem[] = tickets.flatMap(collectItemsFromTicket);
  const notes = orderNotes(tickets, items);
  const noteLine = { id: ORDER_NOTE_LINE, name: "Note", quantity: 1, totalPrice: 0, note: notes.join("\n") };
  return [...items.map(withNameFirst), ...(notes.length > 0 ? [noteLine] : [])];
}

/** Orders keep the dish in its name and only the choices in its path, but a path is shown in place of the name. */
function withNameFirst(item: ShownItem): ShownItem {
  const [first] = item.path ?? [];
  if (first === undefined) return item;
  const entry = typeof first === "string" ? { label: first } : first;
  const name = firstText(item.name, item.title) || "Item";
  const id = firstText(item.itemId, item.id);
  const isSameText = firstText(entry.label, entry.title, entry.name).toLowerCase() === name.toLowerCase();
  if (isSameText || (id !== "" && id === textOf(entry.id))) return item;
  return { ...item, path: [{ id, label: name }, ...(item.path ?? [])] };
}

/** Each once, and none that stands on an item already. */
function orderNotes(tickets: readonly OrderRow[], items: ShownItem[]): string[] {
  const texts = tickets.flatMap((ticket: OrderRow & { note?: string }) => [ticket.notes, ticket.note]);
  const seen = new Set(items.flatMap(({ note, notes }) => linesOf(firstText(note, notes)).map(keyOf)));
  return texts.flatMap(linesOf).filter((line) => {
    const key = keyOf(line);
    const isNew = !seen.has(key);
    seen.add(key);
    return isNew;
  });
}

function linesOf(text: unknown): string[] {
  return textOf(text).split(/\r?\n/).map(noteText).filter(Boolean);
}

const keyOf = (line: string) => line.replace(/\s+/g, " ").toLowerCase();
