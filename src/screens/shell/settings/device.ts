/*
 * Shows where this device works and changes the view from which New Order sells. Opening the page
 * starts loading the branch's views. Picking a card only sets `chosen`; `apply` asks for the PIN
 * and then lets `setOrderView` try the change. `current` is the view in use, so the two differ
 * while a choice is not applied. The steps report through `say`, which sets the hint and redraws.
 */
import { html } from "lit-html";
import { messageOf, textOf } from "../../../base/text";
import { orderCart } from "../../../services/cart/cart";
import { describeDevice } from "../../../services/devices/binding";
import { findAccount, findRestaurantContext, getChosenRestaurant } from "../../../services/identity/context";
import { restaurantOf } from "../../../services/identity/rules/restaurant-record";
import { sellFromView } from "../../../services/menu/choose-view";
import { getActiveViewIdSafe } from "../../../services/menu/place";
import { readOrderViews, type View } from "../../../services/menu/views";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { isPageServed, PAGE_STAYS } from "../../../services/platform/served";
import { button } from "../../../ui/controls/button";
import { radioCards } from "../../../ui/controls/choices";
import { refreshM2IfBranchChanged } from "../boot/frames";
import { getWindowName } from "../window-name";
import type { OpenSettingsPage } from "./page";
import { payOut } from "./payout";

/** Where this device works, and from which menu New Order sells. */
export const devicePage: OpenSettingsPage = (settings) => {
  const { redraw } = settings;
  const branch = findRestaurantContext()?.branch ?? "";
  const restaurant = restaurantOf(findAccount()?.record ?? {}, getChosenRestaurant());
  let current = getActiveViewIdSafe();
  let chosen = current;
  let views: View[] = [];
  let hint = "Loading m2 views from cloud…";
  let isApplying = false;
  const say = (text: string) => {
    hint = text;
    redraw();
  };
  // Falls back to the id, so that a message can name a view before the list is loaded or when the
  // list does not have it.
  const nameOf = (id: string) => views.find((view) => view.id === id)?.name ?? id;

  // Started without being awaited, so it turns a failure into a hint itself. `views` then stays
  // empty, and the page still has the card of the view in use.
  const load = async () => {
    try {
      views = await readOrderViews(branch);
      say(
        views.length > 0
          ? `m2 Views loaded (${views.length}). Current: ${nameOf(current)}`
          : `No m2 views found for branch "${branch}". (Tip: set views/{viewId}.systemType = "m2")`,
      );
    } catch (error) {
      say(`Failed to load views from cloud: ${messageOf(error)}`);
    }
  };
  const choose = (id: string) => {
    chosen = id;
    say(`Selected: ${nameOf(id)} (tap Apply)`);
  };
  const apply = async () => {
    // Held from before the PIN is asked: a later change of `chosen` does not alter what this call
    // applies.
    const viewId = chosen;
    if (!(await psRequirePin("changeView", { reason: "Change View", action: "changeView" }))) {
      // Without the PIN the mark goes back to the view in use, and nothing has been changed.
      chosen = current;
      return say("The view stays as it was.");
    }
    isApplying = true;
    say("Loading its menu…");
    say(await setOrderView({ branch, viewId }, nameOf(viewId)));
    // Read back instead of taken from `viewId`, because `setOrderView` may refuse and answers with
    // nothing but a text.
    current = getActiveViewIdSafe();
    isApplying = false;
    // The last `say` has drawn with the old `current` and a busy button, so it takes one more
    // redraw to show both as they are now.
    redraw();
  };

  void load();
  return {
    content() {
      // Until the list has the view in use, as before loading ends or after it fails, that view
      // gets a card under its bare id. Otherwise the page would open with no card marked.
      const shown = views.some(({ id }) => id === current)
        ? views
        : [{ id: current, name: current }, ...views];
      return html`<section class="settings-card">
        <dl class="settings-place">
          <dt>Restaurant</dt><dd>${textOf(restaurant?.name) || "—"}</dd>
          <dt>Branch</dt><dd id="settingsBranch">${branch || "—"}</dd>
          <dt>Device</dt><dd id="settingsDevice">${describeDevice() || "—"}</dd>
        </dl>
        <div id="settingsViewSelect">
          ${radioCards({
            label: "View",
            name: "settingsView",
            chosen,
            onChoose: choose,
            options: shown.map(({ id, name }) => ({
              value: id,
              label: name,
              ...(id === current && { hint: "New Order opens it now" }),
            })),
          })}
        </div>
        <div class="settings-actions">
          ${button({ id: "settingsViewApplyBtn", label: "Apply", look: "main", large: true, busy: isApplying, onTap: () => void apply() })}
          <p id="settingsViewHint" role="status">${hint}</p>
          ${button({ id: "settingsPayoutTopBtn", label: "Payout", large: true, onTap: () => void payOut(settings) })}
        </div>
      </section>`;
    },
  };
};

/** Answers what came of it. */
async function setOrderView(place: { branch: string; viewId: string }, name: string): Promise<string> {
  // Asked first, since it needs no waiting: a single line in this window's cart is enough to
  // refuse, and up to here nothing has been changed.
  if (orderCart(getWindowName()).lines.length > 0)
    return "New Order has an order in it. Send or clear that first.";
  // with another view the order screen is loaded anew
  if (!(await isPageServed())) return PAGE_STAYS;
  const { isChosen, says } = await sellFromView(place, name);
  // Called only when the choice was taken. The text for the hint comes from `sellFromView` in both
  // cases.
  if (isChosen) refreshM2IfBranchChanged();
  return says;
}
