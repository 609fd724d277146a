import { deleteDoc, doc, setDoc, Timestamp } from "firebase/firestore";
import { Timestamp as LiteTimestamp } from "firebase/firestore/lite";
import { isRecord, textOf } from "../../base/text";
import { awaitWrites, UnsentWrite } from "../cloud/branch";
import { getCloud, NO_ANSWER } from "../cloud/client";
import { readSettings } from "../platform/settings";
import { readMenu } from "./branch-menus";
import { legacyMenuPathFor, readCollection, readDocument, viewPathFor, writeFields } from "./documents";
import { editMenu } from "./edit-menu";
import { saveQuickChanges } from "./edits/quick-records";
import type { Saving } from "./edits/unsent";
import { refreshMenuFromFirestore } from "./menus";
import type { Place } from "./place";
import {
  type BackupContents,
  contentsOf,
  partNamesOf,
  partsOf,
  readBackupContents,
  restoredMenu,
} from "./rules/backup";
import type { Fields } from "./rules/cards/join";
import type { QuickCustomization, QuickItem } from "./rules/menu-types";
import { type QuickRecords, quickChangesOf } from "./rules/quick/quick-changes";

/**
 * A copy of a view's menu that can be brought back. It is whole or it is none: one failed read ends it, and the document
 * that names all others is written last.
 */

export interface Backup {
  /** When it was made, as the cloud has it. */
  at: string;
  /** Which menu was copied: the view's own, or the one that the branch had before it had views. */
  source: string;
  contents: BackupContents;
}

const USUAL_CODE = "corvanta-menu-copy";

const folderOf = (place: Place) => `${viewPathFor(place)}/menuBackup`;
const referenceTo = (place: Place, name: string) => doc(getCloud().database, `${folderOf(place)}/${name}`);

export async function backUpMenu(place: Place, say: (step: string) => void): Promise<Backup> {
  say("Reading current menu…");
  const [documents, layouts, before] = await Promise.all([
    readMenu(place.branch, { id: place.viewId }),
    readCollection(`${viewPathFor(place)}/layoutContexts`),
    readDocument(`${folderOf(place)}/snapshot`),
  ]);
  const own = withKitTimes(contentsOf(documents));
  let { menu } = own;
  let source = `views/${place.viewId}/menu/menustate`;
  // one of quick items can do without that document, and has nothing of the branch's older menu
  const isQuick = Object.keys(own.items).length > 0;
  if (Object.keys(menu).length === 0 && !isQuick) {
    say("View menu empty, trying legacy path…");
    menu = (await readDocument(legacyMenuPathFor(place.branch))).data() ?? {};
    source = "newmenu/menustate";
  }
  if (Object.keys(menu).length === 0 && !isQuick) {
    throw new Error("No menu data found for this view (checked view path + legacy path)");
  }
  const contents: BackupContents = {
    ...own,
    menu,
    layouts: Object.fromEntries(layouts.map((layout) => [layout.id, layout.data()])),
  };

  say("Saving backup…");
  const at = new Date().toISOString();
  const { menuBackupCode = USUAL_CODE } = readSettings();
  const parts = partsOf(contents).map((part, index): [string, Fields] => [
    `${at.replace(/\W/g, "")}_${index + 1}`,
    { ...part, _backupWriteCode: menuBackupCode },
  ]);
  await awaitWrites(parts.map(([name, fields]) => setDoc(referenceTo(place, name), fields))).catch(
    (error) => {
      // they arrive later, and nothing names them
      throw error instanceof UnsentWrite ? new Error(`${NO_ANSWER} The former backup stays.`) : error;
    },
  );
  const snapshot = {
    ...menu,
    _backupWriteCode: menuBackupCode,
    _backupAt: at,
    _backupSource: "new_panel",
    _backupViewId: place.viewId,
    _backupMenuSource: source,
    _backupParts: parts.map(([name]) => name),
    _layoutContexts: null,
    _m2QuickItems: null,
    _m2QuickCustomizations: null,
  };
  await awaitWrites([setDoc(referenceTo(place, "snapshot"), snapshot)]);
  // nobody reads those of the former copy any more
  for (const name of partNamesOf(before.data() ?? {}))
    deleteDoc(referenceTo(place, name)).catch((error) => console.warn("[MENU] An old backup stays:", error));
  return { at, source, contents };
}

