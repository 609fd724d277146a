import { doc, serverTimestamp } from "firebase/firestore";
import type { DocumentSnapshot } from "firebase/firestore/lite";
import { textOf } from "../../base/text";
import { changeTogether } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { followOwnCopy } from "../cloud/follow";
import { branchOfDevice } from "../devices/binding";
import { takeOver } from "./copies";
import { readSoon, viewPathFor, writeFields } from "./documents";
import { brainEvents, type Via } from "./events";
import { getViewLayout, takeLayout } from "./layouts";
import {
  type BrainBranchConfig,
  type BrainDeviceConfig,
  type BrainViewConfig,
  branchConfigCacheKey,
  cloudPlaceOf,
  deviceConfigCacheKey,
  getCachedViewConfig,
  getDeviceIdSafe,
  type Place,
  viewConfigCacheKey,
} from "./place";

/** What the documents of the branch, the view and the device say about how the menu is shown. */

/** Fails when the view's document cannot be read. The other two only fill in what that leaves open. */
export async function refreshConfigs(place: Place, via: Via = "refresh"): Promise<void> {
  const others = Promise.allSettled([refreshBranch(place.branch, via), refreshDevice(place.branch, via)]);
  await refreshView(place, via);
  await others;
}

async function refreshBranch(branch: string, via: Via): Promise<void> {
  const document = await readSoon(`branches/${branch}`);
  const config: BrainBranchConfig = { branch, exists: document.exists(), ...commonFields(document) };
  keepBranchConfig(config, via);
}

export function keepBranchConfig(config: BrainBranchConfig, via: Via): void {
  const { branch, exists, systemType } = config;
  if (!takeOver(branchConfigCacheKey(branch), config)) return;
  brainEvents.emit({ event: "branch_config_updated", branch, exists, systemType, via });
}

/** What has come while it was read is newer: then it is read once more. */
export async function refreshView(place: Place, via: Via = "refresh"): Promise<void> {
  const copies = () => [getCachedViewConfig(place), getViewLayout(place)];
  for (let tries = 0; tries < 3; tries++) {
    const before = copies();
    const document = await readSoon(viewPathFor(place));
    if (copies().every((copy, at) => copy === before[at])) {
      await takeView(place, document, via);
      return;
    }
  }
}

/** The view's document also has its layout. */
export async function takeView(place: Place, document: DocumentSnapshot, via: Via): Promise<void> {
  const { withOwnRequirements } = await import("./edits/required-levels");
  const required = await withOwnRequirements(place, document);
  const config: BrainViewConfig = {
    ...place,
    exists: document.exists(),
    // a dish always needs its first level
    m2RequiredLevels: Array.isArray(required) ? required.filter((level) => level !== "level1") : undefined,
    ...commonFields(document),
  };
  keepViewConfig(config, via);
  await takeLayout(place, document, via);
}

export function keepViewConfig(config: BrainViewConfig, via: Via): void {
  const { branch, viewId, exists, systemType } = config;
  if (!takeOver(viewConfigCacheKey(config), config)) return;
  brainEvents.emit({ event: "view_config_updated", branch, viewId, exists, systemType, via });
}

/** A device that the cloud no longer knows, or knows in another branch, keeps what it had. */
async function refreshDevice(branch: string, via: Via): Promise<void> {
  const deviceId = getDeviceIdSafe();
  if (deviceId === "") return;
  let source: BrainDeviceConfig["source"] = "branch";
  let document = await readSoon(`branches/${branch}/devices/${deviceId}`);
  if (!document.exists()) {
    source = "legacy";
    document = await readSoon(`devices/${deviceId}`);
    if (branchOfDevice(document.data() ?? {}) !== branch) return;
  }
  const viewId = textOf(document.get("viewId")) || undefined;
  const config: BrainDeviceConfig = { branch, deviceId, source, viewId, ...commonFields(document) };
  if (!takeOver(deviceConfigCacheKey(branch, deviceId), config)) return;
  brainEvents.emit({ event: "device_config_updated", branch, deviceId, viewId, source, via });
}

function commonFields(document: DocumentSnapshot) {
  const systemType = textOf(document.get("systemType")) || undefined;
  return { systemType, updatedAt: document.get("updatedAt"), savedAt: Date.now() };
}

/** Hears a view's document as this device knows it, with what was changed here. A change is made over that. */
export function followView(
  place: Place,
  take: (view: Record<string, unknown>) => void,
  failed: (error: unknown) => void,
): () => void {
  return followOwnCopy(viewPathFor(place), (document) => take(document.data() ?? {}), failed);
}

interface ViewPatch extends Partial<Place> {
  patch: object;
  /** Joins records inside the patch with those that are there; without it each field is replaced whole. */
  merge?: boolean;
}

/** Changes fields of a view's document. What is cached of it is current when this ends. */
export async function saveViewConfig({ patch, merge = true, ...wanted }: ViewPatch): Promise<void> {
  const place = cloudPlaceOf(wanted);
  await writeFields(viewPathFor(place), patch, merge);
  // it is saved; the next poll looks again
  await refreshView(place).catch(() => undefined);
}

interface ViewChange {
  place: Place;
  /** What it writes over the view as the cloud has it by then, joined with the records that are there. */
  fieldsOf(view: Record<string, unknown>): object;
}

/**
 * Changes several views, or none of them. For what must not undo a newer change by coming late: without the cloud nothing
 * changes, now or later.
 */
export async function changeViews(changes: readonly ViewChange[]): Promise<void> {
  const { database } = getCloud();
  await changeTogether(async (transaction) => {
    const found = await Promise.all(
      changes.map(({ place }) => transaction.get(doc(database, viewPathFor(place)))),
    );
    for (const [at, view] of found.entries()) {
      const fields = changes[at]!.fieldsOf(view.data() ?? {});
      transaction.set(view.ref, { ...fields, updatedAt: serverTimestamp() }, { merge: true });
    }
  });
  // they are saved; the next poll looks again
  await Promise.allSettled(changes.map(({ place }) => refreshView(place)));
}
