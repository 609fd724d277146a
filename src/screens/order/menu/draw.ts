/*
 * Draws the order screen's menu into one element, from the quick menu, the picks and the state.
 * drawMenu first settles whether there is anything to show and otherwise writes a message. Then it
 * turns the items and options of each level into faces, and areaView asks placeCards for their
 * cells. cardView builds a card from face and cell, but only when one of the values it compares
 * has changed. Taps and timers lead back here through redraw, so nothing is drawn in parts.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import { moneyText, toCents } from "../../../base/money";
import { SECOND } from "../../../base/time";
import { findRestaurantContext } from "../../../services/identity/context";
import { getCachedViewConfig, isCardView, type Place } from "../../../services/menu/place";
import type { QuickItem, QuickLevel } from "../../../services/menu/rules/menu-types";
import {
  choicesOf,
  isOptionOut,
  type QuickMenu,
  type QuickPicks,
  stockOf,
} from "../../../services/menu/rules/quick/quick-choices";
import { priceOf } from "../../../services/menu/rules/quick/quick-entries";
import { rankOf } from "../../../services/menu/rules/quick/quick-levels";
import { levelsOf, type QuickGroup, titleOf } from "../../../services/menu/rules/quick/quick-tree";
import { type CardFace, menuCard } from "../../../services/menu/views/card";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { createArrivals } from "../../../ui/arrivals";
import { button } from "../../../ui/controls/button";
import { sign } from "../../../ui/signs";
import { presetOf } from "../cart/add";
import { areasOf } from "../layout/areas";
import { cardKey, type PlacedCard } from "../layout/cells";
import type { Area } from "../layout/geometry";
import { placesOf } from "../layout/option-places";
import { placeCards } from "../layout/standing-cells";
import { switchAdminMode } from "../open-late";
import { tapQuickCard } from "../quick/levels";
import { getQuickMenu } from "../quick/menu";
import { missingIn } from "../quick/required";
import { getState, isInRegister, redraw } from "../state";
import { hasMenusToChoose, isFirstLook, isViewMissing } from "./counter-menu";
import { areaTools, cardTools } from "./tools";
import "./menu.css";

const NO_COPY = `No local menu cache found for this branch/view.

This M2 is configured as LOCAL-ONLY and will not read from Firestore.

Fix: open Admin Panel online to sync/cache the menu on this device, then reload M2.`;

const LOADING = "The menu is being loaded";

/** With a connection a menu is there by then. */
const PATIENCE = 8 * SECOND;
/**
 * Neither flag is ever set back: the timer starts once, and the late message stays the one shown
 * for as long as the menu is missing.
 */
let isExpected = false;
let isLate = false;

/**
 * The first call starts the timer and still returns the loading text, even offline: a delay of 0
 * runs after the current drawing has ended, so redraw isn't called in the midst of one.
 */
function waitingText(): string {
  const giveUp = () => {
    isLate = true;
    redraw();
  };
  if (!isExpected) setTimeout(giveUp, navigator.onLine ? PATIENCE : 0);
  isExpected = true;
  return isLate ? "The menu is not on this device yet. It comes as soon as there is a connection." : LOADING;
}

const arrivals = createArrivals(4, 16);

/** What the areas usually leave free at the right, for the names and stars of the levels. */
const MARKS = 0.04;

/**
 * Draws the areas with their cards. Drawing changes nothing: it can come at any moment, also while a finger is on a
 * card, so each card keeps its element and its cell for as long as its category is open.
 */
