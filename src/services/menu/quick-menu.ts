import { currentTime } from "../../base/clock";
import { readNumber } from "../../base/money";
import { pause } from "../../base/pause";
import { keysWith, onStoreChange, withLock } from "../../base/store";
import { MINUTE } from "../../base/time";
import type { CloudRecord } from "../cloud/records";
import { BRAIN_PREFIX, noteUse } from "./copies";
import { menuPathFor, quickMenuMetaPathFor, readInPauses, readSoon } from "./documents";
import { brainEvents } from "./events";
import { type Place, placeOf } from "./place";
import {
  type BrainQuickMenu,
  holdQuickCopy,
  readQuickCopy,
  renewQuickCopy,
  storeQuickCopy,
} from "./quick-copies";
import { withSoundLists } from "./rules/cards/join";
import type { QuickCustomization, QuickItem, QuickMenuMeta } from "./rules/menu-types";
import { type QuickChange, type QuickRecords, withQuickChanges } from "./rules/quick/quick-changes";
import { sortQuickEntries } from "./rules/quick/quick-order";
import { stableSig, toMillis } from "./rules/signature";

/**
 * Quick views keep an item or a group of options a document, below the menu's own. The device has one copy of them all.
 * One window reads it from the cloud, the others take it from the store. Each part of that stands in a pause between
 * taps: a menu can have thousands of records.
 */

type Records = Pick<BrainQuickMenu, "items" | "customizations">;

/** The view of which this device has the newest menu. "main" only stands for none that was chosen. */
export function newestMenuHere(branch: string): string | undefined {
  const [begin, end] = [`${BRAIN_PREFIX}${branch}:`, ":m2QuickMenu"];
  const copies = keysWith(begin).flatMap((key) => {
    const viewId = key.slice(begin.length, -end.length);
    if (!key.endsWith(end) || viewId === "main") return [];
    return { viewId, savedAt: readQuickCopy(key)?.savedAt ?? 0 };
  });
  return copies.sort((one, other) => other.savedAt - one.savedAt)[0]?.viewId;
}

const m2QuickCacheKey = ({ branch, viewId }: Place) => `${BRAIN_PREFIX}${branch}:${viewId}:m2QuickMenu`;

export function getM2QuickMenu(wanted: Partial<Place> = {}): BrainQuickMenu | undefined {
  const key = m2QuickCacheKey(placeOf(wanted));
  const copy = readQuickCopy(key);
  if (!copy) missed.add(key);
  return copy;
}

/** Copies that this screen has asked for in vain. Whoever did shows no menu until it is told of one. */
const missed = new Set<string>();

/** Which copy this screen was told of last. */
const told = new Map<string, number>();

onStoreChange(BRAIN_PREFIX, ({ key = "", value, foreign }) => {
  if (foreign && value !== undefined && key.endsWith(":m2QuickMenu")) takeStored(key);
});

async function takeStored(key: string): Promise<void> {
  const isNew = await renewQuickCopy(key);
  const copy = readQuickCopy(key);
  if (copy && (isNew || missed.has(key))) tellOf(key, copy);
}

function tellOf(
  key: string,
  { branch, viewId, items, customizations, savedAt }: BrainQuickMenu,
  via: "refresh" | "edit" = "refresh",
): void {
  if (told.get(key) === savedAt) return;
  told.set(key, savedAt);
  missed.delete(key);
  const counts = { items: items.length, customizations: customizations.length };
  brainEvents.emit({ event: "m2_quick_updated", branch, viewId, ...counts, via });
}

/** This device has the changes from now on, whatever becomes of them in the cloud. */
export function showQuickChanges(place: Place, changes: readonly QuickChange[]): void {
  const key = m2QuickCacheKey(place);
  const copy = readQuickCopy(key);
  if (!copy) return;
  const next = { ...copy, ...inOrder(withQuickChanges(copy, changes), copy), savedAt: Date.now() };
  // two changes within a millisecond are two
  if (next.savedAt <= copy.savedAt) next.savedAt = copy.savedAt + 1;
  holdQuickCopy(key, next);
  tellOf(key, next, "edit");
  storeInTurn(key);
}

/** The same after a start, for what was shown before it and is not in the copy that it has found. */
export function showMissingChanges(place: Place, changes: readonly QuickChange[]): void {
  const copy = readQuickCopy(m2QuickCacheKey(place));
  if (copy && !hasSameRecords(copy, { ...copy, ...inOrder(withQuickChanges(copy, changes), copy) }))
    showQuickChanges(place, changes);
}

/** Takes the menu of a file. It holds until the cloud is asked again. Answers whether the device could store it. */
export function keepQuickMenu(place: Place, records: Records): Promise<boolean> {
  const key = m2QuickCacheKey(place);
  return withLock(key, async () => {
    const savedAt = Math.max(Date.now(), (readQuickCopy(key)?.savedAt ?? 0) + 1);
    const copy: BrainQuickMenu = { ...place, systemType: "m2", version: "", ...records, savedAt };
    holdQuickCopy(key, copy);
    tellOf(key, copy);
    return storeQuickCopy(key, copy);
  });
}

/** For who has shown what the cloud has refused. */
export async function readQuickMenuAnew(place: Place): Promise<void> {
  const key = m2QuickCacheKey(place);
  // only in its turn: another window may just be storing the cloud's version with the refused change over it
  await storeInTurn(key, { version: "" });
  await refreshM2QuickMenuFromFirestore(place);
}

