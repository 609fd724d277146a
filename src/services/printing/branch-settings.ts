import { serverTimestamp } from "firebase/firestore";
import { isRecord, messageOf, textOf } from "../../base/text";
import { readTime } from "../../base/time";
import { LateError } from "../../base/wait";
import { type BranchSettings, followBranchSettings, saveBranchSettings } from "../cloud/branch-settings";
import { getStoredDeviceId } from "../devices/binding";
import { updateDevice } from "../devices/registry";
import { loadProfiles, saveProfiles } from "./profiles";
import {
  getRouteCopyCount,
  loadCustomRoutes,
  loadDeviceRouteOverrides,
  loadRouteCopies,
  loadRouteLanguageModes,
  loadRoutes,
  saveCustomRoutes,
  saveDeviceRouteOverrides,
  saveRouteCopies,
  saveRouteLanguageModes,
  saveRoutes,
} from "./routes";
import type { PrinterProfile } from "./rules/printer-config";
import { BUILT_IN_ROUTE_CONTEXTS } from "./rules/routes";
import { loadAddress, saveAddress } from "./settings-store";

/**
 * The devices of a branch share their printer settings: each writes its own to the branch's settings document, and
 * takes over what the others write there.
 */

interface SharedSetting {
  field: string;
  /** As the document holds it. */
  collect(): unknown;
  /** Whether the value is one that a device may take over. */
  fits(value: unknown): boolean;
  /** Stores it on this device; false when the device refused it. */
  apply(value: unknown): boolean;
}

const perRoute = (read: (context: (typeof BUILT_IN_ROUTE_CONTEXTS)[number]) => unknown) =>
  Object.fromEntries(BUILT_IN_ROUTE_CONTEXTS.map((context) => [context, read(context)]));
const isThere = (value: unknown) => value !== undefined;

const SHARED: SharedSetting[] = [
  {
    field: "psPrinterProfilesV1",
    collect: loadProfiles,
    fits: (value) => Array.isArray(value) && value.length > 0,
    apply: (value) => saveProfiles(value as PrinterProfile[]),
  },
  {
    field: "psPrinterRoutesV1",
    collect: loadRoutes,
    fits: isRecord,
    apply: (value) => saveRoutes(value as object),
  },
  {
    field: "psPrinterRouteLanguageModesV1",
    collect() {
      const modes = loadRouteLanguageModes();
      return perRoute((context) => modes[context] ?? "default");
    },
    fits: isRecord,
    apply: saveRouteLanguageModes,
  },
  {
    field: "psPrinterRouteCopiesV1",
    collect: () => perRoute(getRouteCopyCount),
    fits: isRecord,
    // the restaurant's own routes are not in it: their counts stay
    apply: (value) => saveRouteCopies({ ...loadRouteCopies(), ...(value as object) }),
  },
  {
    field: "psPrinterCustomRoutesV1",
    collect: loadCustomRoutes,
    fits: Array.isArray,
    apply: saveCustomRoutes,
  },
  {
    field: "psPrinterDeviceRouteOverridesV1",
    collect: loadDeviceRouteOverrides,
    fits: isRecord,
    apply: saveDeviceRouteOverrides,
  },
  {
    field: "psPrinterProxyUrl",
    collect: () => loadAddress("printerProxyUrl"),
    fits: isThere,
    apply: (value) => saveAddress("printerProxyUrl", textOf(value)),
  },
  {
    field: "psPrinterWsUrl",
    collect: () => loadAddress("printerWsUrl"),
    fits: isThere,
    apply: (value) => saveAddress("printerWsUrl", textOf(value)),
  },
];
const WRITTEN_AT = "psPrinterSharedUpdatedAt";

/** What was applied last, by its time, and what this device wrote last, by its content. */
let applied: number | undefined;
let written: string | undefined;

/** The settings of this device as the cloud keeps them. */
export function buildBranchSettingsFirestorePayload(): BranchSettings {
  const settings = Object.fromEntries(SHARED.map(({ field, collect }) => [field, collect()]));
  // the database refuses fields without a value; their JSON form has none
  return JSON.parse(JSON.stringify(settings));
}

/** Takes over what the branch's document holds. Gives the number of settings that changed hands. */
export function applyBranchSettingsFromCloud(document: BranchSettings): number {
  const time = readTime(document[WRITTEN_AT]);
  if (time !== undefined && time === applied) return 0;
  // this device's own save comes back: by now somebody may have changed something here
  if (contentOf(document) === written) return 0;
  const found = SHARED.filter(({ field, fits }) => fits(document[field]));
  if (found.length === 0) return 0;
  const stored = found.filter(({ field, apply }) => apply(document[field]));
  // what the device could not store is tried again with the next news
  if (stored.length === found.length) applied = time;
  written = undefined;
  return stored.length;
}

function contentOf(document: BranchSettings): string {
  const sorted = (_: string, value: unknown) =>
    isRecord(value) ? Object.fromEntries(Object.entries(value).sort()) : value;
  return JSON.stringify(
    SHARED.map(({ field }) => document[field]),
    sorted,
  );
}

let stopFollowing = () => {};

/** Keeps this device's printers as the branch has them. A new call ends the one before. */
export function subscribeBranchSettingsFromCloud(
  branch: string,
  onChange: (document: BranchSettings, applied: number) => void = () => {},
): () => void {
  stopFollowing();
  stopFollowing = followBranchSettings(branch, (document) => {
    const count = applyBranchSettingsFromCloud(document);
    if (count > 0) onChange(document, count);
  });
  return stopFollowing;
}

/** Shares this device's printers with the given branches of the restaurant. */
export async function writeBranchSettingsToCloud({
  branch,
  branches = [],
}: {
  branch: string;
  branches?: string[];
}): Promise<{ ok: boolean; message: string }> {
  const active = branch.trim();
  if (active === "") return { ok: false, message: "Missing branch" };
  const codes = branches.map((code) => code.trim()).filter((code) => code !== "");
  const targets = codes.includes(active) ? codes : [active, ...codes];
  const settings = buildBranchSettingsFirestorePayload();
  written = contentOf(settings);
  // the kit sends them one after the other; without a connection it keeps them, and no write ever ends
  const writes = targets.map((code) =>
    saveBranchSettings(code, { ...settings, [WRITTEN_AT]: serverTimestamp() }),
  );
  const deviceId = getStoredDeviceId();
  if (deviceId !== "") {
    // a copy for those who look there; nothing depends on it
    const copy = { ...settings, branchCode: active, psPrinterUpdatedAt: serverTimestamp() };
    updateDevice(deviceId, copy).catch(() => {});
  }
  return outcomeOf(targets, await Promise.allSettled(writes));
}

function outcomeOf(
  branches: string[],
  results: PromiseSettledResult<void>[],
): { ok: boolean; message: string } {
  const failures = results.flatMap((result, index) =>
    result.status === "rejected" ? [{ branch: branches[index], reason: result.reason }] : [],
  );
  if (failures.some(({ reason }) => reason instanceof LateError)) {
    return {
      ok: true,
      message: "Saved on this device. The others get the printer settings once the connection is back.",
    };
  }
  const errors = failures
    .slice(0, 2)
    .map(({ branch, reason }) => `${branch}: ${messageOf(reason)}`)
    .join(" | ");
  const count = results.length - failures.length;
  if (count === 0) return { ok: false, message: `Failed shared printer save: ${errors}` };
  const saved = `Saved shared printer settings (${count} ${count === 1 && errors === "" ? "branch" : "branches"})`;
  return { ok: true, message: errors === "" ? saved : `${saved}. Some failed: ${errors}` };
}