export function drawMenu(place: HTMLElement): void {
  const menu = getQuickMenu();
  const { picks, viewId, isAdminMode } = getState();
  const context = findRestaurantContext();
  const say = (text: string) => render(html`<p class="menu-state" role="status">${text}</p>`, place);
  if (!menu || !picks || !context) {
    // A local-only screen gets its message at once, without the timer.
    say(isLocalOnly() ? NO_COPY : waitingText());
    return;
  }
  // whoever sets up a menu begins with its empty areas
  if (menu.categories.length === 0 && !isAdminMode) {
    // whoever took it for missing would begin a second one
    if (isFirstLook()) {
      say(LOADING);
      return;
    }
    // Both are needed: several menus alone are no reason to ask when the view of this screen
    // exists.
    const hasToChoose = isViewMissing() && hasMenusToChoose();
    const text = hasToChoose
      ? `Choose this counter's menu in Settings, Device.${isInRegister ? " Settings are on this computer's board." : ""}`
      : isInRegister
        ? `This menu has no dishes yet. They are added in "New Order" on the main counter.`
        : isViewMissing()
          ? html`<span><b>(No view) Please add view</b><br />Tap "Admin Mode" to begin.</span>`
          : `This menu has no dishes yet. Tap "Admin Mode" to add the first, or to choose another menu.`;
    // Left out below in the register, and where a menu has to be chosen first.
    const begin = button({ label: "Admin Mode", look: "main", large: true, onTap: switchAdminMode });
    render(
      html`<div class="menu-state"><p>${text}</p>${isInRegister || hasToChoose ? nothing : begin}</div>`,
      place,
    );
    return;
  }
  const category = picks.path[0] ?? "";
  // The first entry is the category itself, the last the open page. Tabs and the chosen category
  // go by the first, so both stay while a page behind it is open.
  const way = pagesTo(menu, category);
  const tabs = menu.categories.filter(({ ofCards }) => ofCards?.isTab && ofCards.under === way[0]);
  const at: Place = { branch: context.branch, viewId };
  const areas = areasOf(menu, viewId, category);
  const required = getCachedViewConfig(at)?.m2RequiredLevels ?? [];
  // Only an open edit is checked; without one no level is marked as missing something.
  const missing = picks.edit ? missingIn(menu, picks) : [];
  // A level without content has no entry here, so its area is drawn with no faces.
  const levels = new Map(levelsOf(menu, picks.path).map((content) => [content.level, content]));
  const isHere = arrivals(redraw);
  // The limit is a right edge of 0.98. An area from 0.12 with a width of 0.84 ends at 0.96 and
  // needs nothing; one that ends at 0.99 does.
  const needsRoom = areas.some(({ rect }) => rect.left + rect.width > 1 - MARKS / 2);
  const look = ["m2p-blue-box", tabs.length > 0 && "below-tabs", needsRoom && "beside-marks"];
  render(
    html`${tabs.length > 0 ? tabBar(menu, tabs, way) : nothing}
    <div id="m2LayoutBox" class=${look.filter(Boolean).join(" ")}>
      ${repeat(
        areas,
        ({ id }) => id,
        (area) => {
          const { level } = area;
          const faces =
            level === "category"
              ? menu.categories
                  .filter(({ ofCards }) => !ofCards)
                  .map((item) => categoryFace(menu, item, way[0]!))
              : levelFaces(menu, picks, levels.get(level));
          const text = missing.find((choice) => choice.levels.includes(level))?.text;
          const above = picks.path.filter((id) => rankOf(menu.items.get(id)?.level) < rankOf(level));
          return areaView(area, faces, at, above, {
            isRequired: required.includes(level),
            missing: text,
            isHere: (face) => isHere(`${level} ${cardKey(face)}`),
          });
        },
      )}
    </div>`,
    place,
  );
}

/** The category, and the pages behind it that lead to the open one. */
function pagesTo(menu: QuickMenu, page: string): string[] {
  // Climbs from page to page: for C under B under A it gives A, B, C. It ends at a page that is
  // under nothing, so the pages must not form a circle.
  const under = menu.items.get(page)?.ofCards?.under;
  return under === undefined ? [page] : [...pagesTo(menu, under), page];
}

/** While the menu is arranged all of it can be opened. */
function isSoldOutHere(menu: QuickMenu, thing: QuickItem): boolean {
  return !getState().isAdminMode && menu.isSoldOut(stockOf(thing));
}

/**
 * Each tab on the way to the open page is shown as pressed. A tab that is sold out is marked as
 * disabled for screen readers only: its tap still reaches tapQuickCard, which has to deal with it.
 */
function tabBar(menu: QuickMenu, tabs: readonly QuickItem[], way: readonly string[]) {
  return html`<div id="submenu1Bar" class="submenu1-bar" role="group" aria-label="Parts of the category">
    ${tabs.map((tab) => {
      const isSoldOut = isSoldOutHere(menu, tab);
      return html`<button
        type="button"
        class=${isSoldOut ? "submenu1-tab card-out-of-stock" : "submenu1-tab"}
        title=${isSoldOut ? "Out of stock" : nothing}
        aria-disabled=${isSoldOut ? "true" : nothing}
        aria-pressed=${way.includes(tab.id) ? "true" : "false"}
        @click=${() => tapQuickCard({ id: tab.id })}
      >${titleOf(tab)}</button>`;
    })}
  </div>`;
}

interface Face extends CardFace {
  /** By which its cell is stored. */
  cellId: string;
  /**
   * Set for categories and items, not for options, whose cells go by cellId alone.
   */
  cellNumber?: number | undefined;
  /** Of a deleted option: its cell stays empty. */
  isGone?: boolean;
}

