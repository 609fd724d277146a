import { keysWith, readText } from "../../base/store";
import { isRecord, messageOf, textOf } from "../../base/text";
import { keepBranchConfig, keepViewConfig } from "./configs";
import { BRAIN_PREFIX, isStored } from "./copies";
import { META_KEYS, recordFailure } from "./events";
import { decodeLayoutContextKey, keepLayout } from "./layouts";
import { keepMenu, readMenuBundleByPath, tellOfSubmenus } from "./menus";
import { branchConfigCacheKey, getBranchSafe, type Place, placeOf, viewConfigCacheKey } from "./place";
import { getM2QuickMenu, keepQuickMenu, refreshM2QuickMenuFromFirestore } from "./quick-menu";
import { refreshOnce } from "./refresh";
import { isOwnDocument } from "./rules/cards/join";
import { MENU_CACHE_PREFIX, makeMenuBundle } from "./rules/menu-bundle";
import { isCustomizationList, isItemList, isMenuState, isSubmenu } from "./rules/sound-menu";
import { keepSubmenus } from "./submenus";

/**
 * A device's menus and layouts as one file, and back again on this or another device. Such a file may have come by e-mail,
 * from another version or from somebody who means harm: only whole menus and layouts are taken from it, each as if this
 * device had just read it, and the cloud's next news holds over them.
 */

const SCHEMA = "zel_brain_backup_v1";

interface BrainBackup {
  schema: typeof SCHEMA;
  createdAt: number;
  /** The one whose copies these are; null when all are. */
  branch: string | null;
  /** What stood in the device's store, by its keys. */
  keys: Record<string, string>;
}

export interface ExportOptions {
  branch?: string;
  /** For whoever looks for a fault: also orders, queues and settings. None of these can be brought back. */
  includeAllZelKeys?: boolean;
}

/** Whoever has it works as that employee. */
const NEVER = /^zel:employeeSession:/;

export function exportLocalCache({
  branch: wanted,
  includeAllZelKeys = false,
}: ExportOptions = {}): BrainBackup {
  const branch = textOf(wanted) || getBranchSafe();
  const isWanted = (key: string) =>
    includeAllZelKeys === true ||
    branch === "" ||
    key.startsWith(`${BRAIN_PREFIX}${branch}:`) ||
    key.startsWith(`${MENU_CACHE_PREFIX}branches/${branch}/`) ||
    META_KEYS.includes(key);
  const keys = keysWith("zel:").filter((key) => isWanted(key) && !NEVER.test(key));
  return {
    schema: SCHEMA,
    createdAt: Date.now(),
    branch: branch || null,
    keys: Object.fromEntries(keys.map((key) => [key, readText(key) ?? ""])),
  };
}

export interface DownloadOptions extends ExportOptions {
  filename?: string;
}

/** What no file has in it. */
const NOTE =
  "Where cards stand on the order screen is not part of the file. The device has that from the cloud.";

type DownloadResult =
  { ok: true; filename: string; keys: number; note: string } | { ok: false; reason: string };

export function downloadLocalCacheBackup({ filename, ...options }: DownloadOptions = {}): DownloadResult {
  try {
    const backup = exportLocalCache(options);
    const about = (textOf(options.branch) || backup.branch || "all").replace(/[^\w-]+/g, "_").slice(0, 60);
    const name = textOf(filename) || `brain_backup_${about}_${Date.now()}.json`;
    const address = URL.createObjectURL(new Blob([JSON.stringify(backup)], { type: "application/json" }));
    Object.assign(document.createElement("a"), { href: address, download: name }).click();
    setTimeout(() => URL.revokeObjectURL(address), 500);
    return { ok: true, filename: name, keys: Object.keys(backup.keys).length, note: NOTE };
  } catch (error) {
    return { ok: false, reason: messageOf(error) || "unknown" };
  }
}

export interface ImportOptions {
  /** As exported, or the text of the file. */
  backup: unknown;
  /** Without it, what the device has stays. */
  overwrite?: boolean;
}

type ImportResult =
  | { ok: true; applied: string[]; skipped: string[]; note: string }
  | { ok: false; reason: "invalid_backup" | "missing_keys" };

export async function importLocalCache({ backup, overwrite = true }: ImportOptions): Promise<ImportResult> {
  const read = typeof backup === "string" ? parse(backup) : backup;
  if (!isRecord(read) || read.schema !== SCHEMA) return { ok: false, reason: "invalid_backup" };
  if (!isRecord(read.keys)) return { ok: false, reason: "missing_keys" };
  const file = new Map(Object.entries(read.keys).filter(([key]) => key !== ""));
  const applied = new Set<string>();
  for (const key of file.keys()) {
    const isKept = !overwrite && readText(key) !== undefined;
    if (isKept || !isMenuKey(key)) continue;
    for (const taken of await take(key, file).catch(() => [])) applied.add(taken);
  }
  if (applied.size > 0) askCloud().catch(recordFailure);
  const keys = [...file.keys()];
  return {
    ok: true,
    applied: keys.filter((key) => applied.has(key)),
    skipped: keys.filter((key) => !applied.has(key)),
    note: NOTE,
  };
}

