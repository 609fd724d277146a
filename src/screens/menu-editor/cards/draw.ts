/*
 * Draws the page on screen of the menu editor and the main menu button, and passes on taps, keys
 * and failed pictures. startCards() registers two renderers with onDraw(), and contents() decides
 * between the cards and a notice in their place. Three things outlive a single draw: the addresses
 * of broken pictures, the page drawn last and the arrivals. Drawing therefore has effects of its
 * own, as cardsOf() updates them on its way.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { keyed } from "lit-html/directives/keyed.js";
import { textOf } from "../../../base/text";
import type { MenuCard, MenuCategory } from "../../../services/menu/rules/menu-types";
import { photoCard } from "../../../services/menu/views/photo-card";
import type { PhotoFace } from "../../../services/menu/views/photo-face";
import { createArrivals } from "../../../ui/arrivals";
import { button } from "../../../ui/controls/button";
import { shareOfWidth } from "../../../ui/fit";
import { cardsOn, shownPage } from "../flow/flow";
import { openAdminMode } from "../header/header";
import { loadAgain } from "../menu/view";
import { type EditorMenu, getState, onDraw, redraw } from "../state";
import { cardTools, pageTools } from "../tools";
import { cardFace, categoryFace, sizeOfPage } from "./face";
import { letterWidthOf } from "./letter-width";
import { goToMainMenu, stepBack, tapMenu } from "./tap";
import "./cards.css";

/** The cards of the page on screen, and the ways out of it. */
export function startCards(menu: HTMLElement, footer: HTMLElement): void {
  menu.addEventListener("click", tapMenu);
  menu.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    // Real buttons make a click of their own from Enter and Space, so handling them here too would
    // tap twice.
    if (!(event.target as Element).matches("[role=button]")) return;
    // Space would otherwise scroll the page as well.
    event.preventDefault();
    tapMenu(event);
  });
  // Error events of pictures do not bubble, so the menu hears of them only in the capture phase.
  menu.addEventListener("error", notePicture, true);
  addEventListener("online", () => {
    // With the connection back, pictures that failed get another try at the next draw.
    broken.clear();
    redraw();
  });
  // texts are fitted to the window's width
  addEventListener("resize", redraw);
  onDraw(() => render(contents(), menu));
  onDraw(() => render(mainMenuButton(), footer));
}

/** Addresses of pictures that could not be had for the page on screen: their cards go without. */
const broken = new Set<string | null>();
/**
 * Undefined stands for the main menu and also for nothing drawn yet. The two need no telling
 * apart, as no picture has failed before the first draw.
 */
let drawnPage: string | undefined;
const arrivals = createArrivals(16);

function notePicture({ target }: Event): void {
  // The attribute as written, not the src property, which the browser resolves to a full address:
  // cardsOf() looks up face.imageUrl in this set.
  broken.add((target as HTMLElement).getAttribute("src"));
  redraw();
}

function contents(): TemplateResult {
  const { menu, flow, isAdminMode } = getState();
  const back =
    flow.way.length === 0
      ? nothing
      : html`<button type="button" id="submenuBackBtn" @click=${stepBack}>↩ Back</button>`;
  return html`${menu ? cardsOf(menu) : noMenu()}${back}${isAdminMode ? (pageTools() ?? nothing) : nothing}`;
}

