import { openRecords } from "../../../base/records";
import { withLock } from "../../../base/store";
import { MINUTE, SECOND } from "../../../base/time";
import { withLimit } from "../../../base/wait";
import { getActiveViewIdSafe } from "../../menu/place";
import { byName, joinMenu } from "../../menu/rules/cards/join";
import { emptyMaps, type KitchenCategoryMaps, mapMenu, mapQuickItems } from "../rules/kitchen/category-maps";
import { createBranchReader } from "./branch-reader";

/** Nobody waits for it. */
const LIMIT = 30 * SECOND;
const CURRENT_FOR = 5 * MINUTE;
const STORE = "menuCategories";

interface Kept {
  at: number;
  maps: KitchenCategoryMaps;
}

/**
 * The menu's categories, for items that do not carry their own. They come from all menus of the branch, which is a lot to
 * read: one window does it, and the device keeps them for the others and for prints without a network.
 */
export const menuCategories = createBranchReader<KitchenCategoryMaps>(async (branch, tellKept) => {
  // a device whose storage fails reads the menus itself: its tickets go by them, too
  const store = await openRecords(STORE).catch(() => undefined);
  const readKept = async () => {
    const kept = await store?.read(branch).catch(() => undefined);
    return kept?.get(branch) as Kept | undefined;
  };
  try {
    tellKept((await readKept())?.maps);
    return await withLock(STORE, async () => {
      const kept = await readKept();
      if (kept && Math.abs(Date.now() - kept.at) < CURRENT_FOR) return kept.maps;
      const maps = await readCategories(branch);
      if (maps.byId.size + maps.byItemId.size === 0) return undefined;
      await store?.put(branch, { at: Date.now(), maps } satisfies Kept).catch(console.warn);
      return maps;
    });
  } finally {
    store?.close();
  }
});

async function readCategories(branch: string): Promise<KitchenCategoryMaps> {
  const { readRecord, readRecords } = await import("../../cloud/records");
  const path = `branches/${branch}`;
  const readAll = (collection: string) => withLimit(readRecords(`${path}/${collection}`, 10_000), LIMIT);
  const maps = emptyMaps();
  const listed = await readAll("views");
  // where two views disagree the one of this screen is right
  const views = new Set([getActiveViewIdSafe(), "main", ...listed.map((view) => view.id)]);
  // one by one, as the board reads its orders meanwhile
  for (const view of views) {
    const menu = `views/${view}/menu`;
    const [documents, quickItems] = await Promise.all([
      readAll(menu),
      readAll(`${menu}/menustate/m2QuickItems`),
    ]);
    mapMenu(maps, { ...joinMenu(byName(documents)) });
    mapQuickItems(maps, quickItems);
  }
  mapMenu(maps, (await withLimit(readRecord(`${path}/newmenu/menustate`), LIMIT)) ?? {});
  return maps;
}
