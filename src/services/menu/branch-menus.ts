import { doc, serverTimestamp } from "firebase/firestore";
import { changeTogether } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { getRestaurantContext } from "../identity/context";
import { legacyMenuPathFor, menuPathFor, readCollection, readDocument, readInPauses } from "./documents";
import { saveQuickChanges } from "./edits/quick-records";
import { getMenuState } from "./menus";
import { getM2QuickMenu } from "./quick-menu";
import type { QuickChange } from "./rules/quick/quick-changes";
import { type MenuDocument, renamePrepIn } from "./rules/stock/stock-list";
import { readViews, type View } from "./views";

/** All menus of a branch at once, for what concerns every one of them. */
interface BranchMenus {
  /** How many there are, with those that are empty or could not be read. */
  views: number;
  /** By their ids. */
  names: ReadonlyMap<string, string>;
  documents: MenuDocument[];
  /** The names of those that could not be read. */
  missing: string[];
}

/** Fails when the cloud cannot say which menus there are. */
export async function readBranchMenus(): Promise<BranchMenus> {
  const { branch } = getRestaurantContext();
  const views = await readViews(branch);
  const read = await Promise.allSettled(views.map((view) => readMenu(branch, view)));
  const missing = views.filter((_, at) => read[at]!.status === "rejected").map(({ name }) => name);
  const older = await readDocument(legacyMenuPathFor(branch)).catch(() => {
    missing.push("the older menu");
    return undefined;
  });
  return {
    views: views.length,
    missing,
    names: new Map(views.map(({ id, name }) => [id, name])),
    documents: [
      ...read.flatMap((menu) => (menu.status === "fulfilled" ? menu.value : [])),
      ...(older?.exists()
        ? [{ path: older.ref.path, kind: "older" as const, id: older.id, fields: older.data() }]
        : []),
    ],
  };
}

/** The menu that this counter sells from, as the device has it: nobody has to wait for the others to find a dish. */
export function readMenusOnDevice(): MenuDocument[] {
  const { sourcePath: path = "", raw: fields = {} } = getMenuState() ?? {};
  const { items = [], customizations = [] } = getM2QuickMenu() ?? {};
  const quick = (kind: MenuDocument["kind"]) => (record: { id: string }) => {
    return { path, kind, id: record.id, fields: { ...record } };
  };
  return [
    { path, kind: "menu", id: "menustate", fields: { ...fields } },
    ...items.map(quick("quickItem")),
    ...customizations.map(quick("quickGroup")),
  ];
}

/** A whole menu: one failed read ends it. */
export async function readMenu(branch: string, { id: viewId }: Pick<View, "id">): Promise<MenuDocument[]> {
  const menu = menuPathFor({ branch, viewId });
  const records = async (name: string, kind: MenuDocument["kind"]) =>
    (await readInPauses(`${menu}/${name}`)).map(({ id, fields }): MenuDocument => {
      return { path: `${menu}/${name}/${id}`, kind, id, fields: { id, ...fields } };
    });
  const [beside, items, groups] = await Promise.all([
    readCollection(menu.slice(0, menu.lastIndexOf("/"))),
    records("m2QuickItems", "quickItem"),
    records("m2QuickCustomizations", "quickGroup"),
  ]);
  return [
    ...beside
      .filter(({ ref, id }) => ref.path === menu || id.startsWith("sub__"))
      .map((document): MenuDocument => {
        const kind = document.ref.path === menu ? "menu" : "submenu";
        return { path: document.ref.path, kind, id: document.id, fields: document.data() };
      }),
    ...items,
    ...groups,
  ];
}

interface PrepRenaming {
  values: number;
  documents: number;
  /** Menus that get the name once the connection is back. */
  later: string[];
  /** Menus that keep the old one, until the same is done once more. */
  failed: string[];
}

/**
 * Gives a preparation another name in all menus, unless one cannot be read. `begin` ends before the first gets it. One that the
 * cloud does not take at once holds up no other.
 */
export async function renamePrep(
  key: string,
  name: string,
  begin: () => Promise<unknown>,
): Promise<PrepRenaming> {
  const { branch } = getRestaurantContext();
  const { documents, missing, names } = await readBranchMenus();
  if (missing.length > 0) throw new Error(`These menus could not be read: ${missing.join(", ")}.`);
  await begin();
  const changed = documents
    .map((document) => ({ ...document, ...renamePrepIn(document.fields, key, name) }))
    .filter(({ count }) => count > 0);
  const [later, failed] = [new Set<string>(), new Set<string>()];
  const viewOf = ({ path }: MenuDocument) => path.split("/")[3]!;
  const fail = (viewId: string) => (error: unknown) => {
    console.warn("[PREP] Not renamed:", error);
    failed.add(names.get(viewId) ?? viewId);
  };
  for (const document of changed.filter(({ kind }) => !kind.startsWith("quick"))) {
    await renameInMenu(document.path, key, name, document.kind !== "submenu").catch(fail(viewOf(document)));
  }
  const quick = changed.filter(({ kind }) => kind.startsWith("quick"));
  for (const viewId of new Set(quick.map(viewOf))) {
    const changes = quick.filter((record) => viewOf(record) === viewId).map(quickChangeOf);
    const saving = await saveQuickChanges({ branch, viewId }, changes).catch(fail(viewId));
    if (saving === "later") later.add(names.get(viewId) ?? viewId);
  }
  return {
    values: changed.reduce((sum, { count }) => sum + count, 0),
    documents: changed.length,
    later: [...later],
    failed: [...failed],
  };
}

/** From the document as it stands by now: somebody may be editing it. */
function renameInMenu(path: string, key: string, name: string, isStamped: boolean): Promise<void> {
  const reference = doc(getCloud().database, path);
  return changeTogether(async (transaction) => {
    const fields = (await transaction.get(reference)).data();
    const { tree, count } = renamePrepIn(fields ?? {}, key, name);
    if (count > 0) {
      transaction.set(reference, { ...tree, ...(isStamped && { updatedAt: serverTimestamp() }) });
    }
  });
}

function quickChangeOf({ kind, id, fields, tree }: MenuDocument & { tree: object }): QuickChange {
  const prepared = (record: object) =>
    Object.fromEntries(Object.entries(record).filter(([field]) => ["prep", "options"].includes(field)));
  const records = kind === "quickItem" ? "items" : "customizations";
  return { kind: records, id, from: prepared(fields), to: prepared(tree) };
}
