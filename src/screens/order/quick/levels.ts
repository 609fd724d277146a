import { readJson, writeJson } from "../../../base/store";
import { storeSoon } from "../../../base/store-soon";
import { isRecord } from "../../../base/text";
import { type CartLine, categoryOf, replaceLine } from "../../../services/cart/rules/lines";
import { placeOf } from "../../../services/menu/place";
import {
  dropSoldOut,
  endEdit,
  firstPicks,
  keepPicks,
  notSoldText,
  openDishOf,
  type QuickCard,
  type QuickMenu,
  type QuickPicks,
  soldOutOf,
  tapCard,
} from "../../../services/menu/rules/quick/quick-choices";
import {
  changeLine,
  keepOpen,
  newLine,
  openLine,
  takeOff,
} from "../../../services/menu/rules/quick/quick-line";
import { leastText } from "../../../services/menu/rules/quick/quick-missing";
import { keepWay, walkTo } from "../../../services/menu/rules/quick/quick-walk";
import { type PathEntry, withPath } from "../../../services/orders/rules/items/line";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showToast } from "../../../ui/overlays/toast";
import { applyToCart } from "../cart/add";
import { categoriesInPlace } from "../layout/standing-cells";
import { beforeDraw, cart, change, getState, place } from "../state";
import { getQuickMenu, menuChanged } from "./menu";

/**
 * What is open and chosen in a quick menu. It lives in the screen's state, and on the device for a reload only, by window: else
 * what was chosen in one would be sold in another.
 */

/** Before the menu is drawn for the first time. */
export function startQuickLevels(): void {
  takeNews();
  menuChanged.listen(takeNews);
  keepUp();
  beforeDraw(keepUp);
}

/** The view that the picks are of. */
let view = "";

/** Another menu is on screen, or something has sold out. */
function takeNews(): void {
  const menu = getQuickMenu();
  const { viewId, picks, editedLine } = getState();
  if (!menu || viewId === view) {
    if (menu) keep(menu, picks, editedLine);
    return;
  }
  const isStart = view === "";
  view = viewId;
  const stored = readPicks();
  // after a reload the line that was being edited still is
  if (!isStart && editedLine !== undefined) applyToCart({ endEdit: true });
  const line = isStart ? stored?.line : undefined;
  // on screen it stays where it is, but nobody begins with dishes that cannot be had
  const category = !line && stored && { path: stored.path.slice(0, 1), chosen: {} };
  const isSoldOut = category && soldOutOf(menu, category).length > 0;
  keep(menu, isSoldOut ? undefined : stored, line);
}

/** Where a category has to open by itself, it is the first one on screen. */
const inPlace = (menu: QuickMenu): QuickMenu => ({
  ...menu,
  categories: categoriesInPlace(menu, getState().viewId),
});

/** What was open and chosen goes on, as far as the menu still has it. */
function keep(shown: QuickMenu, picks: QuickPicks | undefined, lineId: string | undefined): void {
  const menu = inPlace(shown);
  if (getState().isAdminMode && picks) {
    change({ picks: keepWay(menu, picks) });
    return;
  }
  const line = cart.lines.find((other) => other.lineId === lineId);
  const kept = picks ? keepOpen(menu, picks, line) : firstPicks(menu);
  change({ picks: kept, ...(kept.edit && { editedLine: lineId }) });
  if (picks?.edit && !kept.edit) applyToCart({ endEdit: true });
  takeOffSoldOut(menu, line);
  tellOfCart(menu);
}

let told: readonly string[] = [];

/** What has run out since it came into the cart stays there: the guest may want something else, or have the last one. */
function tellOfCart(menu: QuickMenu): void {
  const open = cart.lines.filter((line) => !line.stored && !line.voided && !line.isNote);
  const soldOut = [...new Set(open.flatMap((line) => soldOutOf(menu, picksOf(menu, line))))];
  const news = soldOut.filter((name) => !told.includes(name));
  told = soldOut;
  if (news.length > 0) {
    showToast(`Out of stock: ${news.join(", ")}`, "warning", { ttlMs: 6500, place: "left" });
  }
}

/** What the kitchen has been told of stays on its line. */
function takeOffSoldOut(menu: QuickMenu, line: CartLine | undefined): void {
  const before = getState().picks;
  if (!before || (before.edit && line?.stored)) return;
  const { picks, soldOut } = dropSoldOut(menu, before);
  if (soldOut.length === 0) return;
  change({ picks });
  if (picks.edit) applyToCart({ change: (edited) => changeLine(menu, edited, before, picks) });
  for (const name of soldOut) sayOutOfStock(name);
}

/** The category stays open, with its dishes. Nothing that was chosen waits for the next guest. */
export function closeDish(): void {
  const menu = getQuickMenu();
  const { picks } = getState();
  if (menu && picks) change({ picks: endEdit(menu, picks) });
}

let wasAdminMode = false;

