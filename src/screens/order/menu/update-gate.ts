import { html, nothing, type TemplateResult } from "lit-html";
import { brainEvents } from "../../../services/menu/events";
import { isCardView } from "../../../services/menu/place";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import { letMenuChange } from "../commands";
import { placementsChanged } from "../layout/placements";
import { getQuickMenu, takeMenu } from "../quick/menu";
import { cart, getState, redraw } from "../state";
import { forgetCells } from "./draw";

/**
 * What moves cards under a finger waits until nobody is choosing from the menu: another arrangement, and a newer menu of
 * cards. The device has both already.
 */

let hasArrangement = false;
let hasMenu = false;

export function startUpdateGate(): void {
  const arrange = () => {
    hasArrangement = true;
    letThrough();
  };
  placementsChanged.listen(arrange);
  brainEvents.listen((news) => {
    if (news.event === "layout_updated") arrange();
    if (news.event === "menu_updated" && isCardView(getState().viewId)) offerMenu();
  });
  // also when payment has ended, or somebody has opened a new order
  cart.changed.listen(() => (hasArrangement || hasMenu) && letGuestThrough());
  letMenuChange.fill(letGuestThrough);
}

function offerMenu(): void {
  // whoever has no menu yet waits for it
  if (!getQuickMenu()?.categories.length) {
    takeMenu();
    return;
  }
  if (!hasMenu) showToast("Menu update detected (will apply after the order)", "info", { ttlMs: 3_500 });
  hasMenu = true;
  redraw();
}

/** The moment between two guests. */
function letGuestThrough(): void {
  if (cart.lines.length > 0) return;
  if (hasMenu) applyMenu();
  letThrough();
}

function letThrough(): void {
  if (!hasArrangement || cart.lines.length > 0) return;
  hasArrangement = false;
  forgetCells();
  redraw();
}

function applyMenu(): void {
  hasMenu = false;
  forgetCells();
  takeMenu();
  showToast("✅ Menu update applied", "success", { ttlMs: 2_500 });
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
