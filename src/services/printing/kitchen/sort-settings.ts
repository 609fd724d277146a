import { readJson, writeJson } from "../../../base/store";
import { isRecord, textOf } from "../../../base/text";
import { askBranchSettings, saveBranchSettings } from "../../cloud/branch-settings";
import { findRestaurantContext } from "../../identity/context";
import { sharedKey } from "../../identity/shared-key";
import type { KitchenCategoryMaps } from "../rules/kitchen/category-maps";
import { findCategorySort, type KitchenItemCategorySortConfig } from "../rules/kitchen/category-sort";
import { findOptionSort, type KitchenOptionalSortConfig } from "../rules/kitchen/option-sort";
import type { PrintedOrder } from "../rules/order";
import type { PrinterConfig } from "../rules/printer-config";
import { createBranchReader } from "./branch-reader";
import { menuCategories } from "./categories";

/** How the branch wants its tickets ordered. */
interface KitchenSort {
  kitchenOptionalSortConfig?: KitchenOptionalSortConfig;
  kitchenItemCategorySortConfig?: KitchenItemCategorySortConfig;
}

const LIMIT_MS = 1_200;

/** For all devices of the branch. This one goes by it at once. Both are replaced whole: what was cleared stays cleared. */
export async function saveKitchenSort(branch: string, sort: Required<KitchenSort>): Promise<void> {
  await saveBranchSettings(branch, { ...sort });
  storeKitchenSort(branch, sort);
}

const branchSort = createBranchReader(async (branch): Promise<KitchenSort> => {
  const sort = readSort(await askBranchSettings(branch, LIMIT_MS));
  storeKitchenSort(branch, sort);
  return sort;
});

/**
 * Reads ahead, so that the first ticket of the day waits for nothing. All the branch's menus are a lot to read: only where
 * its tickets go by their categories.
 */
export async function readKitchenSettingsAhead(): Promise<void> {
  const branch = currentBranch();
  const sort = (await branchSort.settled(branch)) ?? storedSort(branch);
  if (sort?.kitchenItemCategorySortConfig) menuCategories.latest(branch);
}

/**
 * The ticket's order: as the print itself brings it, else as this device last saw it. Only a device that has never
 * heard of any waits, and only while the branch's first reading is under way.
 */
export async function findKitchenSort(order: PrintedOrder, config: PrinterConfig): Promise<KitchenSort> {
  const branch = currentBranch();
  const own = { ...readSort(order), ...readSort(config) };
  const stored = storedSort(branch);
  const isKnown = stored !== undefined || Object.keys(own).length > 0;
  const latest = isKnown ? branchSort.latest(branch) : await branchSort.settled(branch);
  return { ...(stored ?? latest), ...own };
}

export function knownCategories(): KitchenCategoryMaps | undefined {
  return menuCategories.latest(currentBranch());
}

function currentBranch(): string {
  return findRestaurantContext()?.branch ?? "";
}

function readSort(fields: { [Field in keyof KitchenSort]?: unknown }): KitchenSort {
  const options = findOptionSort(fields.kitchenOptionalSortConfig);
  const categories = findCategorySort(fields.kitchenItemCategorySortConfig);
  return {
    ...(options && { kitchenOptionalSortConfig: options }),
    ...(categories && { kitchenItemCategorySortConfig: categories }),
  };
}

const KEYS = {
  kitchenOptionalSortConfig: "zel:printer:kitchenOptionalSortConfig:v1",
  kitchenItemCategorySortConfig: "zel:printer:kitchenItemCategorySortConfig:v1",
} as const;

/**
 * Keeps what was read or has just been edited here, for prints without a network and for the other screens. That there is
 * none is kept too: it takes the place of one that was cleared, and the next start waits for nothing.
 */
function storeKitchenSort(branch: string, sort: KitchenSort): void {
  for (const field of Object.keys(KEYS) as (keyof KitchenSort)[]) {
    writeJson(sharedKey(KEYS[field]), { branch, savedAt: Date.now(), config: sort[field] ?? {} });
  }
}

function storedSort(branch: string): KitchenSort | undefined {
  const stored = (field: keyof KitchenSort) =>
    readJson(sharedKey(KEYS[field]), (value) => {
      if (!isRecord(value)) return undefined;
      // the oldest copies are the bare settings
      if (!isRecord(value.config)) return value;
      return ["", branch].includes(textOf(value.branch)) ? value.config : undefined;
    });
  const kitchenOptionalSortConfig = stored("kitchenOptionalSortConfig");
  const kitchenItemCategorySortConfig = stored("kitchenItemCategorySortConfig");
  if (!kitchenOptionalSortConfig && !kitchenItemCategorySortConfig) return undefined;
  return readSort({ kitchenOptionalSortConfig, kitchenItemCategorySortConfig });
}