/**
 * `open` is the category at the start of the way, not the page that is open, so its card stays
 * chosen on the pages behind it.
 */
function categoryFace(menu: QuickMenu, item: QuickItem, open: string): Face {
  const { id, cellNumber, imageUrl, fontSize, fontWeight } = item;
  const isSoldOut = isSoldOutHere(menu, item);
  const face = { id, cellId: id, title: titleOf(item), imageUrl, isChosen: id === open, isSoldOut };
  return { ...face, cellNumber, fontSize, fontWeight };
}

/**
 * Makes the faces of one level: its items, then the options of its groups. Their order matters, as
 * areaView matches cells to faces by index.
 */
function levelFaces(
  menu: QuickMenu,
  picks: QuickPicks,
  content: { items: QuickItem[]; groups: QuickGroup[] } | undefined,
): Face[] {
  // Only a card view shows a description and what was preset for the dish; in other views the face
  // goes without both.
  const isOfCards = isCardView(getState().viewId);
  const items = (content?.items ?? []).map((item): Face => {
    const { id, imageUrl, cellNumber, fontSize, fontWeight } = item;
    const isSoldOut = isSoldOutHere(menu, item);
    const isStep = item.ofCards?.needs !== undefined;
    const isChosen = picks.path.includes(id);
    // A card that finishes a dish carries its own label, which wins over the title of the item.
    const title = item.ofCards?.finishes?.label ?? titleOf(item);
    const look = { imageUrl, isChosen, isSoldOut, isStep, fontSize, fontWeight };
    const face = { id, cellId: id, title, cellNumber, ...look };
    return isOfCards ? { ...face, detail: item.description, set: presetText(id) } : face;
  });
  const options = (content?.groups ?? []).flatMap((group) => {
    const choices = choicesOf(picks, group.id);
    // An add-on with one option alone shows no price as detail, unless its group is a choice.
    const isMeasured = group.addOn !== undefined && group.options.length > 1;
    // Goes through the places rather than the options, so a deleted option still yields a face.
    // That face takes part in the placing and is left out only when cards are drawn.
    return placesOf(group).map(({ cellId, option }): Face => {
      if (!option) return { id: cellId, cellId, group: group.id, title: "", isGone: true };
      const count = choices.find(({ id }) => id === option.id)?.count ?? 0;
      const price = priceOf(option);
      return {
        id: option.id,
        cellId,
        group: group.id,
        title: option.label,
        isChosen: count > 0,
        detail: (group.isChoice || isMeasured) && price !== 0 ? surchargeText(price) : undefined,
        isSoldOut: !getState().isAdminMode && isOptionOut(menu, group, option),
        count: group.rules.allowMultiple ? count : undefined,
      };
    });
  });
  // what finishes a dish comes after all that is chosen for it
  return [...items.filter(({ isStep }) => !isStep), ...options, ...items.filter(({ isStep }) => isStep)];
}

/** What was said of a dish that is not in the cart yet. */
function presetText(dish: string): string {
  // A quantity of 2 with the note "no ice" gives "× 2 · no ice". A single one without a note gives
  // an empty text.
  const { quantity, note } = presetOf(dish);
  return [quantity > 1 && `× ${quantity}`, note].filter(Boolean).join(" · ");
}

function surchargeText(price: number): string {
  const text = moneyText(toCents(price));
  // The plus is added by hand for a surcharge; an amount below zero is shown as moneyText writes
  // it.
  return price > 0 ? `+${text}` : text;
}

/**
 * What drawMenu works out for a level beyond its faces.
 */
interface LevelState {
  isRequired: boolean;
  /** What is still to be chosen here. */
  missing: string | undefined;
  /**
   * Whether the card may be drawn yet. Its cell is settled either way, so cards that come later
   * push none aside.
   */
  isHere: (face: Face) => boolean;
}

/**
 * Places all faces of an area first, gone and late ones too, and draws only those that are there.
 * Filtering before the placing would let other cards take the cells that are being kept.
 */
