import { firstText, isRecord, textOf } from "../../../base/text";
import type { MenuDocument } from "../../menu/rules/stock/stock-list";
import {
  GROUP_ALL_ID,
  groupsNamedBy,
  type KitchenPrintV2Printer,
  NO_EXTRA_GROUP_ID,
  normalizeGroupId,
  normalizeGroupIds,
} from "./printers";

/** Where in the menu an entry's groups stand. */
export interface CatalogReference {
  refType: "quick_item" | "path_modifier" | "cust_option" | "cust_doc";
  viewId: string;
  docId: string;
  /** The entry's id, else its label, else "path_" and its place from 0. */
  pathEntryId?: string;
  optionId?: string;
  /** By which an option without an id is found. */
  name?: string;
}

/** One entry of the menu in one of its groups. */
export interface ExtraPrintCatalogEntry extends CatalogReference {
  id: string;
  name: string;
  /** The view, with ":cust" for options and their groups. */
  source: string;
  kind: "item" | "modifier" | "option" | "customization";
  /** Of what it is a part. */
  parent: string;
  routeIds: string[];
}

export interface ExtraPrintGroup {
  id: string;
  name: string;
  itemCount: number;
  /** The entries that go to the main printer only. */
  isNoExtra?: true;
}

type Entry = Omit<ExtraPrintCatalogEntry, "routeIds"> & { routes: unknown };
type Stored = Record<string, unknown>;

/** The menu's entries by the printer group that they go to, in the order of their names. */
export function catalogOf(documents: readonly MenuDocument[]): Map<string, ExtraPrintCatalogEntry[]> {
  const groups = new Map<string, Map<string, ExtraPrintCatalogEntry>>();
  for (const { routes, ...entry } of documents.flatMap(entriesOf)) {
    const routeIds = normalizeGroupIds(routes);
    if (entry.name === "" || (entry.refType === "cust_doc" && routeIds.length === 0)) continue;
    for (const group of routeIds.length > 0 ? routeIds : [NO_EXTRA_GROUP_ID]) {
      const { refType, viewId, docId, pathEntryId = "", optionId = "", kind, id, name } = entry;
      const key = [group, refType, viewId, docId, pathEntryId, optionId, kind, id, name].join("::");
      const found = groups.get(group) ?? new Map<string, ExtraPrintCatalogEntry>();
      if (!found.has(key)) found.set(key, { ...entry, id: id || key, routeIds });
      groups.set(group, found);
    }
  }
  const byName = (one: { name: string }, other: { name: string }) => one.name.localeCompare(other.name);
  return new Map([...groups].map(([group, found]) => [group, [...found.values()].sort(byName)]));
}

export function groupsOf(itemsByGroup: ReadonlyMap<string, readonly unknown[]>): ExtraPrintGroup[] {
  return [...itemsByGroup]
    .filter(([id]) => id !== NO_EXTRA_GROUP_ID)
    .map(([id, entries]) => ({ id, name: groupName(id), itemCount: entries.length }))
    .sort((one, other) => (one.id < other.id ? -1 : 1));
}

/** All groups that stand anywhere in a menu: the dishes of photo menus are no entries of the groups above, and print as well. */
export function groupsAnywhereIn(part: unknown): string[] {
  if (Array.isArray(part)) return part.flatMap(groupsAnywhereIn);
  // times and references of the cloud are no plain records
  if (!isRecord(part) || Object.getPrototypeOf(part) !== Object.prototype) return [];
  const { extraPrinterRoutes: routes, ...others } = part;
  const own = Array.isArray(routes) ? groupsNamedBy(routes.map(textOf)) : [];
  return [...own, ...Object.values(others).flatMap(groupsAnywhereIn)];
}

/** "hot_drinks" is "Hot Drinks". */
export const groupName = (id: string) =>
  id.replace(/[_-]+/g, " ").replace(/(^|\s)\S/g, (letter) => letter.toUpperCase());

/** The group that somebody names so, empty when the name has too few letters: "Crêpes & Co" is "crepes_co". */
const groupIdFor = (name: string) =>
  normalizeGroupId(
    name
      .normalize("NFD")
      .replace(/\p{M}/gu, "")
      .replace(/[^A-Za-z0-9]+/g, " ")
      .trim()
      .replaceAll(" ", "_")
      .slice(0, 40),
  );

type Station = Pick<KitchenPrintV2Printer, "id" | "name" | "isMain" | "groupIds">;