/** It has the last word on what was saved some time ago, and perhaps changed since. */
async function askCloud(): Promise<void> {
  await refreshOnce();
  const place = placeOf({});
  if (getM2QuickMenu(place)) await refreshM2QuickMenuFromFirestore(place);
}

const isMenuKey = (key: string) => key.startsWith(MENU_CACHE_PREFIX) || key.startsWith(BRAIN_PREFIX);

type File = ReadonlyMap<string, unknown>;

/** Brings back the copy that begins at this key of the file. Answers which of the file's entries the device has now. */
async function take(key: string, file: File): Promise<string[]> {
  const copy = parse(file.get(key));
  if (!isRecord(copy)) return [];
  const savedAt = Date.now();

  const [, path = "", branch = "", viewId, name = ""] =
    /^zel:menuBundle:v1:(branches\/([^/]+)\/(?:views\/([^/]+)\/menu|newmenu)\/([^/]+))$/.exec(key) ?? [];
  if (viewId !== undefined && isOwnDocument(name)) {
    if (!isSubmenu(copy.raw)) return [];
    const place = { branch, viewId };
    if (keepSubmenus(place, { [name]: copy.raw })) tellOfSubmenus(place);
    return isStored(key) ? [key] : [];
  }
  if (name === "menustate") {
    if (!isMenuState(copy.raw)) return [];
    // it only says that the view has no menu of its own
    if (Object.keys(copy.raw).length === 0 && readMenuBundleByPath(path)) return [];
    // by these the cloud's menu would pass for the same one, whatever the file says that a dish costs
    const { updatedAt, bundleVersion, bundleHash, ...raw } = copy.raw;
    keepMenu(makeMenuBundle(raw, { branch, viewId: viewId ?? "legacy", sourcePath: path }, savedAt));
    return isStored(key) ? [key] : [];
  }

  const [, brainBranch = "", view = "", kind, context] =
    /^zel:brain:v1:([^:]+):(?:([^:]+):)?(\w+)(?::([^:]+))?$/.exec(key) ?? [];
  const place: Place = { branch: brainBranch, viewId: view };
  const { exists } = copy;
  const systemType = textOf(copy.systemType) || undefined;
  if (kind === "m2QuickMenu" && view && !context) return takeQuickMenu(key, place, file);
  // all others say whether the cloud has a document for them
  if (typeof exists !== "boolean") return [];
  if (kind === "branchConfig" && !view) {
    keepBranchConfig({ branch: brainBranch, exists, systemType, savedAt }, "refresh");
    return isStored(branchConfigCacheKey(brainBranch)) ? [key] : [];
  }
  if (kind === "viewConfig" && view && !context) {
    const { m2RequiredLevels: levels } = copy;
    const m2RequiredLevels = Array.isArray(levels) ? levels.map(textOf).filter(Boolean) : undefined;
    keepViewConfig({ ...place, exists, systemType, m2RequiredLevels, savedAt }, "refresh");
    return isStored(viewConfigCacheKey(place)) ? [key] : [];
  }
  const isLayout = (kind === "layout" && !context) || (kind === "layoutCtx" && context);
  if (!isLayout || !view || !isRecord(copy.layout ?? {})) return [];
  const contextKey = context && { contextKey: decodeLayoutContextKey(context) };
  const layout = (copy.layout ?? undefined) as Record<string, unknown> | undefined;
  keepLayout(key, { ...place, ...contextKey, exists, layout, savedAt }, "refresh");
  return isStored(key) ? [key] : [];
}

/** It stands in parts, which older versions did not have, and is taken whole or not at all. */
async function takeQuickMenu(key: string, place: Place, file: File): Promise<string[]> {
  const head = parse(file.get(key));
  const parts = new Set<string>();
  const read = (entries: unknown) =>
    Array.isArray(entries)
      ? entries.flatMap((entry) => {
          if (typeof entry !== "string") return [entry];
          parts.add(`${key}:${entry}`);
          return parse(file.get(`${key}:${entry}`));
        })
      : undefined;
  const { items, customizations } = head as Record<string, unknown>;
  const records = { items: read(items), customizations: read(customizations) };
  if (!isItemList(records.items) || !isCustomizationList(records.customizations)) return [];
  const isKept = await keepQuickMenu(place, {
    items: records.items,
    customizations: records.customizations,
  });
  return isKept ? [key, ...parts] : [];
}

function parse(text: unknown): unknown {
  try {
    return typeof text === "string" ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}
