import { serverTimestamp } from "firebase/firestore";
import { ifFree } from "../../base/store";
import { messageOf, recordOf, textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { askConfirm } from "../../ui/overlays/dialog";
import {
  askBranchSettings,
  type BranchSettings,
  changeBranchSettings,
  followBranchSettings,
} from "../cloud/branch-settings";
import { isLikelyTransientNetworkError } from "../cloud/rules/connection";
import { getStoredDeviceId } from "../devices/binding";
import { updateDevice } from "../devices/registry";
import { findHomeBranch } from "../identity/context";
import { loadSetting, storeSetting } from "./settings-store";
import { shareOwnPrinter } from "./share-own-printer";
import {
  buildBranchSettingsFirestorePayload,
  contentOf,
  keepCounterPrinters,
  takeOver,
} from "./shared-settings";

/**
 * The devices of a branch share their printers: each takes over what the others save. A save goes out only on the
 * settings that it was made from. When another device was faster, the person decides.
 */

const WRITTEN_AT = "psPrinterSharedUpdatedAt";
const SHARING = "zel:printer:sharing:v1";

/** Kept through reloads, since a save can wait for the connection for days. */
interface Sharing {
  /** The content that the branch had when this device last heard of it, then what this device has sent since. */
  known: string[];
  /** The branches that a save has not reached yet. */
  waiting: string[];
  /** What these have from other devices, and somebody has decided to replace. */
  overruled: string[];
}

function loadSharing(): Sharing {
  const { known, waiting, overruled } = recordOf(loadSetting(SHARING));
  const texts = (list: unknown) => (Array.isArray(list) ? list.map(textOf) : []);
  return { known: texts(known), waiting: texts(waiting), overruled: texts(overruled) };
}

function changeSharing(change: Partial<Sharing>): void {
  storeSetting(SHARING, { ...loadSharing(), ...change }, "what the branch knows of the printers");
}

function stopWaiting(branches: string[]): void {
  const waiting = loadSharing().waiting.filter((code) => !branches.includes(code));
  changeSharing(waiting.length > 0 ? { waiting } : { waiting, overruled: [] });
}

/** Whether this screen knows what the branch has. The first news after a start is taken over in any case. */
let isInStep = false;

/**
 * Takes over what the branch's document holds, unless this device's settings wait to be saved there. Gives the number of
 * settings that changed hands.
 */
export function applyBranchSettingsFromCloud(document: BranchSettings): number {
  const content = contentOf(document);
  const { known, waiting } = loadSharing();
  if (waiting.includes(findHomeBranch() ?? "")) return 0;
  if (isInStep && known.includes(content)) {
    // this device's own save comes back: by now somebody may have changed something here
    changeSharing({ known: known.slice(known.indexOf(content)) });
    return 0;
  }
  const { count, isWhole } = takeOver(document);
  // what the device could not store is tried again with the next news
  isInStep = isWhole;
  if (isWhole) changeSharing({ known: [content] });
  return count;
}

let latest: BranchSettings = {};
let stopFollowing = () => {};
let tellChange: (document: BranchSettings, applied: number) => void = () => {};

/** Keeps this device's printers as the branch has them. A new call ends the one before. */
export function subscribeBranchSettingsFromCloud(branch: string, onChange = tellChange): () => void {
  stopFollowing();
  tellChange = onChange;
  const endFollowing = followBranchSettings(branch, async (document) => {
    latest = document;
    // the news says that there is a connection again
    await catchUp(branch);
    hear(latest);
    void shareOwnPrinter(branch, latest);
  });
  stopFollowing = () => {
    clearTimeout(nextTry);
    endFollowing();
  };
  return stopFollowing;
}

const RETRY_AFTER = 10 * SECOND;
let nextTry: ReturnType<typeof setTimeout> | undefined;

async function catchUp(branch: string): Promise<void> {
  if (loadSharing().waiting.length > 0) await inTurn(() => sendWaiting(branch));
  tryAgainLater(branch);
}

/** Until the cloud has what waits: news may not come for hours, and a short outage brings none at all. */
function tryAgainLater(branch: string): void {
  clearTimeout(nextTry);
  if (loadSharing().waiting.length > 0) nextTry = setTimeout(() => catchUp(branch), RETRY_AFTER);
}

function hear(document: BranchSettings): void {
  const count = applyBranchSettingsFromCloud(document);
  if (count > 0) tellChange(document, count);
}

/** Brings back what the branch has, whatever became of it on this device. What waits to be saved there stays. */
export async function takeBranchPrinters(branch: string): Promise<void> {
  const settings = await askBranchSettings(branch);
  if (loadSharing().waiting.length > 0) return;
  isInStep = false;
  hear(settings);
}

interface Outcome {
  ok: boolean;
  message: string;
}

/** Shares this device's printers with the given branches of the restaurant. */
export async function writeBranchSettingsToCloud({
  branch,
  branches = [],
}: {
  branch: string;
  branches?: string[];
}): Promise<Outcome> {
  const active = branch.trim();
  if (active === "") return { ok: false, message: "Missing branch" };
  const targets = [...new Set([active, ...branches.map((code) => code.trim())])].filter(Boolean);
  // also what has waited so far: it holds the same printers
  changeSharing({ waiting: [...new Set([...loadSharing().waiting, ...targets])] });
  // the other branches get these printers whatever they had
  const outcome = await inTurn(() => send(active, targets, (code) => code !== active));
  tryAgainLater(active);
  return outcome;
}

/**
 * For a counter whose own printer was set up or changed: the day on which its computer is replaced, the branch has it. Where
 * nobody has saved any printers yet, those of this device become the branch's.
 */
export async function saveCounterPrinter(branch: string): Promise<void> {
  const settings = await askBranchSettings(branch).catch(() => undefined);
  if (settings && contentOf(settings) === "") await writeBranchSettingsToCloud({ branch });
  await shareOwnPrinter(branch);
}

async function sendWaiting(branch: string): Promise<void> {
  const { waiting } = loadSharing();
  if (waiting.length > 0) await send(branch, waiting, () => false);
}

let lastTurn: Promise<unknown> = Promise.resolve();

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = lastTurn.then(work);
  lastTurn = turn.catch(() => {});
  return turn;
}

