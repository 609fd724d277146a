/*
 * Gathers functions of the menu's modules into one object and keeps no state itself; what reading,
 * saving and syncing share lives in the modules that they come from. Most are bound when this
 * loads, while those for copies in a file fetch their module when called.
 */
import { saveViewConfig } from "./configs";
import type { DownloadOptions, ExportOptions, ImportOptions } from "./copies-file";
import { getMeta } from "./events";
import { getViewLayout, refreshViewLayoutContextFromFirestore, saveViewLayout } from "./layouts";
import { getMenuState, readMenuBundleByPath, saveMenuState } from "./menus";
import { getActiveViewIdSafe, getBranchSafe, getDeviceIdSafe, getEffectiveSystemType } from "./place";
import { getM2QuickMenu } from "./quick-menu";
import { refreshOnce } from "./refresh";
import { startAutoSync, stopAutoSync } from "./sync";

/** The menu of the branch as this device has it: read at once, kept current by itself, saved for all devices. */
export const Brain = {
  getBranchSafe,
  getDeviceIdSafe,
  getActiveViewIdSafe,
  getEffectiveSystemType,

  getMenuState,
  getViewLayout,
  readMenuBundleByPath,
  getM2QuickMenu,

  saveViewLayout,
  saveViewConfig,
  saveMenuState,

  refreshOnce,
  refreshViewLayoutContextFromFirestore,
  startAutoSync,
  stopAutoSync,

  getMeta,

  // `copiesFile` is declared further down, which works because it is read only at the call. If its
  // module cannot be loaded, the returned promise rejects.
  exportLocalCache: async (options?: ExportOptions) => (await copiesFile()).exportLocalCache(options),
  importLocalCache: async (options: ImportOptions) => (await copiesFile()).importLocalCache(options),
  downloadLocalCacheBackup: async (options?: DownloadOptions) =>
    (await copiesFile()).downloadLocalCacheBackup(options),
};

/** Hardly anybody ever needs it. */
const copiesFile = () => import("./copies-file");
