import type { QuickCard } from "../../../services/menu/rules/quick-choices";

/** A tap on a card of the quick menu: what is open and chosen changes, and the cart hears what it means. */
export function tapQuickCard(_card: QuickCard): void {
  throw new Error("not built yet");
}
