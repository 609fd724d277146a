import { currentTime } from "../../base/clock";
import { createSignal } from "../../base/signal";
import { onStoreChange, readJson, readText, writeJson } from "../../base/store";
import { asRecord, messageOf } from "../../base/text";
import { MINUTE } from "../../base/time";
import { showToast } from "../../ui/overlays/toast";
import { UnsentWrite } from "../cloud/branch";
import { entries, followBranchSettings, saveBranchSettings } from "../cloud/branch-settings";
import { getRestaurantContext } from "../identity/context";
import {
  findMark,
  NO_MARKS,
  nextEndOf,
  readStockMarks,
  STOCK_FIELDS,
  type StockedThing,
  type StockMark,
  type StockMarks,
} from "./rules/stock/out-of-stock";
import {
  changeStock,
  moveStockMark,
  type Renaming,
  type StockChange,
  type StockPatch,
  undoOf,
  withPatch,
} from "./rules/stock/stock-changes";

/**
 * What the branch has run out of, as this device last heard it. It answers at once, follows the branch live, and keeps
 * what it knows while the cloud cannot be read: a till without a network must not sell what is gone.
 */

/** Fires when something has run out or is there again, also when a mark ends by itself. */
export const stockChanged = createSignal();

const copyKey = (branch: string) => `ps:oos:all:v1:${branch}`;

/** Copies for which the device had no room: what is shown from them must also be there to be changed. */
const unstored = new Map<string, Record<string, unknown>>();

let marks: StockMarks = NO_MARKS;
const UNMARKED = JSON.stringify(NO_MARKS);
let known = "";
/** By what was asked, until the marks change. */
const answers = new Map<string, boolean>();
let ending: ReturnType<typeof setTimeout> | undefined;

/** Asked for each card at each drawing, and on most days there is no mark. */
export function isOutOfStock(thing: StockedThing): boolean {
  if (known === UNMARKED) return false;
  const question = `${thing.kind}\n${thing.id}\n${thing.title}\n${thing.prep}`;
  const answer = answers.get(question) ?? findStockMark(thing) !== undefined;
  answers.set(question, answer);
  return answer;
}

/** By which it cannot be had: its own, or that of something it is made of. */
export function findStockMark(thing: StockedThing): StockMark | undefined {
  return findMark(marks, thing, currentTime());
}

export function followStock(branch: string): () => void {
  const key = copyKey(branch);
  take(readStockSettings(branch));
  const endings = [
    followBranchSettings(
      branch,
      (settings) => {
        const fields = Object.values(STOCK_FIELDS).map((field) => [field, settings[field] ?? {}]);
        keep(branch, Object.fromEntries(fields));
      },
      { isNew: readText(key) === undefined },
    ),
    // another window of this device may have marked something while the cloud was away
    onStoreChange(key, ({ foreign }) => {
      if (!foreign) return;
      unstored.delete(key);
      take(readStockSettings(branch));
    }),
    () => clearTimeout(ending),
  ];
  return () => {
    for (const end of endings) end();
  };
}

/** As the branch's settings have them, for who changes them. */
export function readStockSettings(branch: string): Record<string, unknown> {
  const key = copyKey(branch);
  return unstored.get(key) ?? readJson(key, asRecord) ?? {};
}

function keep(branch: string, settings: Record<string, unknown>): void {
  const key = copyKey(branch);
  if (writeJson(key, settings) === "stored") unstored.delete(key);
  else unstored.set(key, settings);
  take(settings);
}

/**
 * Marks things as sold out, or as there again. This device goes by it at once, also without a connection: then the cloud
 * hears of it later, and this answers "later". What the cloud refuses is taken back, and fails.
 */
export function saveStock(changes: readonly StockChange[]): Promise<"saved" | "later"> {
  return savePatch((settings) => changeStock(settings, changes, currentTime()));
}

/** When something gets another name: what has sold out stays so, until the same moment. */
export function renameStockMark(renaming: Renaming): Promise<"saved" | "later"> {
  return savePatch((settings) => moveStockMark(settings, renaming, currentTime()));
}

async function savePatch(
  change: (settings: Record<string, unknown>) => StockPatch,
): Promise<"saved" | "later"> {
  const { branch } = getRestaurantContext();
  const before = readStockSettings(branch);
  const patch = change(before);
  if (Object.keys(patch).length === 0) return "saved";
  keep(branch, withPatch(before, patch));
  try {
    await saveBranchSettings(
      branch,
      Object.fromEntries(Object.entries(patch).map(([field, marks]) => [field, entries(marks)])),
    );
    return "saved";
  } catch (error) {
    if (error instanceof UnsentWrite) {
      error.end.catch((reason) =>
        showToast(`❌ What is out of stock was not saved after all. ${messageOf(reason)}`, "error", {
          ttlMs: -1,
        }),
      );
      return "later";
    }
    // something else may have been marked while the cloud thought about it
    const now = readStockSettings(branch);
    keep(branch, withPatch(now, undoOf(patch, before, now)));
    throw error;
  }
}

function take(settings: Record<string, unknown>): void {
  marks = readStockMarks(settings, currentTime());
  const now = JSON.stringify(marks);
  if (now !== known) {
    known = now;
    answers.clear();
    stockChanged.emit();
  }
  clearTimeout(ending);
  const end = nextEndOf(marks);
  // timers stand still while a till sleeps: one for the whole time would sell nothing of it next morning either
  if (end !== undefined) {
    ending = setTimeout(() => take(settings), Math.min(MINUTE, Math.max(250, end - currentTime())));
  }
}
