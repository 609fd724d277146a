import { doc, serverTimestamp } from "firebase/firestore";
import { textOf, wordOf } from "../../base/text";
import { readTime } from "../../base/time";
import { changeTogether } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { refreshView } from "./configs";
import { menuPathFor, quickMenuMetaPathFor, readCollection, readDocument, viewPathFor } from "./documents";
import { chooseEditorView, cloudPlaceOf, getBranchSafe, getEditorView, type Place } from "./place";
import { createSafeDocumentId } from "./rules/document-id";
import type { SystemType } from "./rules/menu-types";

/** One of the branch's menus, as screens show it: the counter's, the kiosks', the one at the tables. */
export interface View {
  id: string;
  name: string;
  /** "m2" for a quick menu, "new_panel" for one of cards; empty where the branch decides. */
  systemType?: string;
}

/** As lists name it: "Lunch (lunch_2)". */
export function formatViewOptionLabel({ id, name }: View): string {
  return name === id ? id : `${name} (${id})`;
}

/** The newest first. Asks the cloud itself. */
export async function readViews(branch = getBranchSafe()): Promise<View[]> {
  const documents = await readCollection(`branches/${branch}/views`);
  const createdAt = new Map(documents.map((view) => [view.id, readTime(view.get("createdAt")) ?? 0]));
  return documents
    .map((view) => ({
      id: view.id,
      name: textOf(view.get("name")) || view.id,
      systemType: wordOf(view.get("systemType")),
    }))
    .sort((one, other) => createdAt.get(other.id)! - createdAt.get(one.id)!);
}

/** Those that New Order can open: the quick menus. */
export async function readOrderViews(branch = getBranchSafe()): Promise<View[]> {
  const [views, ofBranch] = await Promise.all([
    readViews(branch),
    readDocument(`branches/${branch}`).catch(() => undefined),
  ]);
  const usual = wordOf(ofBranch?.get("systemType"));
  return views.filter(({ systemType }) => (systemType || usual) === "m2");
}

/** Those that the menu editor lists. It is at the newest one until somebody chooses, and when its own is gone. */
export async function readEditorViews(branch = getBranchSafe()): Promise<View[]> {
  const views = (await readViews(branch)).filter(({ systemType }) => systemType === "new_panel");
  const isThere = views.some(({ id }) => id === getEditorView());
  if (!isThere && views[0]) chooseEditorView(views[0].id);
  return views;
}

export interface NewView {
  name: string;
  description?: string;
  systemType: SystemType;
}

export type AddedView =
  | { kind: "added"; id: string }
  /** The person says whether the new one takes its place. Its menu stays in either case. */
  | { kind: "taken"; id: string };

/**
 * Makes a view with an empty menu; its id comes from its name. A menu of the other kind never gives way: a card view named
 * "Main" would take the counter's menu away.
 */
export async function addView(
  { name, description = "", systemType }: NewView,
  { branch = getBranchSafe(), mayReplace = false } = {},
): Promise<AddedView> {
  const id = createSafeDocumentId(name);
  const place = cloudPlaceOf({ branch, viewId: id });
  const at = (path: string) => doc(getCloud().database, path);
  const added = await changeTogether(async (transaction): Promise<AddedView> => {
    const [view, menu, quickMenu, ofBranch] = await Promise.all(
      [viewPathFor(place), menuPathFor(place), quickMenuMetaPathFor(place), `branches/${branch}`].map(
        (path) => transaction.get(at(path)),
      ),
    );
    const usual = quickMenu!.exists() ? "m2" : wordOf(ofBranch!.get("systemType")) || "new_panel";
    const isThere = view!.exists() || quickMenu!.exists();
    if (isThere && (wordOf(view!.get("systemType")) || usual) !== systemType) {
      const other = textOf(view!.get("name")) || id;
      throw new Error(`"${other}" has this name already and is a menu of another kind. Choose another name.`);
    }
    if (isThere && !mayReplace) return { kind: "taken", id };
    const [createdAt, updatedAt] = [serverTimestamp(), serverTimestamp()];
    const about = { name: name.trim(), description: description.trim() };
    transaction.set(view!.ref, { ...about, systemType, createdAt, updatedAt, isDefault: false });
    // without a document it would show the menu that the branch had before it had views
    if (!menu!.exists()) {
      transaction.set(menu!.ref, { kioskMenuData: { categories: [] }, kioskSubmenus: {}, updatedAt });
    }
    return { kind: "added", id };
  });
  // which kind of menu it is has to be known before it is opened
  if (added.kind === "added") await refreshView(place).catch(() => undefined);
  return added;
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