/** `mayReplace` names the branches whose settings may go, whoever has made them. */
async function send(
  active: string,
  targets: string[],
  mayReplace: (code: string) => boolean,
): Promise<Outcome> {
  const settings = buildBranchSettingsFirestorePayload();
  const content = contentOf(settings);
  // before it is sent, as the answer can get lost
  const { known, overruled } = loadSharing();
  changeSharing({ known: [...new Set([...known, content])] });
  const replaceable = ["", ...known, content, ...overruled];
  const changed = new Map<string, string>();
  let before = "";
  const results = await Promise.allSettled(
    targets.map((code) =>
      changeBranchSettings(code, (stored) => {
        const there = contentOf(stored);
        const isFree = mayReplace(code) || replaceable.includes(there);
        if (code === active) before = there;
        if (isFree) changed.delete(code);
        else changed.set(code, there);
        return isFree
          ? { ...keepCounterPrinters(settings, stored), [WRITTEN_AT]: serverTimestamp() }
          : undefined;
      }),
    ),
  );
  const failures = results.flatMap((result, index) =>
    result.status === "rejected" ? [{ branch: targets[index]!, reason: result.reason }] : [],
  );
  const unanswered = failures.filter(({ reason }) => isLikelyTransientNetworkError(reason));
  const open = [...changed.keys(), ...unanswered.map(({ branch }) => branch)];
  const settled = targets.filter((code) => !open.includes(code));
  stopWaiting(settled);
  if (settled.includes(active)) {
    isInStep = true;
    // news of what was there before can still come
    changeSharing({ known: [before, content] });
  }
  if (changed.size > 0) return decide(active, changed);

  const deviceId = getStoredDeviceId();
  if (deviceId !== "") {
    // a copy for those who look there; nothing depends on it
    const copy = { ...settings, branchCode: active, psPrinterUpdatedAt: serverTimestamp() };
    updateDevice(deviceId, copy).catch(() => {});
  }
  // a full device could not keep it for later
  if (unanswered.some(({ branch }) => loadSharing().waiting.includes(branch))) {
    return {
      ok: true,
      message: "Saved on this device. The others get the printer settings once the connection is back.",
    };
  }
  return outcomeOf(targets.length, failures);
}

/** `changed` has what the branches hold from other devices. One window of this device asks. */
async function decide(active: string, changed: Map<string, string>): Promise<Outcome> {
  const codes = [...changed.keys()];
  let mayReplace = undefined as boolean | undefined;
  await ifFree("whosePrinters", async () => {
    // another window may have had the answer since this one looked
    const { waiting, overruled } = loadSharing();
    if (!codes.some((code) => waiting.includes(code) && !overruled.includes(changed.get(code)!))) return;
    mayReplace = await askWhose(codes.every((code) => code === active) ? "this branch" : codes.join(", "));
    // kept, as the connection can break before the answer has taken effect
    if (mayReplace) changeSharing({ overruled: [...loadSharing().overruled, ...changed.values()] });
    else stopWaiting(codes);
  });
  if (mayReplace === undefined) {
    return {
      ok: true,
      message: "Saved on this device. Another window of it asks whose printer settings are to hold.",
    };
  }
  if (mayReplace) return send(active, codes, () => false);
  if (codes.includes(active)) {
    // else the next news brings them
    isInStep = false;
    await takeBranchPrinters(active).catch(() => {});
  }
  return { ok: false, message: "The printer settings of the other device hold." };
}

function askWhose(where: string): Promise<boolean> {
  return askConfirm({
    title: "Two devices have changed the printers",
    message: `Another device has changed the printers of ${where} since this one last heard of them. Whose settings are to hold?`,
    confirmLabel: "This device's",
    cancelLabel: "The other one's",
    dangerous: true,
    mustChoose: true,
  });
}

function outcomeOf(tried: number, failures: { branch: string; reason: unknown }[]): Outcome {
  const errors = failures
    .slice(0, 2)
    .map(({ branch, reason }) => `${branch}: ${messageOf(reason)}`)
    .join(" | ");
  const count = tried - failures.length;
  if (count === 0) return { ok: false, message: `Failed shared printer save: ${errors}` };
  const saved = `Saved shared printer settings (${count} ${count === 1 && errors === "" ? "branch" : "branches"})`;
  return { ok: true, message: errors === "" ? saved : `${saved}. Some failed: ${errors}` };
}
