import { recordOf } from "../../../base/text";
import { getActiveViewIdSafe } from "../../menu/place";
import { emptyMaps, type KitchenCategoryMaps, mapMenu, mapQuickItems } from "../rules/kitchen/category-maps";
import { createBranchReader } from "./branch-reader";
import { readCollection, readDocument, type StoredDocument } from "./documents";

const LIMIT_MS = 1_800;
const SUBMENU_PREFIX = "sub__";

/** The menu's categories, for items that do not carry their own. */
export const menuCategories = createBranchReader(readCategories);

async function readCategories(branch: string): Promise<KitchenCategoryMaps | undefined> {
  const path = `branches/${branch}`;
  const listed = await readCollection(`${path}/views`, LIMIT_MS);
  // where two views disagree the one of this screen is right
  const views = [...new Set([getActiveViewIdSafe(), "main", ...listed.map((view) => view.id)])];
  const [legacy, ...menus] = await Promise.all([
    readDocument(`${path}/newmenu/menustate`, LIMIT_MS),
    ...views.map((view) => readView(`${path}/views/${view}/menu`)),
  ]);
  const maps = emptyMaps();
  for (const { state, quickItems } of menus) {
    mapMenu(maps, state);
    mapQuickItems(maps, quickItems);
  }
  mapMenu(maps, legacy?.fields ?? {});
  return maps.byId.size + maps.byItemId.size > 0 ? maps : undefined;
}

async function readView(
  path: string,
): Promise<{ state: Record<string, unknown>; quickItems: StoredDocument[] }> {
  const [documents, quickItems] = await Promise.all([
    readCollection(path, LIMIT_MS),
    readCollection(`${path}/menustate/m2QuickItems`, LIMIT_MS),
  ]);
  const state = documents.find((document) => document.id === "menustate")?.fields ?? {};
  return { state: withOverflow(state, documents), quickItems };
}

/** Large menus keep some submenus in documents of their own; one inside the menu itself wins. */
function withOverflow(state: Record<string, unknown>, documents: StoredDocument[]): Record<string, unknown> {
  const overflow = documents
    .filter(({ id, fields }) => id.startsWith(SUBMENU_PREFIX) && !fields._deleted)
    .map(({ id, fields }) => [id.slice(SUBMENU_PREFIX.length), fields]);
  const inline = recordOf(state.kioskSubmenus);
  return { ...state, kioskSubmenus: { ...Object.fromEntries(overflow), ...inline } };
}
