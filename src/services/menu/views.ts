import { type DocumentSnapshot, doc, serverTimestamp, type Transaction } from "firebase/firestore";
import { randomText } from "../../base/ids";
import { messageOf, naturalOrder, textOf, wordOf } from "../../base/text";
import { readTime } from "../../base/time";
import { isSoldOnline } from "../channels/rules/online-order";
import { awaitAnswer, changeTogether } from "../cloud/branch";
import { askBranchSettings } from "../cloud/branch-settings";
import { callFunction, getCloud } from "../cloud/client";
import { readRecords } from "../cloud/records";
import { isForGuests } from "../devices/binding";
import { refreshView } from "./configs";
import {
  menuPathFor,
  quickMenuMetaPathFor,
  READ_LIMIT,
  readDocument,
  readSoon,
  viewPathFor,
} from "./documents";
import { chooseEditorView, cloudPlaceOf, getBranchSafe, getEditorView, type Place } from "./place";
import { createSafeDocumentId } from "./rules/document-id";
import type { SystemType } from "./rules/menu-types";

/** One of the branch's menus, as screens show it: the counter's, the kiosks', the one at the tables. */
export interface View {
  id: string;
  name: string;
  /** "m2" for a quick menu, "new_panel" for one of cards; empty where the branch decides. */
  systemType?: string;
  isSoldOnline?: boolean;
}

/** As lists name it: "Lunch (lunch_2)". */
export function formatViewOptionLabel({ id, name }: View): string {
  return name === id ? id : `${name} (${id})`;
}

/** More than any branch has. */
const MOST = 1_000;

/** The newest first. Asks the cloud itself. */
export async function readViews(branch = getBranchSafe()): Promise<View[]> {
  const views = await awaitAnswer(readRecords(`branches/${branch}/views`, MOST), READ_LIMIT);
  const createdAt = new Map(views.map(({ id, fields }) => [id, readTime(fields.createdAt) ?? 0]));
  return views
    .map(({ id, fields }) => ({
      id,
      name: textOf(fields.name) || id,
      systemType: wordOf(fields.systemType),
      isSoldOnline: isSoldOnline(fields),
    }))
    .sort(
      (one, other) => createdAt.get(other.id)! - createdAt.get(one.id)! || naturalOrder(one.id, other.id),
    );
}

/** Those that New Order can open: the quick menus. */
export async function readOrderViews(branch = getBranchSafe()): Promise<View[]> {
  const [views, ofBranch] = await Promise.all([
    readViews(branch),
    readSoon(`branches/${branch}`).catch(() => undefined),
  ]);
  const usual = wordOf(ofBranch?.get("systemType"));
  return views.filter(({ systemType }) => (systemType || usual) === "m2");
}

/**
 * Those that the menu editor lists. It is at the newest one until somebody chooses, and when its own is gone. Where guests
 * stand it is the one of the kiosks: the newest may be half made.
 */
export async function readEditorViews(branch = getBranchSafe()): Promise<View[]> {
  const views = (await readViews(branch)).filter(({ systemType }) => systemType === "new_panel");
  if (views.some(({ id }) => id === getEditorView())) return views;
  const { kioskViewId } = isForGuests() ? await askBranchSettings(branch) : {};
  const first = views.find(({ id }) => id === kioskViewId) ?? views[0];
  if (first) chooseEditorView(first.id);
  return views;
}

interface NewView {
  name: string;
  description?: string;
  systemType: SystemType;
}

export type AddedView =
  | { kind: "added"; id: string }
  /** The person says whether the new one takes its place. Its menu stays in either case. */
  | { kind: "taken"; id: string };

interface AddOptions {
  branch?: string;
  /** Somebody has said that it may take the place of the one with its name. */
  mayReplace?: boolean;
  /** When its form was opened. A name without Latin letters gets its id from that, the same at each try. */
  madeAt?: number;
}

const thisPage = randomText(6);

/** Stands in the view that a form has made. After a lost answer the next try knows it from one that somebody else has made. */
const formOf = ({ madeAt }: AddOptions) => (madeAt === undefined ? {} : { formId: `${madeAt}_${thisPage}` });

/** How it ends where a view stands already; nothing where it is still to be made. */
function endAt({ view, isThere }: Found, place: Place, options: AddOptions): AddedView | undefined {
  if (!isThere || options.mayReplace) return undefined;
  const { formId } = formOf(options);
  const isOwn = formId !== undefined && view.get("formId") === formId;
  // what its own has got since then stays
  return { kind: isOwn ? "added" : "taken", id: place.viewId };
}

/**
 * Makes a view with an empty menu; its id comes from its name. A menu of the other kind never gives way: a card view named
 * "Main" would take the counter's menu away.
 */
