import { createSignal } from "../../../base/signal";
import { shownPage } from "../flow/flow";
import { getState, redraw } from "../state";
import type { CardOnScreen } from "../tools";

/** What the tools of Admin Mode share. */

/** Whatever still stands over the screen goes then. */
export const adminModeEnded = createSignal();

let opened: { page: string | undefined; id: string } | undefined;

/** The card whose other buttons are open, as it is now. It closes with its page. */
export function getOpenCard(): CardOnScreen | undefined {
  const { menu, flow } = getState();
  if (!opened || !menu || opened.page !== shownPage(flow)) return undefined;
  return findCard(opened.id);
}

export function openCard(card: CardOnScreen | undefined): void {
  opened = card && { page: card.page, id: card.card.id };
  redraw();
}

/** A card or category of the page on screen. */
export function findCard(id: string): CardOnScreen | undefined {
  const { menu, flow } = getState();
  const page = shownPage(flow);
  const cards = page === undefined ? menu?.main.categories : menu?.pages[page]?.cards;
  const card = cards?.find((one) => one.id === id);
  return card && { card, page };
}
