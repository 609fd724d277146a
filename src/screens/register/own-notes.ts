import { html, nothing } from "lit-html";
import { ownNotesOf } from "../../services/orders/rules/items/notes";
import type { OrderRow } from "../../services/orders/rules/order-row";
import { sign } from "../../ui/signs";

/** "Allergy: nuts" is no dish, and has to be read wherever the dishes are. */
export function ownNotes(order: OrderRow, lines: readonly { note: string }[]): unknown {
  const notes = ownNotesOf(order, lines);
  if (notes.length === 0) return nothing;
  return html`<p class="register-order-note">${sign("note")}<span>${notes.join("\n")}</span></p>`;
}