/** Makes the picks fit what other parts of the screen have changed, before these draw. */
function keepUp(): void {
  const menu = getQuickMenu();
  const { picks, editedLine, isAdminMode } = getState();
  if (!menu) return;
  const isOtherMode = isAdminMode !== wasAdminMode;
  wasAdminMode = isAdminMode;
  // a dish that was only looked at is not sold, and one that was being sold is not what is looked at
  if (isOtherMode && picks) {
    change({ picks: isAdminMode ? keepWay(menu, picks) : keepPicks(menu, picks), editedLine: undefined });
  } else if (!picks) change({ picks: firstPicks(inPlace(menu)) });
  else if (picks.edit && editedLine === undefined) change({ picks: endEdit(menu, picks) });
  if (getState().picks !== stored) storeSoon(storePicks);
}

/** A tap on a card of the menu: what is open and chosen changes, and the cart hears what it means. */
export function tapQuickCard(card: QuickCard): void {
  const menu = getQuickMenu();
  const { picks: before, isAdminMode } = getState();
  if (!menu || !before) return;
  if (isAdminMode) {
    change({ picks: walkTo(menu, before, card) });
    return;
  }
  const { opens, needs: isStep } = menu.items.get(card.id)?.ofCards ?? {};
  const { picks, does, soldOut, needs, says } = tapCard(menu, before, card);
  if (soldOut !== undefined) sayOutOfStock(soldOut);
  if (needs) showToast(leastText(1, needs.title), "warning", { ttlMs: 2400, place: "left" });
  if (says) sayOfDish(says, openDishOf(menu, before)?.id);
  if (picks !== before) change({ picks });
  // the dishes of its page stand in its place now
  if (opens) ignoreSecondTap();
  if (does === "add") {
    // nobody reads any longer that it is not in the cart
    if (said?.dish === picks.path[1]) said?.end();
    applyToCart({ add: { ...newLine(menu, picks)!, picks: { category: picks.path[0] } } });
    // a dish is meant twice when it is tapped twice, the step that finishes it is not
    if (isStep) ignoreSecondTap();
  }
  if (does === "change") applyToCart({ change: (line) => changeLine(menu, line, before, picks) });
  if (does === "end") applyToCart({ endEdit: true });
}

/** What was said last while a dish was open that is not in the cart. */
let said: { dish: string | undefined; end: () => void } | undefined;

/** Stands until that dish is sold, or for so long. */
export function sayOfDish(text: string, dish: string | undefined, ttlMs = 4500): void {
  said = { dish, end: showToast(text, "warning", { ttlMs, place: "left" }) };
}

/** Whether another one of this line can be sold, as its card would answer. */
export function canHaveMore(line: CartLine): boolean {
  const menu = getQuickMenu();
  const soldOut = menu ? soldOutOf(menu, picksOf(menu, line)) : [];
  for (const name of soldOut) sayOutOfStock(name);
  return soldOut.length === 0;
}

function sayOutOfStock(name: string): void {
  showToast(`Out of stock: ${name}`, "warning", { ttlMs: 2400, place: "left" });
}

/**
 * Opens the menu where this line was made, with all that was chosen: the next taps change it. A line whose dish has left
 * the menu leaves the menu as it is.
 */
export function openLineInMenu(line: CartLine): void {
  const menu = getQuickMenu();
  const { picks } = getState();
  if (!menu || !picks) return;
  const opened = picksOf(menu, line) ?? endEdit(menu, picks);
  const left = notSoldText(menu, picks, opened);
  if (left) sayOfDish(left, openDishOf(menu, picks)?.id);
  change({ picks: opened });
  takeOffSoldOut(menu, line);
}

/** What stands on the line, as the menu shows it once the line is open. */
export function picksOf(menu: QuickMenu, line: CartLine): QuickPicks | undefined {
  return openLine(menu, line, categoryFor(line));
}

/** Where it was sold, else what is open. */
const categoryFor = (line: CartLine) => categoryOf(line) || (getState().picks?.path[0] ?? "");

/** The × beside something that was chosen. It does what a tap on its card does: the kitchen has to hear of it. */
export function takeOffOption(lineId: string, entry: PathEntry): void {
  const menu = getQuickMenu();
  const line = cart.lines.find((other) => other.lineId === lineId);
  if (!line) return;
  const changed = menu
    ? takeOff(menu, line, entry, categoryFor(line))
    : withPath(line, { path: line.path.filter((other) => other !== entry) });
  cart.set(replaceLine(cart.lines, changed));
  const { picks, editedLine } = getState();
  if (menu && picks && lineId === editedLine) change({ picks: keepOpen(menu, picks, changed) });
}

interface StoredPicks extends QuickPicks {
  /** The line being edited. */
  line?: string | undefined;
}

let stored: QuickPicks | undefined;

const storageKey = () => {
  const { branch, viewId } = placeOf({ viewId: view });
  return `m2QuickNavState:${branch}:${viewId}:${place}`;
};

function storePicks(): void {
  const { picks, editedLine } = getState();
  if (!picks) return;
  stored = picks;
  writeJson(storageKey(), { ...picks, line: editedLine } satisfies StoredPicks);
}

function readPicks(): StoredPicks | undefined {
  return readJson(storageKey(), (value) =>
    isRecord(value) && Array.isArray(value.path) && isRecord(value.chosen)
      ? (value as unknown as StoredPicks)
      : undefined,
  );
}