export async function addView(view: NewView, options: AddOptions = {}): Promise<AddedView> {
  const place = placeOfNew(view, options);
  const added = await changeTogether((transaction) => writeView(transaction, place, view, options));
  // which kind of menu it is has to be known before it is opened
  if (added.kind === "added") await refreshView(place).catch(() => undefined);
  return added;
}

/** Makes a second view with the same menu. The one whose place it takes keeps what else it has, such as its hours. */
export async function cloneView(source: Place, name: string, options: AddOptions = {}): Promise<AddedView> {
  const { branch, viewId } = cloudPlaceOf(source);
  const from = await readDocument(viewPathFor({ branch, viewId }));
  const systemType = wordOf(from.get("systemType")) === "m2" ? "m2" : "new_panel";
  const view = { name, description: textOf(from.get("description")), systemType } as const;
  const place = placeOfNew(view, { ...options, branch });
  const found = await changeTogether((transaction) => findView(transaction, place, view));
  const added = endAt(found, place, options) ?? (await copy());
  if (added.kind === "added") await refreshView(place).catch(() => undefined);
  return added;

  async function copy(): Promise<AddedView> {
    // first: a view without a menu would sell the one that the branch had before it had views
    const request = { branchCode: branch, sourceViewId: viewId, targetViewId: place.viewId };
    const { ok } = await callFunction("cloneViewMenu", request).catch(
      failWith("Failed to clone menu data: "),
    );
    if (ok !== true) throw new Error("Failed to clone menu data: Unexpected response");
    return changeTogether((transaction) =>
      writeView(transaction, place, view, { ...options, mayReplace: true, merge: true }),
    ).catch(failWith("Failed to create view doc: "));
  }
}

/** Says which of the steps it was. */
const failWith = (step: string) => (cause: unknown) => {
  throw new Error(step + messageOf(cause), { cause });
};

const placeOfNew = ({ name }: NewView, { branch, madeAt }: AddOptions) =>
  cloudPlaceOf({ branch, viewId: createSafeDocumentId(name, madeAt) });

/** What stands where a new view is to be. Fails for a menu of another kind. */
async function findView(transaction: Transaction, place: Place, { systemType }: NewView): Promise<Found> {
  const read = (path: string) => transaction.get(doc(getCloud().database, path));
  const [view, menu, quickMenu, ofBranch] = await Promise.all([
    read(viewPathFor(place)),
    read(menuPathFor(place)),
    read(quickMenuMetaPathFor(place)),
    read(`branches/${place.branch}`),
  ]);
  // opening hours alone are no view yet
  const isView =
    [view.get("name"), view.get("systemType")].some((word) => textOf(word) !== "") || menu.exists();
  const isThere = (view.exists() && isView) || quickMenu.exists();
  const usual = quickMenu.exists() ? "m2" : wordOf(ofBranch.get("systemType")) || "new_panel";
  if (isThere && (wordOf(view.get("systemType")) || usual) !== systemType) {
    const other = textOf(view.get("name")) || place.viewId;
    throw new Error(
      `"${other}" has the ID "${place.viewId}" already and is a menu of another kind. Choose another name.`,
    );
  }
  return { view, menu, isThere };
}

interface Found {
  view: DocumentSnapshot;
  menu: DocumentSnapshot;
  isThere: boolean;
}

async function writeView(
  transaction: Transaction,
  place: Place,
  newView: NewView,
  { merge = false, ...options }: AddOptions & { merge?: boolean },
): Promise<AddedView> {
  const id = place.viewId;
  const found = await findView(transaction, place, newView);
  const end = endAt(found, place, options);
  if (end) return end;
  const { view, menu } = found;
  const { name, description = "", systemType } = newView;
  const times = { createdAt: serverTimestamp(), updatedAt: serverTimestamp() };
  const about = { name: name.trim(), description: description.trim(), systemType, isDefault: false };
  const keeps = merge || (view.exists() && !found.isThere);
  transaction.set(view.ref, { ...about, ...times, ...formOf(options) }, { merge: keeps });
  // without a document it would show the menu that the branch had before it had views
  if (!menu.exists() && !merge) {
    const { updatedAt } = times;
    transaction.set(menu.ref, { kioskMenuData: { categories: [] }, kioskSubmenus: {}, updatedAt });
  }
  return { kind: "added", id };
}

/** Its id stays. */
export async function renameView(place: Place, name: string): Promise<void> {
  const reference = doc(getCloud().database, viewPathFor(cloudPlaceOf(place)));
  await changeTogether(async (transaction) => {
    const view = await transaction.get(reference);
    if (!view.exists()) throw new Error("This view is gone: somebody has deleted it.");
    transaction.update(reference, { name: name.trim(), updatedAt: serverTimestamp() });
  });
}
