import { messageOf } from "../../../base/text";
import { type EditOptions, editMenu, MaybeSavedError } from "../../../services/menu/edit-menu";
import { readMenuDocuments } from "../../../services/menu/menus";
import { getBranchSafe } from "../../../services/menu/place";
import { joinMenu, type Menu } from "../../../services/menu/rules/cards/join";
import { withCard, withCategory, withSubmenu } from "../../../services/menu/rules/cards/parts";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../../../services/menu/rules/menu-types";
import { showToast } from "../../../ui/overlays/toast";
import { takeMenu } from "../menu/menu";
import { getState } from "../state";
import { withOwnChanges } from "../tools";

/** Changes of the menu on screen: here they show at once, elsewhere as soon as they are saved. */

interface OwnChange {
  viewId: string;
  change: (menu: Menu) => Menu;
}

const underWay = new Set<OwnChange>();

withOwnChanges.fill((menu) => {
  const { viewId } = getState();
  let shown = menu;
  for (const own of underWay) if (own.viewId === viewId) shown = own.change(shown);
  return shown;
});

/** The view's menu as it is stored, with the changes that are under way: what is copied from, and what a question is about. */
export async function readMenu(viewId = getState().viewId): Promise<Menu> {
  const menu = joinMenu(await readMenuDocuments({ branch: getBranchSafe(), viewId }));
  return withOwnChanges(menu) ?? menu;
}

/**
 * Like `editMenu()`, for the view on screen. Once more on a menu that has it already, the change must make no difference:
 * what adds cards with new ids by itself goes through `editMenu()`. When it fails, the screen shows the menu as it was.
 */
export async function changeMenu(
  change: (menu: Menu) => Menu,
  { viewId = getState().viewId, ...options }: EditOptions & { viewId?: string } = {},
): Promise<string[]> {
  const own = { viewId, change };
  underWay.add(own);
  takeMenu();
  try {
    return await editMenu({ viewId }, change, options);
  } finally {
    underWay.delete(own);
    takeMenu();
  }
}

/** The same for a submenu. It counts as left when somebody has deleted it, though it was still on screen. */
export async function changeSubmenu(
  id: string,
  change: (submenu: MenuSubmenu) => MenuSubmenu,
): Promise<string[]> {
  let isThere = false;
  const left = await changeMenu((menu) =>
    withSubmenu(menu, id, (submenu) => {
      isThere = submenu !== undefined;
      return submenu && change(submenu);
    }),
  );
  return isThere ? left : [id];
}

/** The same for a card, or for a category, which has no submenu around it. */
export async function changeCard(
  { viewId, page, id }: { viewId?: string; page: string | undefined; id: string },
  change: <Card extends MenuCard | MenuCategory>(card: Card) => Card,
  options: EditOptions = {},
): Promise<string[]> {
  let isThere = false;
  const take = <Card extends MenuCard | MenuCategory>(card: Card | undefined) => {
    isThere = card !== undefined;
    return card && change(card);
  };
  const left = await changeMenu(
    (menu) => (page === undefined ? withCategory(menu, id, take) : withCard(menu, page, id, take)),
    { ...options, ...(viewId !== undefined && { viewId }) },
  );
  return isThere ? left : [id];
}

/** What somebody reads who has waited for it. A lost answer is no failure: the same once more is safe. */
export function saysFailed(error: unknown, failed: string): string {
  return error instanceof MaybeSavedError ? error.message : failed;
}

/** For a change that nobody waits for: says only that it was not saved, and answers whether it was. */
export async function tellSaving(saving: Promise<string[]>): Promise<boolean> {
  try {
    if ((await saving).length === 0) return true;
    showToast("Somebody has deleted this card meanwhile.", "warning", { ttlMs: 4_500 });
  } catch (error) {
    console.warn("[ADMIN] Not saved:", error);
    showToast(saysFailed(error, `❌ Not saved: ${messageOf(error)}`), "error", { ttlMs: 6_500 });
  }
  return false;
}