function cardsOf(menu: EditorMenu) {
  const { flow, isAdminMode } = getState();
  const page = shownPage(flow);
  const textSize = sizeOfPage(menu.main, page === undefined ? undefined : menu.pages[page]);
  // Compared before drawnPage is set below. Coming back to a page thus gives its pictures a new
  // chance, while redraws of the same page keep them out.
  if (page !== drawnPage) broken.clear();
  drawnPage = page;
  const shown = { menu, flow, page: page ?? "", textSize, isAdminMode };
  const faceOf = (card: MenuCard | MenuCategory) =>
    page === undefined
      ? categoryFace(menu, card as MenuCategory, textSize)
      : cardFace(shown, card as MenuCard);
  const all = page === undefined ? (menu.main.categories ?? []) : cardsOn(menu, page);
  const cards = all.filter(({ position }) => position);
  // No card has a place here, so all.length is the number of unplaced ones: 3 gives the hint about
  // Auto Layout, 0 the text for an empty page.
  if (cards.length === 0) return emptyPage(page, all.length);
  const font = fontText(textOf(menu.main.viewFontFamily));
  const letterWidth = letterWidthOf(font);
  const isHere = arrivals(redraw);
  // Asked by page and place among the placed cards, such as "tea 0" and "tea 1". Cards that are
  // not here yet are left out of this draw, and arrivals() has been given redraw for later ones.
  const drawn = cards.filter((_, at) => isHere(`${page} ${at}`));
  // a card that comes again on another page is another one: else its picture would be the old one's for a moment
  return keyed(
    page,
    html`<div class="editor-cards" style=${font ? `font-family:${font}` : nothing}>
      ${drawn.map((card) => {
        const face: PhotoFace = { ...faceOf(card), letterWidth };
        if (broken.has(face.imageUrl)) face.imageUrl = "";
        const tools = isAdminMode ? cardTools({ card, page }) : undefined;
        return guard([card, textSize, letterWidth, shareOfWidth(), stateOf(face), tools?.mark], () =>
          photoCard(face, tools?.view()),
        );
      })}
    </div>`,
  );
}

/** All that can change while the card's record stays the same. */
function stateOf({ imageUrl, price, isChosen, isSoldOut, toDo, options, levels }: PhotoFace): string {
  // One text, because guard() compares the entries of its list by identity, and options or levels
  // built anew would count as changed. Of the picture only its presence matters: a failed one is
  // blanked while the card's record stays the same.
  return JSON.stringify([imageUrl !== "", price, isChosen, isSoldOut, toDo, options, levels]);
}

/** Only names of fonts, as the text stands in a style. */
const fontText = (font: string) => (font.length <= 120 ? font.replace(/[^\w\s,"'-]/g, "") : "");

/** Menus from elsewhere can have cards that stand nowhere. */
function emptyPage(page: string | undefined, unplaced: number) {
  // The number of unplaced cards chooses the notice, and admin mode chooses the wording, since the
  // buttons it names can be used only there.
  const { isAdminMode } = getState();
  const isMain = page === undefined;
  if (unplaced > 0) {
    const begin = isAdminMode ? "Tap" : "Open Admin Mode and tap";
    return html`<div class="editor-none">
      <h2>${unplaced} ${isMain ? "category(ies)" : "card(s)"} without a place on the page</h2>
      <p>${begin} "Auto Layout" to give them one.</p>
    </div>`;
  }
  return html`<div class="editor-none">
    <h2>${isMain ? "This view has no categories yet" : "There is nothing on this page yet"}</h2>
    <p>
      ${
        isAdminMode
          ? `Begin with "Add ${isMain ? "Category" : "Card"}" above.`
          : "Open Admin Mode to add cards, or choose another view there."
      }
    </p>
  </div>`;
}

function noMenu() {
  const { viewId, views, viewsFailure, isMenuLate, isAdminMode } = getState();
  // An empty viewId means "no view" only once the list is there. Before that it falls through to
  // the failure notice or the spinner.
  if (viewId === "" && views) {
    return html`<div class="editor-none">
      <h2>(No view) Please add view</h2>
      <p>${isAdminMode ? "Select or create a view from the top view selector first." : "Open Admin Mode to create one."}</p>
      ${isAdminMode ? nothing : button({ label: "Admin Mode", look: "main", large: true, onTap: () => void openAdminMode() })}
    </div>`;
  }
  // Compared with undefined, so a failure with an empty text counts too. Either sign is enough to
  // offer another try in place of an endless spinner.
  if (viewsFailure !== undefined || isMenuLate) {
    return html`<div class="editor-none" role="alert">
      <h2>The menu is not on this device yet</h2>
      <p>It comes as soon as there is a connection.</p>
      ${button({ label: "Try again", sign: "refresh", onTap: loadAgain })}
    </div>`;
  }
  return html`<div class="editor-none" role="status"><span class="ui-spinner"></span><p>Loading the menu…</p></div>`;
}

function mainMenuButton(): TemplateResult {
  // An empty way is the main menu itself, the same condition by which contents() leaves out the
  // Back button.
  const isHere = getState().flow.way.length === 0;
  return html`<button type="button" id="mainMenuBtn" class=${isHere ? "active" : ""} aria-current=${isHere ? "page" : nothing} @click=${goToMainMenu}>
    Main Menu
  </button>`;
}
