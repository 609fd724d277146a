import { type BrainEventDetail, brainEvents } from "../../../services/menu/events";
import { getMenuState, hasNoMenu } from "../../../services/menu/menus";
import { followStock, isOutOfStock, stockChanged } from "../../../services/menu/out-of-stock";
import { placeOf } from "../../../services/menu/place";
import type { MenuState } from "../../../services/menu/rules/menu-types";
import { normalizeKioskMenuData, normalizeSubmenuMap } from "../../../services/menu/rules/places/placement";
import { showMessage } from "../../../ui/overlays/dialog";
import { keepFlow, withDefaults } from "../flow/steps";
import { change, type EditorMenu, getState, redraw } from "../state";
import { withOwnChanges } from "../tools";

/** The menu on screen: what the device has of it, at once, and every change that comes. */

export function startMenu(branch: string): void {
  followStock(branch);
  stockChanged.listen(redraw);
  brainEvents.listen(takeNews);
  takeMenu();
}

/** Who arranges a menu elsewhere changes one card after the other. Here they show together: cards are not to keep moving. */
const BETWEEN_NEWS = 900;

let hasNews = false;
let newsShownAt = -BETWEEN_NEWS;
let nextNews: ReturnType<typeof setTimeout> | undefined;

function takeNews(news: BrainEventDetail): void {
  const { viewId, menu } = getState();
  if (!("viewId" in news) || (news.viewId !== viewId && news.viewId !== "legacy")) return;
  if (news.event !== "menu_updated" && news.event !== "view_config_updated") return;
  // what was changed here shows at once
  const isOwn = "via" in news && news.via === "saveMenuState";
  if (!menu || isOwn) {
    takeMenu();
    return;
  }
  hasNews = true;
  clearTimeout(nextNews);
  if (performance.now() - newsShownAt < BETWEEN_NEWS) nextNews = setTimeout(showNews, BETWEEN_NEWS);
  else showNews();
}

function showNews(): void {
  // under a finger that moves a card, no other may move
  if (getState().isAdminMode) return;
  newsShownAt = performance.now();
  takeWaitingNews();
}

/** The newest one that the device has. What was chosen stays chosen, at the price that it had. */
export function takeMenu(): void {
  hasNews = false;
  const { viewId, flow: before } = getState();
  const stored = viewId === "" ? undefined : storedMenu(viewId);
  const menu = stored && menuOf(stored);
  if (!menu) {
    change({ menu });
    return;
  }
  const { flow, says } = keepFlow(menu, before);
  change({ menu, flow });
  if (says) void showMessage(says);
}

/** A view can be there without a menu: it begins with an empty one. */
function storedMenu(viewId: string): MenuState | undefined {
  return getMenuState({ viewId })?.raw ?? (hasNoMenu(placeOf({ viewId })) ? {} : undefined);
}

/** Its type is not always known, so the cards are read as those of a card view. Unchanged ones stay the same records. */
function menuOf(stored: MenuState): EditorMenu {
  const menu = {
    ...stored,
    kioskMenuData: stored.kioskMenuData ?? stored.menuData ?? {},
    kioskSubmenus: stored.kioskSubmenus ?? stored.submenus ?? {},
  };
  const { kioskMenuData, kioskSubmenus } = withOwnChanges(menu) ?? menu;
  return {
    main: normalizeKioskMenuData(kioskMenuData, "position"),
    pages: normalizeSubmenuMap(kioskSubmenus, "position"),
    isSoldOut: isOutOfStock,
  };
}

/** What waits for who arranges cards: with the next page nothing lies under a finger. */
export function takeWaitingNews(): void {
  if (hasNews) takeMenu();
}

export function setAdminMode(isAdminMode: boolean): void {
  const { menu, flow } = getState();
  change({ isAdminMode, ...(menu && !isAdminMode && { flow: withDefaults(menu, flow) }) });
  if (!isAdminMode) takeWaitingNews();
}
