import { currentTime } from "../../base/clock";
import { createSignal } from "../../base/signal";
import { onStoreChange, readJson, readText, writeJson } from "../../base/store";
import { asRecord, joinNames } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import {
  askBranchSettings,
  type BranchSettings,
  changeBranchSettings,
  entries,
  followBranchSettings,
} from "../cloud/branch-settings";
import { getRestaurantContext } from "../identity/context";
import { createEditQueue, type Edit, EditRefused, hasEdit, type Saving } from "./edits/unsent";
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
  editOver,
  moveStockMark,
  type Renaming,
  type StockChange,
  type StockEdit,
  type StockPatch,
  stockOnTop,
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
  queue.begin();
  const hear = (settings: BranchSettings) => void keepNews(branch, settings);
  const endings = [
    followBranchSettings(branch, hear, { isNew: readText(key) === undefined }),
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
  // a change that has waited can be of another branch
  if (branch === getRestaurantContext().branch) take(settings);
}

let news = 0;

/** The branch's marks, and over them those of this device that are still on their way. */
async function keepNews(branch: string, settings: BranchSettings): Promise<void> {
  news++;
  const own = news;
  // a storage that hangs must not keep a till selling what is gone
  const edits = await withLimit(queue.missingIn(placeOf(branch), settings[OWN_EDITS]), 3 * SECOND).catch(
    () => [],
  );
  if (own !== news) return;
  const fields = Object.values(STOCK_FIELDS).map((field) => [field, settings[field] ?? {}]);
  keep(branch, edits.reduce(withEdit, Object.fromEntries(fields)));
}

const withEdit = (settings: Record<string, unknown>, edit: StockEdit) =>
  withPatch(settings, stockOnTop(settings, edit, currentTime()).patch);

/**
 * Marks things as sold out, or as there again. This device goes by it at once, also without a connection: then the cloud
 * hears of it later, and this answers "later". What the cloud refuses is taken back, and fails.
 */
export function saveStock(changes: readonly StockChange[]): Promise<Saving> {
  return savePatch((settings) => changeStock(settings, changes, currentTime()));
}

/** When something gets another name: what has sold out stays so, until the same moment. */
export function renameStockMark(renaming: Renaming): Promise<Saving> {
  return savePatch((settings) => moveStockMark(settings, renaming, currentTime()));
}

async function savePatch(change: (settings: Record<string, unknown>) => StockPatch): Promise<Saving> {
  const { branch } = getRestaurantContext();
  const before = readStockSettings(branch);
  const patch = change(before);
  if (Object.keys(patch).length === 0) return "saved";
  return queue.add(placeOf(branch), [editOver(before, patch)], () =>
    keep(branch, withPatch(readStockSettings(branch), patch)),
  );
}

/** The marks hold for all menus of the branch. */
const placeOf = (branch: string) => ({ branch, viewId: "" });

/** In the branch's settings: the last edit that they have of each device. */
const OWN_EDITS = "lastStockEdits";

const queue = createEditQueue<StockEdit>("stock", {
  title: "❌ A change of Out of Stock was not saved.",
  send,
  showAgain(edits) {
    for (const { place, change } of edits)
      keep(place.branch, withEdit(readStockSettings(place.branch), change));
  },
  async takeBack({ branch }) {
    await keepNews(branch, await askBranchSettings(branch));
  },
});

/** What was marked at another till since stays as it is there: an edit can have waited for days. */
async function send(edit: Edit<StockEdit>): Promise<void> {
  let disputed = new Map<string, boolean>();
  await changeBranchSettings(edit.place.branch, (settings) => {
    const onTop = stockOnTop(settings, edit.change, currentTime());
    disputed = onTop.disputed;
    if (edit.isTried && hasEdit(settings[OWN_EDITS], edit)) return undefined;
    const fields = Object.entries(onTop.patch).map(([field, marks]) => [field, entries(marks)]);
    return { ...Object.fromEntries(fields), [OWN_EDITS]: entries({ [edit.device]: edit.number }) };
  });
  if (disputed.size === 0) return;
  const stays = [...disputed].map(([name, isOut]) => `${name} stays ${isOut ? "out of stock" : "on sale"}`);
  throw new EditRefused(`Another till has changed it since: ${joinNames(stays)}.`);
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
