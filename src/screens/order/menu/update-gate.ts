import { html, nothing, type TemplateResult } from "lit-html";
import { currentTime } from "../../../base/clock";
import { pause } from "../../../base/pause";
import { readJson, remove, writeJson } from "../../../base/store";
import { asRecord } from "../../../base/text";
import { type BrainEventDetail, brainEvents } from "../../../services/menu/events";
import { isCardView, type Place, placeOf } from "../../../services/menu/place";
import type { QuickRecords } from "../../../services/menu/rules/quick/quick-changes";
import { isSame } from "../../../services/menu/rules/same";
import { readSoldMenu } from "../../../services/menu/sold-menu";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import { letMenuChange } from "../commands";
import { forgetAreas } from "../layout/areas";
import { placementsChanged } from "../layout/placements";
import { forgetCells } from "../layout/standing-cells";
import { getQuickMenu, getShownRecords, isOtherKind, showMenu, takeMenu } from "../quick/menu";
import { cart, getState, onDraw, redraw } from "../state";

/**
 * What moves cards under a finger, or changes what a guest was told, waits until nobody is served: a newer menu and another
 * arrangement. The device has both already. An arrangement also waits while somebody arranges here; a menu that was changed
 * on this screen shows at once.
 */

/** Whoever changes a menu saves many things one after the other. */
const SETTLES_AFTER = 250;

let hasArrangement = false;
let hasMenu = false;
/** Since the menu was taken. */
let isOwnChange = false;
let settling: ReturnType<typeof setTimeout> | undefined;

const hereNow = () => placeOf({ viewId: getState().viewId });

export function startUpdateGate(): void {
  if (!takeHeldMenu()) takeMenu();
  placementsChanged.listen(offerArrangement);
  brainEvents.listen(takeNews);
  // also when payment has ended, or somebody has opened a new order
  cart.changed.listen(() => (hasArrangement || hasMenu) && letGuestThrough());
  letMenuChange.fill(letGuestThrough);
  let wasArranging = false;
  onDraw(() => {
    const { isAdminMode } = getState();
    if (wasArranging && !isAdminMode) letGuestThrough();
    wasArranging = isAdminMode;
  });
}

function takeNews(news: BrainEventDetail): void {
  const { viewId } = getState();
  const isHere = "viewId" in news && (news.viewId === viewId || news.viewId === "legacy");
  if (!isHere) return;
  const { event, via } = news;
  if (event === "layout_updated" && via !== "edit") offerArrangement();
  if (event === "view_config_updated") {
    // only now it may be known which kind of view it is, or on which levels something has to be chosen
    if (isOtherKind()) takeMenu();
    else redraw();
  }
  if (event !== (isCardView(viewId) ? "menu_updated" : "m2_quick_updated")) return;
  const isOwn = via === "edit" || via === "saveMenuState";
  isOwnChange ||= isOwn;
  clearTimeout(settling);
  // whoever has just made a category goes on with its first dish, which belongs to what is open by then
  if (isOwn) settling = setTimeout(offerMenu);
  // on a device without a menu somebody waits for the first one
  else settling = setTimeout(() => pause().then(offerMenu), getQuickMenu() ? SETTLES_AFTER : 0);
}

function offerMenu(): void {
  const isFirst = !getQuickMenu()?.categories.length;
  if (isFirst || isOwnChange || cart.lines.length === 0) {
    applyMenu();
    return;
  }
  if (hasMenu || isOnScreen(readSoldMenu(getState().viewId))) return;
  hasMenu = true;
  redraw();
  keepForReload().then(() => {
    if (!hasMenu) return;
    showToast("Menu update detected (will apply after the order)", "info", { ttlMs: 3_500 });
  });
}

/** The cloud answers a change that was made here by a copy that says the same. */
function isOnScreen(menu: QuickRecords | undefined): boolean {
  const shown = getShownRecords();
  return isSame(shown?.items, menu?.items) && isSame(shown?.customizations, menu?.customizations);
}

/** Cells and areas come one after the other, and are meant together. */
function offerArrangement(): void {
  if (!hasArrangement) setTimeout(letThrough, SETTLES_AFTER);
  hasArrangement = true;
}

/** The moment between two guests. */
function letGuestThrough(): void {
  if (cart.lines.length > 0) return;
  if (hasMenu) applyMenu();
  letThrough();
}

function letThrough(): void {
  if (!hasArrangement || cart.lines.length > 0 || getState().isAdminMode) return;
  hasArrangement = false;
  forgetAreas();
  forgetCells();
  redraw();
}

function applyMenu(): void {
  const hasWaited = hasMenu;
  hasMenu = false;
  isOwnChange = false;
  // where somebody arranges, each card stays where it stands; then it stands as on the other tills
  if (getState().isAdminMode) hasArrangement = true;
  else forgetCells();
  takeMenu();
  if (!hasWaited) return;
  showToast("✅ Menu update applied", "success", { ttlMs: 2_500 });
  forgetWaiting(hereNow());
}

/** Notes that a newer menu waits. */
const waitingKey = ({ branch, viewId }: Place) => `zel:m2:menuUpdate:v1:${branch}:${viewId}`;

function forgetWaiting(place: Place): void {
  remove(waitingKey(place));
  import("./held-menu").then(({ dropHeldMenu }) => dropHeldMenu()).catch(console.warn);
}

async function keepForReload(): Promise<void> {
  const [place, menu] = [hereNow(), getShownRecords()];
  if (!menu) return;
  try {
    const { holdMenu } = await import("./held-menu");
    await holdMenu(place, menu);
    if (hasMenu) writeJson(waitingKey(place), { updateAvailable: true, pendingAt: currentTime() });
  } catch (error) {
    console.warn("[M2] After a reload the newer menu holds:", error);
  }
}

/** An order that was half made before a reload goes on with its menu. Answers whether there is one. */
function takeHeldMenu(): boolean {
  const place = hereNow();
  const isWaiting = readJson(waitingKey(place), asRecord)?.updateAvailable === true;
  if (!isWaiting) return false;
  if (cart.lines.length === 0) {
    forgetWaiting(place);
    return false;
  }
  import("./held-menu")
    .then(({ readHeldMenu }) => readHeldMenu(place))
    .catch(console.warn)
    .then((menu) => {
      hasMenu = menu !== undefined;
      if (menu) showMenu(menu);
      else takeMenu();
    });
  return true;
}

async function applyNow(): Promise<void> {
  const isMeant =
    cart.lines.length === 0 ||
    (await askConfirm({
      title: "Apply Menu Update Now",
      message: "An order is in progress. Applying the menu update now may change items/prices. Continue?",
      confirmLabel: "Continue",
    }));
  if (isMeant && hasMenu) applyMenu();
}

/** For who cannot wait for the end of the order. */
export function menuUpdateButton(): TemplateResult | typeof nothing {
  if (!hasMenu) return nothing;
  return html`<button type="button" id="menuUpdateNowBtn" class="bar-button set" title="Apply menu update" @click=${applyNow}>
    ${sign("refresh")}<span><b>Apply Menu Update Now</b></span>
  </button>`;
}