function areaView(
  area: Area,
  faces: readonly Face[],
  at: Place,
  above: readonly string[],
  { isRequired, missing, isHere }: LevelState,
): TemplateResult {
  const { id, gridId, level, rect } = area;
  const cards = faces.map((face): PlacedCard => {
    // The cell is looked up by cellId, while the key comes from the face. The two names differ for
    // an option, whose id is not what its cell is stored by.
    const { cellId: id, cellNumber, isGone = false } = face;
    return { key: cardKey(face), id, cellNumber, isGone };
  });
  // `cells` runs parallel to `faces`. `rows` is the count to draw with, which need not be the
  // area's own.
  const { cells, rows } = placeCards(at, area, above, cards);
  // options of one group that stand side by side are one strip
  const groups = new Map(faces.flatMap((face, at) => (face.isGone ? [] : [[cells[at]!, face.group]])));
  // Neighbours by number can lie in different rows: with 4 columns, cells 3 and 4 don't touch. An
  // empty cell has no group, so it ends a strip.
  const touches = (cell: number, other: number) =>
    Math.floor(cell / area.cols) === Math.floor(other / area.cols) && groups.get(cell) === groups.get(other);
  const placed = faces.map((face, index) => {
    const cell = cells[index]!;
    // An option with its own group on the right but not on the left is a start and no end. One
    // that stands alone is both.
    const run = { isStart: !touches(cell, cell - 1), isEnd: !touches(cell, cell + 1) };
    return { face: face.group === undefined ? face : { ...face, run }, cell };
  });
  // Keeps two decimals: 0.33333 becomes 33.33%.
  const percent = (part: number) => `${Math.round(part * 1e4) / 100}%`;
  // A function, so that the hint and the mark are built only outside Admin Mode, where the area's
  // tools take their place.
  const levelState = () => [
    // below the category nothing is open yet
    faces.length === 0 && level === "level2" && above.length < 2 ? hint() : nothing,
    level === "category" ? nothing : levelMark(level, faces.length > 0, isRequired, missing),
  ];
  const place = `left:${percent(rect.left)};top:${percent(rect.top)};width:${percent(rect.width)};height:${percent(rect.height)}`;
  return html`<section id=${id} class=${faces.length > 0 ? "m2p-rect has-cards" : "m2p-rect"} data-level=${level} style=${place}>
    <div id=${gridId} class="m2p-cell-grid" style="--m2-cols:${area.cols};--m2-rows:${rows}">
      ${repeat(
        placed.filter(({ face }) => !face.isGone && isHere(face)),
        ({ face }) => cardKey(face),
        ({ face, cell }) => cardView(face, cell, area, rows),
      )}
    </div>
    ${getState().isAdminMode ? areaTools(area, isRequired) : levelState()}
  </section>`;
}

/** A face is made anew at each drawing; its card only when something on it has changed. */
function cardView(face: Face, cell: number, { level, cols, rect }: Area, rows: number) {
  const { title, detail, set, imageUrl, isChosen, isSoldOut, count, run } = face;
  // Cells count from 0, grid lines from 1: cell 6 in 4 columns is row 2, column 3.
  const place = `${Math.floor(cell / cols) + 1} / ${(cell % cols) + 1}`;
  // The height is one row's share of the area's height. The corner is the very last cell, number
  // 11 in 4 columns and 3 rows.
  const room = { height: rect.height / rows, isInCorner: cell === cols * rows - 1 };
  const tools = getState().isAdminMode ? cardTools({ ...face, level, place, ...room }) : undefined;
  // guard compares these values with those of the last drawing. A change in anything outside the
  // list leaves the card as it is, so whatever a card newly shows has to be added.
  const says = [title, detail, set, imageUrl, isChosen, isSoldOut, count, face.fontSize, face.fontWeight];
  // The mark of the tools is compared too, and it is undefined outside Admin Mode, where there are
  // none.
  return guard([cell, cols, run?.isStart, run?.isEnd, tools?.mark, ...says], () => {
    const card = menuCard(face, place);
    return tools ? html`${tools.view()}${card}` : card;
  });
}

function hint() {
  return html`<p class="level-empty">Sizes and options show here once a dish is chosen.</p>`;
}

function levelMark(level: QuickLevel, isOpen: boolean, isRequired: boolean, missing: string | undefined) {
  // An area without cards shows neither its name nor a star, even if the level is required.
  if (!isOpen) return nothing;
  // The number is the last character of the level's name, so "level2" gives 2. The category never
  // comes here, as areaView leaves it out.
  const title = `Required: must choose an item from Level ${level.slice(-1)} before Add to Cart`;
  return html`<span class=${missing ? "level-mark missing" : "level-mark"} title=${missing ?? nothing}>
    Level <b>${level.slice(-1)}</b>${isRequired ? html`<span class="star" title=${title}>${starSign()}</span>` : nothing}
    ${missing ? html`<span class="level-missing" role="status">${sign("alert")}${missing}</span>` : nothing}
  </span>`;
}

const starSign = () => sign("star");
