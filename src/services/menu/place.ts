import { keysWith, readText, remove, writeText } from "../../base/store";
import { firstText, textOf, wordOf } from "../../base/text";
import { getStoredDeviceId } from "../devices/binding";
import { findRestaurantContext } from "../identity/context";
import { sharedKey } from "../identity/shared-key";
import { isTableScreen } from "../platform/order-screen-form";
import { startSettings } from "../platform/start-settings";
import { BRAIN_PREFIX, readCopy, soldHere } from "./copies";

/** Whose menu this screen is at: the branch, the view, and which kind of menu that view has. Never asks the cloud. */
export interface Place {
  branch: string;
  viewId: string;
}

/** What an operation is not told is where the screen is. */
export function placeOf({ branch, viewId }: Partial<Place>): Place {
  return { branch: textOf(branch) || getBranchSafe(), viewId: textOf(viewId) || getActiveViewIdSafe() };
}

/** The same for what needs the cloud. */
export function cloudPlaceOf(wanted: Partial<Place>): Place {
  const place = placeOf(wanted);
  if (place.branch === "") throw new Error("Missing branch");
  if (place.viewId === "") throw new Error("Please select a view first.");
  return place;
}

/** Empty before anybody has signed in. */
export function getBranchSafe(): string {
  return findRestaurantContext()?.branch ?? "";
}

/** Screens that were never set up as a device have an id of their own kind. */
const OTHER_DEVICE_IDS = ["newPanelDeviceId", "publicKioskDeviceId", "kitchenDeviceId", "customerDeviceId"];

export function getDeviceIdSafe(): string {
  return getStoredDeviceId() || firstText(...OTHER_DEVICE_IDS.map(readText));
}

/** Where screens keep the view that was chosen on them. */
const VIEW_KEYS = {
  menuEditor: "newPanelCurrentView",
  orderScreen: "m2CurrentView",
  shell: "zel:activeViewId",
};
/** Of the restaurant's other applications on this device, which go on reading them. */
const OTHER_VIEW_KEYS = ["kioskViewId", "registerViewId", "kitchenViewId", "customerViewId", "tableViewId"];

const chosenView = (key: string) => readText(sharedKey(key));

/** Order screens that share a browser can each keep a view of their own, when their addresses name one. */
function orderScreenKey(): string {
  const address = new URLSearchParams(location.search);
  const own = firstText(address.get("viewKey"), address.get("viewStorageKey"));
  // an address can come from anywhere: it names no other entry of the device's store
  const isOwn = /^[\w:-]{1,80}$/.test(own) && own !== VIEW_KEYS.orderScreen;
  return isOwn ? `${VIEW_KEYS.orderScreen}Of:${own}` : VIEW_KEYS.orderScreen;
}

/** Two windows of the menu editor can be at two views: what is stored is for the next one that opens. */
let editorPlace: Place = { branch: "", viewId: "" };

/**
 * The view that this menu editor is at; empty until one is chosen. What is edited leads no other screen, and "main", which
 * older versions stored, is the counter's.
 */
export function getEditorView(): string {
  const branch = getBranchSafe();
  if (editorPlace.viewId === "" || editorPlace.branch !== branch) {
    const chosen = textOf(chosenView(VIEW_KEYS.menuEditor));
    editorPlace = { branch, viewId: wordOf(chosen) === "main" ? "" : chosen };
  }
  return editorPlace.viewId;
}

export function chooseEditorView(viewId: string): void {
  editorPlace = { branch: getBranchSafe(), viewId };
  writeText(sharedKey(VIEW_KEYS.menuEditor), viewId);
}

/** For the order screen of this device. Says whether the device could store it. */
export function chooseView(viewId: string): boolean {
  const isStored = writeText(sharedKey(orderScreenKey()), viewId) === "stored";
  if (isStored) arrangedView = "";
  return isStored;
}

let arrangedView = "";

/**
 * Takes this order screen to a view that is still being put together; "" takes it back. It is stored nowhere: the device
 * sells from the one that was chosen, also after a reload in between.
 */
export function arrangeView(viewId: string): void {
  arrangedView = viewId;
}

export const isViewOnlyArranged = () => arrangedView !== "";

soldHere.views = () => {
  const chosen = keysWith(VIEW_KEYS.orderScreen).map(readText);
  const views = [...chosen, getCachedDeviceConfig()?.viewId].map(textOf).filter(Boolean);
  return views.length > 0 ? views : ["main"];
};

/** For a view that was set for the device from elsewhere. */
export function forgetChosenView(): void {
  remove(sharedKey(orderScreenKey()));
}

