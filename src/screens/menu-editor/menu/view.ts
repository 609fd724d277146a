import { messageOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { getDeviceMode, getStoredDeviceId } from "../../../services/devices/binding";
import { updateDevice } from "../../../services/devices/registry";
import { Brain } from "../../../services/menu/brain";
import { chooseEditorView, getEditorView } from "../../../services/menu/place";
import { readEditorViews } from "../../../services/menu/views";
import { isShellDevice } from "../../../services/platform/place";
import { NO_FLOW } from "../flow/flow";
import { change, getState } from "../state";
import { takeMenu, takeWaitingNews } from "./menu";

/** Which of the branch's card views is shown. The counter's own menu has nothing to do with it. */

const TRY_AGAIN_AFTER = 15 * SECOND;

let nextTry: ReturnType<typeof setTimeout> | undefined;

export function startView(): void {
  change({ viewId: getEditorView() });
  expectMenu();
  void loadViews();
  addEventListener("online", () => !getState().views && loadViews());
}

/** Again after one was added or renamed. Where nothing was chosen yet, the newest is. */
export async function loadViews(): Promise<void> {
  clearTimeout(nextTry);
  try {
    const views = await readEditorViews();
    change({ views, viewsFailure: undefined });
    if (getEditorView() !== getState().viewId) openView();
  } catch (error) {
    console.warn("[VIEWS] Not read:", error);
    if (!getState().views) change({ viewsFailure: messageOf(error) });
    nextTry = setTimeout(loadViews, TRY_AGAIN_AFTER);
  }
}

/** A dish that is half made belongs to the other menu. */
export function showView(viewId: string): void {
  chooseEditorView(viewId);
  openView();
  // at a counter it is the order screen's view that the branch sets for the device
  const isCounter = isShellDevice() || !["", "new_panel"].includes(getDeviceMode());
  const deviceId = getStoredDeviceId();
  if (isCounter || deviceId === "" || viewId === "") return;
  updateDevice(deviceId, { deviceId, viewId }).catch((error) => console.warn("[VIEWS] Not told:", error));
}

export function loadAgain(): void {
  void loadViews();
  openView();
}

const LATE_AFTER = 8 * SECOND;

let lateness: ReturnType<typeof setTimeout> | undefined;

function expectMenu(): void {
  clearTimeout(lateness);
  change({ isMenuLate: false });
  lateness = setTimeout(() => change({ isMenuLate: true }), navigator.onLine ? LATE_AFTER : 0);
}

function openView(): void {
  change({ viewId: getEditorView(), menu: undefined, flow: NO_FLOW });
  expectMenu();
  takeMenu();
  Brain.startAutoSync();
  if (getState().isAdminMode) void takeFirstNews();
}

/** This device's copy can be old, and in Admin Mode news wait: nobody is to arrange what stands there no longer. */
async function takeFirstNews(): Promise<void> {
  const { viewId } = getState();
  await Brain.refreshOnce({ viewId }).catch((error) => console.warn("[VIEWS] Not refreshed:", error));
  const isInHand = document.querySelector(".card-lifted") !== null;
  if (viewId === getState().viewId && !isInHand) takeWaitingNews();
}
