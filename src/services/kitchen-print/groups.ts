import { currentTime } from "../../base/clock";
import { messageOf } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { SavedLater } from "../cloud/branch";
import { findRestaurantContext } from "../identity/context";
import { readBranchMenus } from "../menu/branch-menus";
import { readQuickRecord, saveQuickChanges } from "../menu/edits/quick-records";
import {
  type CatalogReference,
  catalogOf,
  type ExtraPrintCatalogEntry,
  type ExtraPrintGroup,
  groupsAnywhereIn,
  groupsOf,
  withRoutes,
} from "./rules/print-groups";
import { NO_EXTRA_GROUP_ID, normalizeGroupId } from "./rules/printers";

/** Which of the menu's entries go to which group of printers. The menu itself says so: here it is read and changed. */

const CURRENT_FOR = 2 * MINUTE;
const PATIENCE = 2 * SECOND;

interface ExtraPrintCatalog {
  branch: string;
  /** 0 before the first reading. */
  loadedAt: number;
  groups: ExtraPrintGroup[];
  itemsByGroup: Map<string, ExtraPrintCatalogEntry[]>;
  /** With those of photo menus, whose dishes are in no list here. */
  named: readonly string[];
}

const EMPTY: ExtraPrintCatalog = { branch: "", loadedAt: 0, groups: [], itemsByGroup: new Map(), named: [] };
let catalog = EMPTY;

/** Reads anew which entries go where. Fails when the menus cannot be read; what was known stays. */
export async function refreshExtraPrintCatalog({ force = false } = {}): Promise<ExtraPrintCatalog> {
  const branch = findRestaurantContext()?.branch ?? "";
  if (branch !== catalog.branch) catalog = EMPTY;
  if (branch === "" || (!force && currentTime() - catalog.loadedAt < CURRENT_FOR)) return catalog;
  const { documents, missing } = await readBranchMenus();
  const isWhole = missing.length === 0;
  // of a first reading some menus are better than none
  if (isWhole || (catalog.loadedAt === 0 && documents.length > 0)) {
    const itemsByGroup = catalogOf(documents);
    const loadedAt = isWhole ? currentTime() : 0;
    const named = [...new Set(groupsAnywhereIn(documents.map(({ fields }) => fields)))];
    catalog = { branch, loadedAt, groups: groupsOf(itemsByGroup), itemsByGroup, named };
  }
  if (!isWhole) throw new Error(`These menus could not be read: ${missing.join(", ")}.`);
  return catalog;
}

/** False as long as some menu has not been read: a group that seems to have no entries may have some there. */
export const isCatalogWhole = () => catalog.loadedAt > 0;

/** The groups to which something of the menus goes; nothing as long as some of it has not been read. */
export const findNamedGroups = () => (isCatalogWhole() ? catalog.named : undefined);

/** The groups of the last reading; first the entries that have none. */
export function getDiscoveredGroups(): ExtraPrintGroup[] {
  const itemCount = catalog.itemsByGroup.get(NO_EXTRA_GROUP_ID)?.length ?? 0;
  return [
    { id: NO_EXTRA_GROUP_ID, name: "No Extra Print", itemCount, isNoExtra: true },
    ...catalog.groups.map((group) => ({ ...group })),
  ];
}

const groupIdOf = (id: string) => (id === NO_EXTRA_GROUP_ID ? id : normalizeGroupId(id));

export async function discoverMenuItemsForGroup(groupId: string): Promise<ExtraPrintCatalogEntry[]> {
  const id = groupIdOf(groupId);
  if (id === "") return [];
  const reading = refreshExtraPrintCatalog();
  // whoever picks a group sees what is known of it, also while the cloud is silent; nothing known is no answer
  const isKnown = catalog.itemsByGroup.size > 0;
  const { itemsByGroup } = await (isKnown ? withLimit(reading, PATIENCE).catch(() => catalog) : reading);
  return (itemsByGroup.get(id) ?? []).map((entry) => ({ ...entry }));
}

interface RouteChange {
  success: true;
  routeIds: string[];
}

export function copyCatalogItemToGroup(entry: CatalogReference, groupId: string): Promise<RouteChange> {
  const id = groupIdOf(groupId);
  if (id === "" || id === NO_EXTRA_GROUP_ID) return Promise.reject(new Error("Invalid target group"));
  return changeRoutes(entry, (routes) => [...new Set([...routes, id])]);
}

export function removeCatalogItemFromGroup(entry: CatalogReference, groupId: string): Promise<RouteChange> {
  const id = groupIdOf(groupId);
  if (id === "" || id === NO_EXTRA_GROUP_ID)
    return Promise.reject(new Error("Cannot remove from No Extra Print"));
  return changeRoutes(entry, (routes) => routes.filter((route) => route !== id));
}

/**
 * Changes the groups of one entry, in the menu as it stands by now: others may be editing the same dish. With a menu that
 * this device has at hand this also works without the cloud, which then hears of it later.
 */
async function changeRoutes(
  entry: CatalogReference,
  change: (routes: string[]) => string[],
): Promise<RouteChange> {
  const { viewId, docId, refType } = entry;
  const { branch = "" } = findRestaurantContext() ?? {};
  if (!viewId || !docId || !refType) throw new Error("Invalid catalog item");
  if (branch === "") throw new Error("Missing branch or Firestore");
  const place = { branch, viewId };
  const isItem = ["quick_item", "path_modifier"].includes(refType);
  if (!isItem && !["cust_option", "cust_doc"].includes(refType)) throw new Error("Unsupported item type");
  const kind = isItem ? "items" : "customizations";
  const stored = await readQuickRecord(place, kind, docId);
  if (!stored) throw new Error(isItem ? "Menu item not found" : "Customization not found");
  const { field, value, routes: routeIds } = withRoutes(stored, entry, change);
  const changes = [{ kind, id: docId, from: { [field]: stored[field] }, to: { [field]: value } } as const];
  if ((await saveQuickChanges(place, changes)) === "later") throw new SavedLater();
  await refreshExtraPrintCatalog({ force: true }).catch((error) =>
    console.warn("[KITCHEN-PRINT-V2] refreshExtraPrintCatalog failed:", messageOf(error)),
  );
  return { success: true, routeIds };
}
