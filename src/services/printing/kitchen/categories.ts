import { getActiveViewIdSafe } from "../../menu/place";
import { byName, joinMenu } from "../../menu/rules/cards/join";
import { emptyMaps, type KitchenCategoryMaps, mapMenu, mapQuickItems } from "../rules/kitchen/category-maps";
import { createBranchReader } from "./branch-reader";
import { findCollection, findDocument, type StoredDocument } from "./documents";

const LIMIT_MS = 1_800;

/** The menu's categories, for items that do not carry their own. */
export const menuCategories = createBranchReader(readCategories);

async function readCategories(branch: string): Promise<KitchenCategoryMaps | undefined> {
  const path = `branches/${branch}`;
  const listed = await findCollection(`${path}/views`, LIMIT_MS);
  // where two views disagree the one of this screen is right
  const views = [...new Set([getActiveViewIdSafe(), "main", ...listed.map((view) => view.id)])];
  const [legacy, ...menus] = await Promise.all([
    findDocument(`${path}/newmenu/menustate`, LIMIT_MS),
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
    findCollection(path, LIMIT_MS),
    findCollection(`${path}/menustate/m2QuickItems`, LIMIT_MS),
  ]);
  return { state: { ...joinMenu(byName(documents)) }, quickItems };
}
