import { html, nothing, type TemplateResult } from "lit-html";
import { createHook } from "../../../base/hook";
import { firstText } from "../../../base/text";
import type { CardPosition, MenuCard } from "../../../services/menu/rules/menu-types";
import { positionOf } from "../../../services/menu/rules/places/placement";
import { editingSign } from "../../../ui/editing-signs";
import { sign } from "../../../ui/signs";
import { type CardOnScreen, cardTools, pageTools, takesTap } from "../tools";
import {
  AT_HAND,
  buttonsFor,
  CARD_BUTTONS,
  type CardButtonId,
  cardButton,
  isUploading,
  markOfButtons,
  OTHERS,
} from "./card-buttons";
import { isCopyMode } from "./copies/copies";
import { getOpenCard, openCard } from "./state";

/** What stands over the cards: on each its first buttons, and over the page all those of the open one. */

/** Below the buttons of an open card, such as fields to change it on the spot. */
export const openCardContents = createHook<[CardOnScreen], TemplateResult>();

export function startCardTools(): void {
  cardTools.fill((card) => {
    const isOpen = getOpenCard()?.card.id === card.card.id;
    return { mark: `${isOpen}${isCopyMode()}${markOfButtons(card)}`, view: () => tools(card, isOpen) };
  });
  pageTools.fill(() => openedCard());
  takesTap.fill(({ target }) => (target as Element).closest(".card-tools") !== null);
}

/** Pixels of the screen that the page is drawn for: less has no room for the box to tick, the first buttons, or words. */
const LEAST = { width: 130, height: 130, withButtons: 250, withWords: 380 };

function tools(card: CardOnScreen, isOpen: boolean): TemplateResult {
  const { left = 0, right = 0, top = 0, bottom = 0 } = positionOf(card.card) ?? {};
  const width = (100 - left - right) * 13.63;
  const isSmall = width < LEAST.width || (100 - top - bottom) * 8.85 < LEAST.height;
  const hasRoom = (id: CardButtonId) => width >= LEAST.withWords && CARD_BUTTONS[id].isOn?.(card) === true;
  const more = () => openCard(isOpen ? undefined : card);
  const box = () => buttonsFor(card, ["copy"]).map((id) => cardButton(id, card));
  if (isSmall && isCopyMode()) return html`<span class="card-tools small"><span>${box()}</span></span>`;
  return html`<span class=${isSmall ? "card-tools small" : "card-tools"}>
    ${isSmall ? nothing : html`<span>${box()}</span>`}
    <span class="card-admin-buttons">
      ${isSmall || width < LEAST.withButtons ? nothing : buttonsFor(card, AT_HAND).map((id) => cardButton(id, card, hasRoom(id)))}
      <button type="button" class="card-more-button" title="More" aria-label="More" aria-expanded=${String(isOpen)} @click=${more}>
        ${editingSign("more")}
      </button>
    </span>
  </span>
  ${isUploading(card) ? html`<span class="card-image-uploading" role="status"><i class="ui-spinner"></i>Uploading...</span>` : nothing}
  <span class="card-resize-handle" title="Resize card">${editingSign("corner")}</span>`;
}

const PANEL_WIDTH = 32;

/** Where its card can be seen, as it changes at once. Over a card that leaves no room. */
function besideOf({ left, right }: CardPosition): string {
  if (right >= PANEL_WIDTH) return `left:${100 - right}%;width:${PANEL_WIDTH}%`;
  if (left >= PANEL_WIDTH) return `right:${100 - left}%;width:${PANEL_WIDTH}%`;
  return `right:${right}%;width:${PANEL_WIDTH}%`;
}

function openedCard(): TemplateResult | undefined {
  const card = getOpenCard();
  const position = card && positionOf(card.card);
  if (!card || !position) return undefined;
  const { title, name } = card.card as MenuCard;
  // it begins with its card, and higher where it would not fit
  return html`<div class="open-card-place" style=${besideOf(position)}>
    <i style="flex-basis:${position.top}%"></i>
    <section class="open-card" aria-label=${firstText(title, name, "Card")}>
      <header>
        <h2 dir="auto">${firstText(title, name)}</h2>
        <button type="button" aria-label="Close" @click=${() => openCard(undefined)}>${sign("cross")}</button>
      </header>
      <div class="open-card-buttons">${buttonsFor(card, OTHERS).map((id) => cardButton(id, card))}</div>
      ${openCardContents(card) ?? nothing}
    </section>
  </div>`;
}
