import { recordOf, textOf } from "../../../base/text";
import { type Documents, type Fields, joinMenu, type Menu } from "./cards/join";
import type { MenuDocument } from "./stock/stock-list";

/**
 * The copy of a view's menu: one document with that of the menu, and further ones for all that has documents of its own. A
 * record is whole in one of them, and the first one names them all.
 */

export interface BackupContents {
  /** The fields of the menu document. */
  menu: Fields;
  /** By the names of their documents, with what is in these. */
  submenus: Records;
  layouts: Records;
  items: Records;
  customizations: Records;
}

type Records = Record<string, Fields>;

/** Without layouts, which stand beside the menu. */
export function contentsOf(documents: readonly MenuDocument[]): Omit<BackupContents, "layouts"> {
  const records = (wanted: MenuDocument["kind"]) =>
    Object.fromEntries(documents.filter(({ kind }) => kind === wanted).map(({ id, fields }) => [id, fields]));
  return {
    menu: documents.find(({ kind }) => kind === "menu")?.fields ?? {},
    submenus: records("submenu"),
    items: records("quickItem"),
    customizations: records("quickGroup"),
  };
}

const KINDS = {
  submenus: "_submenus",
  layouts: "_layoutContexts",
  items: "_m2QuickItems",
  customizations: "_m2QuickCustomizations",
} as const;
type Kind = keyof typeof KINDS;
const ALL = Object.keys(KINDS) as Kind[];

const MARKS = [
  ...["_backupWriteCode", "_backupAt", "_backupSource", "_backupViewId", "_backupMenuSource", "_backupParts"],
  ...Object.values(KINDS),
];

/** A document of the cloud holds 1 MB. */
const MOST = { records: 400, characters: 400_000 };

/** What goes into further documents, each with records of one kind. */
export function partsOf(contents: BackupContents): Fields[] {
  return ALL.flatMap((kind) => {
    const parts: Fields[] = [];
    let records: Records = {};
    let count = 0;
    let characters = 0;
    const end = () => {
      if (count > 0) parts.push({ [KINDS[kind]]: records });
      [records, count, characters] = [{}, 0, 0];
    };
    for (const [id, fields] of Object.entries(contents[kind])) {
      const length = JSON.stringify(fields).length;
      if (count >= MOST.records || characters + length > MOST.characters) end();
      records[id] = fields;
      count++;
      characters += length;
    }
    end();
    return parts;
  });
}

/** Those that the first document names. Older copies have none and keep everything in themselves. */
export function partNamesOf(snapshot: Fields): string[] {
  const { _backupParts: names } = snapshot;
  return Array.isArray(names) ? names.map(textOf) : [];
}

export function readBackupContents(snapshot: Fields, parts: readonly Fields[]): BackupContents {
  const all = (kind: Kind) =>
    Object.assign({}, ...[snapshot, ...parts].map((part) => recordOf(part[KINDS[kind]]))) as Records;
  const menu = Object.fromEntries(Object.entries(snapshot).filter(([name]) => !MARKS.includes(name)));
  return {
    menu,
    submenus: all("submenus"),
    layouts: all("layouts"),
    items: all("items"),
    customizations: all("customizations"),
  };
}

/** The menu as it was, with the pages that have been added since: nothing leads to them, and nothing of them is lost. */
export function restoredMenu(now: Menu, { menu, submenus }: BackupContents): Menu {
  const wanted = joinMenu({ menustate: menu, ...submenus } as Documents);
  return { ...wanted, kioskSubmenus: { ...now.kioskSubmenus, ...wanted.kioskSubmenus } };
}
