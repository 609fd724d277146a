import { serverTimestamp } from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { createSignal } from "../../base/signal";
import { readText, writeText } from "../../base/store";
import { changeBranchSettings, followBranchSettings } from "../cloud/branch-settings";
import { getRestaurantContext } from "../identity/context";
import {
  type KitchenPrintV2Printer,
  mergePrinters,
  printersIn,
  sanitizePrinters,
  withNews,
} from "./rules/printers";

/** The branch's kitchen printers as its settings have them. Tickets go by these, whatever somebody types into a form. */

/** Fires when the printers have become others. */
export const kitchenPrintersChanged = createSignal();

let printers: KitchenPrintV2Printer[] = [];
let isKnown = false;

/** The branch's kitchen printers; none until the branch has stored some. */
export function getKitchenPrinters(): readonly KitchenPrintV2Printer[] {
  return printers;
}

/** Whether the branch's settings were read: only then "none" means none. */
export function areKitchenPrintersKnown(): boolean {
  return isKnown;
}

export function followKitchenPrinters(branch: string): () => void {
  // tickets may be waiting
  return followBranchSettings(branch, takeKitchenPrinters, { isNew: !isKnown });
}

/** Takes over the printers of these settings, and answers whether they hold any. */
export function takeKitchenPrinters(settings: unknown): boolean {
  const found = printersIn(settings);
  const isNew = !isKnown || (found && JSON.stringify(found) !== JSON.stringify(printers));
  isKnown = true;
  if (found) printers = found;
  if (isNew) kitchenPrintersChanged.emit();
  return found !== undefined;
}

/** Saves what was changed since `before`, in the list as the branch has it by now. Without a connection nothing is saved. */
export async function saveKitchenPrinters(
  mine: readonly object[],
  before: readonly KitchenPrintV2Printer[] = printers,
): Promise<readonly KitchenPrintV2Printer[]> {
  let next = printers;
  await changeBranchSettings(getRestaurantContext().branch, (settings) => {
    const stored = printersIn(settings) ?? [];
    const merged = sanitizePrinters(mergePrinters(before, sanitizePrinters(mine), stored));
    next = withNews(merged, stored, currentTime());
    return { kitchenPrintV2Printers: next, kitchenPrintV2UpdatedAt: serverTimestamp() };
  });
  takeKitchenPrinters({ kitchenPrintV2Printers: next });
  return next;
}

const UI_ENABLED = "zel:kitchen:printV2UiEnabled:v1";

/** Whether this device shows a button for each printer on its orders. */
export const isUiEnabled = () => readText(UI_ENABLED) === "1";

export function setUiEnabled(enabled: boolean): boolean {
  writeText(UI_ENABLED, enabled ? "1" : "0");
  return isUiEnabled();
}
