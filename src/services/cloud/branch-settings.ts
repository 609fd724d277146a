import { deleteField, doc, FieldPath, getDocFromCache, serverTimestamp, setDoc } from "firebase/firestore";
import { SECOND } from "../../base/time";
import { awaitAnswer, awaitWrite, changeTogether, MAY_NOT_SAVE } from "./branch";
import { getCloud } from "./client";
import { askOften, followDocument, followOwnCopy, readPastCopy } from "./follow";
import { type BranchSettings, branchSettingsPath } from "./rules/branch-settings";
import { isRefused } from "./rules/refused";

/**
 * The settings that a branch's devices share. Every room has fields of its own in them, and names only these when it
 * writes: all others stay as they are.
 */

export type { BranchSettings } from "./rules/branch-settings";

/**
 * What becomes of each named field. A value replaces the stored one whole, `undefined` takes the field away, and
 * `entries` changes single entries of a map.
 */
export type SettingsPatch = Record<string, unknown>;

/** For a map that several people fill at once: the entries that are not named stay, whoever has made them. */
export function entries(changes: Record<string, unknown>): Entries {
  return new Entries(changes);
}

class Entries {
  constructor(readonly changes: Record<string, unknown>) {}
}

/**
 * Hears the settings now and with each change, except while a change of this screen is on its way. Who has nothing to go by
 * until then says `isNew`: right after a start, and after an outage, the live channel takes its time.
 */
export function followBranchSettings(
  branch: string,
  take: (settings: BranchSettings) => void,
  { isNew = false } = {},
): () => void {
  const warn = (error: unknown) =>
    console.warn("[SETTINGS] The branch's settings cannot be followed:", error);
  let isHeard = false;
  let endAsking = () => {};
  const hear = (settings: BranchSettings) => {
    isHeard = true;
    endAsking();
    take(settings);
  };
  const ask = async () => {
    const { readRecord } = await import("./records");
    const settings = await readRecord(branchSettingsPath(branch));
    if (!isHeard) hear(settings ?? {});
  };
  if (isNew) endAsking = askOften(ask);
  const end = followDocument(branchSettingsPath(branch), (document) => hear(document.data() ?? {}), warn);
  return () => {
    isHeard = true;
    endAsking();
    end();
  };
}

/**
 * For a page on which somebody changes them: it shows them at once, also without a connection, and with what was changed
 * here. `isWaiting` says that the cloud has yet to take some of that.
 */
export function showBranchSettings(
  branch: string,
  take: (settings: BranchSettings, isWaiting: boolean) => void,
): () => void {
  return followOwnCopy(
    branchSettingsPath(branch),
    (document) => take(document.data() ?? {}, document.metadata.hasPendingWrites),
    (error) => console.warn("[SETTINGS] The branch's settings cannot be shown:", error),
  );
}

const LIMIT = 10 * SECOND;

/** The settings as the cloud has them, for what "none" would lead astray. Fails without its answer. */
export async function askBranchSettings(branch: string, limit = LIMIT): Promise<BranchSettings> {
  return (await awaitAnswer(readPastCopy(settingsOf(branch)), limit)).data() ?? {};
}

/** The settings as the cloud has them, else as this device last saw them. Fails when it never has. */
export function readBranchSettings(branch: string, limit = LIMIT): Promise<BranchSettings> {
  return askBranchSettings(branch, limit).catch(async (error) => {
    const copy = await getDocFromCache(settingsOf(branch)).catch(() => {
      throw error;
    });
    return copy.data() ?? {};
  });
}

/** Without a connection this fails with a sentence that says so, and the change is saved later all the same. */
export function saveBranchSettings(branch: string, patch: SettingsPatch): Promise<void> {
  const { data, mergeFields } = toWrite(patch);
  return awaitWrite(setDoc(settingsOf(branch), data, { mergeFields }).catch(inWords));
}

/**
 * For a change that depends on what is stored, such as one row of a list: `change` gets the settings as the cloud has
 * them, and answers nothing to leave them.
 */
export async function changeBranchSettings(
  branch: string,
  change: (settings: BranchSettings) => SettingsPatch | undefined,
): Promise<void> {
  const reference = settingsOf(branch);
  await changeTogether(async (transaction) => {
    const patch = change((await transaction.get(reference)).data() ?? {});
    if (!patch) return;
    const { data, mergeFields } = toWrite(patch);
    transaction.set(reference, data, { mergeFields });
  }).catch(inWords);
}

function inWords(error: unknown): never {
  if (!isRefused(error)) throw error;
  throw new Error(MAY_NOT_SAVE, { cause: error });
}

function settingsOf(branch: string) {
  return doc(getCloud().database, branchSettingsPath(branch));
}

/** Fields are named one by one, since a plain merge would bring back what was taken out of a map. */
function toWrite(patch: SettingsPatch): { data: Record<string, unknown>; mergeFields: FieldPath[] } {
  const mergeFields: FieldPath[] = [];
  const write = (value: unknown, ...path: string[]) => {
    mergeFields.push(new FieldPath(...path));
    return value === undefined ? deleteField() : value;
  };
  const data = Object.entries({ ...patch, updatedAt: serverTimestamp() }).map(([field, value]) => {
    if (!(value instanceof Entries)) return [field, write(value, field)];
    const changed = Object.entries(value.changes).map(([key, entry]) => [key, write(entry, field, key)]);
    return [field, Object.fromEntries(changed)];
  });
  return { data: Object.fromEntries(data), mergeFields };
}
