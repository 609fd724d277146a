import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { readJson, writeJson } from "../../../../base/store";
import { isRecord, messageOf } from "../../../../base/text";
import { findRestaurantContext } from "../../../../services/identity/context";
import { fetchQuickMenu, sellFromView } from "../../../../services/menu/choose-view";
import {
  arrangeView,
  getActiveViewIdSafe,
  getCachedViewConfig,
  getSoldView,
  isViewOnlyArranged,
  placeOf,
} from "../../../../services/menu/place";
import { startAutoSync } from "../../../../services/menu/sync";
import { readOrderViews, type View } from "../../../../services/menu/views";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { sign } from "../../../../ui/signs";
import { openBetweenOrders, openView } from "../../menu/open-view";
import { getQuickMenu } from "../../quick/menu";
import { cart, getState, redraw } from "../../state";
import { adminModeEnded, selectItem } from "../state";

/** Which view is arranged. Whether New Order sells from it, somebody says at the end. */

const storageKey = (branch: string) => `zel:m2:viewsCache:v1:${branch}:m2`;

let views: readonly View[] | undefined;
let opening = "";
adminModeEnded.listen(() => {
  views = undefined;
});

export function viewSelector(): TemplateResult {
  const { viewId } = getState();
  views ??= begin();
  const known = views;
  const listed = known.some(({ id }) => id === viewId) ? known : [...known, { id: viewId, name: viewId }];
  const choose = ({ currentTarget }: Event) => showView((currentTarget as HTMLSelectElement).value);
  return html`<label id="viewSelector" class="admin-view" aria-busy=${opening ? "true" : "false"}>
    <small>View</small>
    <select id="viewSelect" ?disabled=${opening !== ""} @change=${choose}>
      ${repeat(
        listed,
        ({ id }) => id,
        ({ id, name }) =>
          html`<option value=${id} .selected=${live(id === (opening || viewId))}>${name}</option>`,
      )}
    </select>
    ${sign("down")}
  </label>`;
}

/** Those that the device knows stand there at once. */
function begin(): readonly View[] {
  void loadViews();
  const isView = (view: unknown): view is View =>
    isRecord(view) && typeof view.id === "string" && typeof view.name === "string";
  const read = (stored: unknown) =>
    isRecord(stored) && Array.isArray(stored.views) ? stored.views.filter(isView) : undefined;
  return readJson(storageKey(findRestaurantContext()?.branch ?? ""), read) ?? [];
}

export async function loadViews(): Promise<void> {
  try {
    const { branch = "" } = findRestaurantContext() ?? {};
    views = await readOrderViews(branch);
    writeJson(storageKey(branch), { savedAt: Date.now(), views });
    redraw();
  } catch (error) {
    console.warn("[VIEWS] Not read:", error);
  }
}

const nameOf = (viewId: string) => views?.find(({ id }) => id === viewId)?.name ?? viewId;

/** Its lines would go out under the new view. */
function hasOrder(): boolean {
  if (cart.lines.length === 0) return false;
  showToast("New Order has an order in it. Send or clear that first.", "warning");
  redraw();
  return true;
}

async function showView(viewId: string): Promise<void> {
  if (hasOrder()) return;
  opening = viewId;
  redraw();
  try {
    // else whoever goes on at once would change the menu that is still on screen
    await fetchQuickMenu(placeOf({ viewId }));
    beginView(viewId === getSoldView() ? "" : viewId);
  } catch (error) {
    showToast(`"${nameOf(viewId)}" could not be loaded: ${messageOf(error)}`, "error");
  }
  opening = "";
  redraw();
}

/** A view is there to be arranged, until somebody wants to sell from it; "" stands for the one that is sold from. */
export function beginView(viewId: string): void {
  // an order can have begun while it was made
  if (getState().isAdminMode && !hasOrder()) goTo(viewId);
}

function goTo(viewId: string): void {
  arrangeView(viewId);
  startAutoSync();
  selectItem(undefined);
  openView(getActiveViewIdSafe());
}

adminModeEnded.listen(() => isViewOnlyArranged() && goTo(""));

/** For who leaves Admin Mode by hand. An order that begins meanwhile is sold from the menu as it was. */
export async function askToSell(): Promise<void> {
  if (!isViewOnlyArranged() || !getQuickMenu()?.items.size) return;
  const { viewId } = getState();
  const name = nameOf(viewId);
  const sold = getSoldView();
  // the branch's first view: New Order had nothing to sell, or was waiting for one with this very id
  const isFirst = viewId === sold || getCachedViewConfig({ viewId: sold })?.exists === false;
  const isReady =
    isFirst ||
    (await askConfirm({
      title: `Sell from "${name}"?`,
      message: `New Order has kept its other menu so far. Later you can choose "${name}" in Settings, Device.`,
      confirmLabel: "Sell from it now",
      cancelLabel: "Not yet",
    }));
  // the cloud may take its time to hear of it
  if (isReady) await new Promise<void>((resolve) => sellFrom(viewId, resolve).then(resolve));
}

/** `chosen` is called as soon as this device sells from it. */
async function sellFrom(viewId: string, chosen: () => void): Promise<void> {
  const { branch = "" } = findRestaurantContext() ?? {};
  if (hasOrder()) return;
  const name = nameOf(viewId);
  opening = viewId;
  redraw();
  const { isChosen, says } = await sellFromView({ branch, viewId }, name, () => {
    opening = "";
    selectItem(undefined);
    openBetweenOrders(viewId);
    chosen();
  });
  opening = "";
  showToast(says, isChosen ? "info" : "error");
  redraw();
}