/** Quick records are read by the part of the kit that keeps no copy. The other one takes only times of its own. */
function withKitTimes<Value>(value: Value): Value {
  const convert = (part: unknown): unknown => {
    if (part instanceof LiteTimestamp) return new Timestamp(part.seconds, part.nanoseconds);
    if (Array.isArray(part)) return part.map(convert);
    // all else that is no plain record the kit takes as it is
    if (!isRecord(part) || Object.getPrototypeOf(part) !== Object.prototype) return part;
    return Object.fromEntries(Object.entries(part).map(([name, field]) => [name, convert(field)]));
  };
  return convert(value) as Value;
}

/** Nothing when the view has none. Fails when a part of it is missing: half a menu must not take the place of a whole one. */
export async function readBackup(place: Place): Promise<Backup | undefined> {
  const snapshot = (await readDocument(`${folderOf(place)}/snapshot`)).data();
  if (!snapshot) return undefined;
  const parts = await Promise.all(
    partNamesOf(snapshot).map(async (name) => {
      const part = (await readDocument(`${folderOf(place)}/${name}`)).data();
      if (!part) throw new Error("A part of the backup is missing, so nothing can be restored from it.");
      return part;
    }),
  );
  return {
    at: textOf(snapshot._backupAt) || "unknown",
    source: textOf(snapshot._backupMenuSource) || "unknown",
    contents: readBackupContents(snapshot, parts),
  };
}

/**
 * Puts a view's menu back as it was. What has been added since beside the menu stays. Other tills hear of it as of any other
 * change, and what is in their carts keeps its price.
 */
export async function restoreMenu(
  place: Place,
  { contents }: Backup,
  say: (step: string) => void,
): Promise<Saving> {
  say("Restoring menu…");
  // without pages of its own a menu of quick items would get those of the branch's older menu
  if (Object.keys({ ...contents.menu, ...contents.submenus }).length > 0) {
    // the change is made from what the cloud has, or it would leave what this device has not heard of
    await refreshMenuFromFirestore(place);
    const left = await editMenu(place, (now) => restoredMenu(now, contents));
    if (left.length > 0) throw new Error("Somebody is changing this menu. Nothing was restored; try again.");
  }

  const layouts = Object.entries(contents.layouts);
  if (layouts.length > 0) say("Restoring layouts…");
  const layoutsEnd = await awaitWrites(
    // which edits a layout has, it says for itself
    layouts.map(([id, { lastEdits: _, ...layout }]) =>
      writeFields(`${viewPathFor(place)}/layoutContexts/${id}`, layout, false),
    ),
  ).then(
    (): Saving => "saved",
    (error): Saving => {
      if (error instanceof UnsentWrite) return "later";
      throw error;
    },
  );

  const quick = {
    items: Object.values(contents.items),
    customizations: Object.values(contents.customizations),
  };
  if (quick.items.length + quick.customizations.length === 0) return layoutsEnd;
  say("Restoring quick items…");
  const documents = await readMenu(place.branch, { id: place.viewId });
  const now = {
    items: documents.filter(({ kind }) => kind === "quickItem").map(({ fields }) => fields),
    customizations: documents.filter(({ kind }) => kind === "quickGroup").map(({ fields }) => fields),
  };
  const wanted = {
    items: withRecords(now.items, quick.items),
    customizations: withRecords(now.customizations, quick.customizations),
  };
  const quickEnd = await saveQuickChanges(place, quickChangesOf(asQuick(now), asQuick(wanted)));
  return layoutsEnd === "later" ? layoutsEnd : quickEnd;
}

function withRecords(now: readonly Fields[], restored: readonly Fields[]): Fields[] {
  const ids = new Set(restored.map(({ id }) => id));
  return [...now.filter(({ id }) => !ids.has(id)), ...restored];
}

function asQuick({ items, customizations }: Record<keyof QuickRecords, Fields[]>): QuickRecords {
  return {
    items: items as unknown as QuickItem[],
    customizations: customizations as unknown as QuickCustomization[],
  };
}