/** After whatever is being stored or read. By then it may be a newer one. */
async function storeInTurn(key: string, fields?: Partial<BrainQuickMenu>): Promise<void> {
  await withLock(key, async () => {
    await takeStored(key);
    const newest = readQuickCopy(key);
    if (!newest) return;
    const copy = fields ? { ...newest, ...fields } : newest;
    holdQuickCopy(key, copy);
    await storeQuickCopy(key, copy);
  });
}

/**
 * Makes the copy the one that the cloud has. Answers in how many milliseconds to come back: while somebody is changing
 * many records, the old ones hold, so that nobody sells from half a menu; a device without any takes what is there. `news` is
 * what the cloud has just told of it.
 */
export function refreshM2QuickMenuFromFirestore(place: Place, news?: QuickMenuMeta): Promise<number> {
  const key = m2QuickCacheKey(place);
  noteUse(key);
  return withLock(key, async () => {
    let meta = news ?? (await readMeta(place));
    if (changingFor(meta) > 0) await takePart(key, place, meta);
    for (let isLast = false; changingFor(meta) === 0; isLast = true) {
      const version = versionOf(meta);
      if (version !== "" && (await isCurrent(key, version))) return 0;
      const { lastEdits } = meta;
      const records = await readRecords(place);
      meta = await readMeta(place);
      // what changed meanwhile may be in the items and not yet in the groups
      if (versionOf(meta) !== version && !isLast) continue;
      if (changingFor(meta) === 0)
        await keep(key, { ...place, systemType: "m2", version, ...records, savedAt: Date.now() }, lastEdits);
      break;
    }
    return changingFor(meta);
  });
}

async function takePart(key: string, place: Place, { lastEdits }: QuickMenuMeta): Promise<void> {
  await takeStored(key);
  if (readQuickCopy(key)) return;
  const records = await readRecords(place);
  if (records.items.length === 0) return;
  // without a version it is read again once the change is over
  await keep(key, { ...place, systemType: "m2", version: "", ...records, savedAt: Date.now() }, lastEdits);
}

async function readMeta(place: Place): Promise<QuickMenuMeta> {
  return (await readSoon(quickMenuMetaPathFor(place))).data() ?? {};
}

/** Clocks differ: the time of the cloud is part of it, as two tills can name the same one. */
function versionOf({ menuVersion, updatedAtMs, updatedAt }: QuickMenuMeta): string {
  const version = menuVersion || updatedAtMs;
  return version ? `${version}/${toMillis(updatedAt)}` : "";
}

/** Who began a change says until when it may take. It can be over before, so nobody comes back later than in a minute. */
function changingFor({ changingUntilMs }: QuickMenuMeta): number {
  return Math.min(MINUTE, Math.max(0, (readNumber(changingUntilMs) ?? 0) - currentTime()));
}

async function isCurrent(key: string, version: string): Promise<boolean> {
  await takeStored(key);
  return readQuickCopy(key)?.version === version;
}

async function readRecords(place: Place): Promise<Records> {
  const before = getM2QuickMenu(place);
  const [items = [], customizations = []] = await Promise.all(
    ["m2QuickItems", "m2QuickCustomizations"].map((name) => readInPauses(`${menuPathFor(place)}/${name}`)),
  );
  await pause(100);
  const read = {
    items: entriesOf<QuickItem>(items),
    customizations: entriesOf<QuickCustomization>(customizations).map(withSoundLists),
  };
  return inOrder(read, before);
}

function inOrder({ items, customizations }: QuickRecords, before?: QuickRecords): Records {
  return {
    items: sortQuickEntries([...items], before ? [...before.items] : []),
    customizations: sortQuickEntries([...customizations], before ? [...before.customizations] : []),
  };
}

function entriesOf<Entry>(records: CloudRecord[]): Entry[] {
  return records.map(({ id, fields }) => ({ ...fields, id }) as Entry);
}

async function keep(key: string, read: BrainQuickMenu, lastEdits: unknown): Promise<void> {
  await pause(100);
  const copy = await withOwnEdits(key, read, lastEdits);
  const before = readQuickCopy(key);
  // other screens take none that is older than theirs, and clocks are set back
  if (before) copy.savedAt = Math.max(copy.savedAt, before.savedAt + 1);
  if (copy.version === "" && before?.version === "" && hasSameRecords(before, copy)) return;
  holdQuickCopy(key, copy);
  tellOf(key, copy);
  await storeQuickCopy(key, copy);
}

/** What this device has changed lies over what the cloud had when it was read. */
async function withOwnEdits(key: string, read: BrainQuickMenu, lastEdits: unknown): Promise<BrainQuickMenu> {
  const { unsentQuickChanges } = await import("./edits/quick-records");
  for (;;) {
    const before = readQuickCopy(key);
    const changes = await unsentQuickChanges(read, lastEdits);
    // one more has come meanwhile
    if (readQuickCopy(key) !== before) continue;
    return changes.length > 0 ? { ...read, ...inOrder(withQuickChanges(read, changes), read) } : read;
  }
}

/** The texts are compared first: they are nearly always equal then, and take a tenth of the time. */
function hasSameRecords(before: Records, now: Records): boolean {
  const [one, other] = [before, now].map(({ items, customizations }) => [items, customizations]);
  return JSON.stringify(one) === JSON.stringify(other) || stableSig(one) === stableSig(other);
}