/**
 * What was chosen on a screen comes before the view that the cloud has set for the device. Empty in the menu editor as long
 * as it has none.
 */
export function getActiveViewIdSafe(fallback = "main"): string {
  if (/\/new-panel(\.html)?$/.test(location.pathname)) return getEditorView();
  return arrangedView || getSoldView(fallback);
}

/** From which this device sells, whatever is being arranged on it. */
export function getSoldView(fallback = "main"): string {
  const address = new URLSearchParams(location.search);
  const asked = firstText(address.get("view"), address.get("viewId"));
  const chosen = chosenView(orderScreenKey());
  // the counter's menu, which the cloud has set for the device, is none for a table
  if (isTableScreen()) {
    const isExample = /^your_/i.test(textOf(chosen));
    return firstText(!isExample && chosen, asked, "table");
  }
  return firstText(
    chosen,
    // in a frame the shell has named the view that was at work when it loaded the frame
    parent === window && /\/m2(\.html)?$/.test(location.pathname) && asked,
    viewOfDevice(),
    asked,
    chosenView(VIEW_KEYS.shell),
    ...OTHER_VIEW_KEYS.map(readText),
    fallback,
  );
}

/** Whether somebody has said from which view this device sells. Else it takes the one that is called "main". */
export function isSoldViewChosen(): boolean {
  return isTableScreen() || Boolean(chosenView(orderScreenKey()) || viewOfDevice());
}

/** A counter that was the menu editor for a while has a photo menu set: New Order would have nothing to sell from it. */
function viewOfDevice(): string | undefined {
  const viewId = getCachedDeviceConfig()?.viewId;
  const isPhotoMenu = viewId && getCachedViewConfig({ viewId })?.systemType === "new_panel";
  return isPhotoMenu && !mayShowCards() ? undefined : viewId;
}

/** "m2" for quick views with their cells, "new_panel" for card views. */
export function getEffectiveSystemType(wanted: Partial<Place> = {}): string {
  const place = placeOf(wanted);
  return (
    firstText(getCachedViewConfig(place)?.systemType, getCachedBranchConfig(place.branch)?.systemType) ||
    "new_panel"
  );
}

/** Some views were made before they had types, and their branch's type says nothing about them. */
export function mayHaveCards(place: Place): boolean {
  return getCachedViewConfig(place)?.systemType !== "m2";
}

/**
 * Whether an order screen shows this view as a menu of cards. It takes every view for a quick one, unless its page or the
 * device says otherwise.
 */
export function isCardView(viewId: string): boolean {
  return mayShowCards() && mayHaveCards(placeOf({ viewId }));
}

export function mayShowCards(): boolean {
  const address = new URLSearchParams(location.search);
  const pageType = firstText(address.get("systemType"), address.get("system"), "m2").toLowerCase();
  return pageType !== "m2" || startSettings("allowLegacy", "m2AllowLegacy").includes("1");
}

interface Config {
  branch: string;
  systemType?: string;
  /** As the document has it. */
  updatedAt?: unknown;
  savedAt: number;
}

export interface BrainBranchConfig extends Config {
  exists: boolean;
}

export interface BrainViewConfig extends Config {
  viewId: string;
  exists: boolean;
  /** Levels of a quick view of which something has to be chosen. */
  m2RequiredLevels?: string[];
}

export interface BrainDeviceConfig extends Config {
  deviceId: string;
  /** Older devices have a document outside their branch. */
  source: "branch" | "legacy";
  viewId?: string;
}

export const branchConfigCacheKey = (branch: string) => `${BRAIN_PREFIX}${branch}:branchConfig`;
export const viewConfigCacheKey = ({ branch, viewId }: Place) =>
  `${BRAIN_PREFIX}${branch}:${viewId}:viewConfig`;
export const deviceConfigCacheKey = (branch: string, deviceId: string) =>
  `${BRAIN_PREFIX}${branch}:${deviceId}:deviceConfig`;

function getCachedBranchConfig(branch = getBranchSafe()): BrainBranchConfig | undefined {
  return readCopy(branchConfigCacheKey(branch));
}

export function getCachedViewConfig(wanted: Partial<Place> = {}): BrainViewConfig | undefined {
  return readCopy(viewConfigCacheKey(placeOf(wanted)));
}

export function getCachedDeviceConfig(branch = getBranchSafe()): BrainDeviceConfig | undefined {
  return readCopy(deviceConfigCacheKey(branch, getDeviceIdSafe()));
}