/** The group by which the menu sends dishes to this very printer. */
export const ownGroupOf = ({ id, name }: Pick<Station, "id" | "name">) =>
  groupIdFor(name) || normalizeGroupId(id);

/** Where a dish can be printed besides the main printer: what the stations take, and groups that the menu names already. */
export function groupsToPrint(
  printers: readonly Station[],
  named: readonly string[],
): Pick<ExtraPrintGroup, "id" | "name">[] {
  const stations = printers.filter(({ isMain }) => !isMain);
  const taken = printers.flatMap(({ groupIds }) => groupIds).filter((id) => id !== GROUP_ALL_ID);
  return [...new Set([...taken, ...normalizeGroupIds(named)])].map((id) => {
    const own = stations.find((station) => station.groupIds.includes(id) && ownGroupOf(station) === id);
    return { id, name: own?.name ?? groupName(id) };
  });
}

const recordsIn = (list: unknown): Stored[] => (Array.isArray(list) ? list.filter(isRecord) : []);

function entriesOf({ path, kind, id: docId, fields }: MenuDocument): Entry[] {
  const [, , , viewId = ""] = path.split("/");
  const name = firstText(fields.title, fields.name, fields.label, fields.id, docId);
  if (kind === "quickItem") {
    const item: Entry = {
      refType: "quick_item",
      viewId,
      docId,
      id: docId,
      name,
      source: viewId,
      kind: "item",
      parent: "",
      routes: fields.extraPrinterRoutes,
    };
    return [item, ...recordsIn(fields.path).map((entry, place) => modifierOf(entry, place, item))];
  }
  if (kind !== "quickGroup") return [];
  const title = firstText(fields.title, fields.name, docId);
  const place = { viewId, docId, source: `${viewId}:cust` };
  return [
    ...recordsIn(fields.options).map((option): Entry => {
      const optionId = textOf(option.id);
      return {
        ...place,
        refType: "cust_option",
        kind: "option",
        id: optionId || docId,
        optionId,
        parent: title,
        name: optionName(option),
        routes: option.extraPrinterRoutes,
      };
    }),
    {
      ...place,
      refType: "cust_doc",
      kind: "customization",
      id: docId,
      name: title,
      parent: "",
      routes: fields.extraPrinterRoutes,
    },
  ];
}

const optionName = ({ label, title, name, id }: Stored) => firstText(label, title, name, id);
const labelOf = (entry: Stored) => firstText(entry.printToKitchen, entry.label, entry.title, entry.name);
const pathIdOf = (entry: Stored, place: number) => firstText(entry.id, labelOf(entry)) || `path_${place}`;

function modifierOf(entry: Stored, place: number, { viewId, docId, name, source }: Entry): Entry {
  const pathEntryId = pathIdOf(entry, place);
  return {
    refType: "path_modifier",
    kind: "modifier",
    viewId,
    docId,
    pathEntryId,
    id: pathEntryId,
    source,
    name: labelOf(entry) || name,
    parent: name,
    routes: entry.extraPrinterRoutes,
  };
}

/**
 * The field of the menu's document in which an entry's groups stand, with these changed. Without a value the field is to go.
 */
export function withRoutes(
  stored: Stored,
  { refType, pathEntryId, optionId = "", name }: CatalogReference,
  change: (routes: string[]) => string[],
): { field: string; value: unknown; routes: string[] } {
  if (refType === "quick_item" || refType === "cust_doc") {
    const routes = change(normalizeGroupIds(stored.extraPrinterRoutes));
    return { field: "extraPrinterRoutes", value: routes.length > 0 ? routes : undefined, routes };
  }
  const isPath = refType === "path_modifier";
  const field = isPath ? "path" : "options";
  const list: unknown[] = Array.isArray(stored[field]) ? stored[field] : [];
  const isOption = (option: Stored) =>
    textOf(option.id) === optionId && (optionId !== "" || name === undefined || optionName(option) === name);
  const at = list.findIndex(
    (entry, place) => isRecord(entry) && (isPath ? pathIdOf(entry, place) === pathEntryId : isOption(entry)),
  );
  if (at < 0) throw new Error(isPath ? "Path modifier not found" : "Customization option not found");
  const { extraPrinterRoutes, ...entry } = list[at] as Stored;
  const routes = change(normalizeGroupIds(extraPrinterRoutes));
  const value = list.with(at, { ...entry, ...(routes.length > 0 && { extraPrinterRoutes: routes }) });
  return { field, value, routes };
}
