import { type Changes, type Database, SERVER_TIME, type Transaction } from "../../../local/database/types";

/** The branch's menu in the cloud: one category with dishes that a tap sells. */

/** What comes from the cold counter has a printer of its own there. */
export const COLD = "cold";
const COLD_DISHES = ["tea", "cake"];

const CATEGORY = { id: "food", name: "Food", level: "category" };

export function writeMenu(transaction: Transaction, branch: string, menu: ReadonlyMap<string, number>): void {
  const write = (item: Changes & { id: string }) => transaction.set(itemPath(branch, item.id), item);
  write(CATEGORY);
  for (const [id, price] of menu) {
    const place = { level: "level1", parentId: CATEGORY.id, behavior: "ADD_TO_CART_DIRECT" };
    write({ ...place, id, title: id, price, extraPrinterRoutes: COLD_DISHES.includes(id) ? [COLD] : [] });
  }
  transaction.set(metaPath(branch), { menuVersion: 1, updatedAt: SERVER_TIME });
}

/** Tills notice it by the menu's version. */
export async function changePrice(
  database: Database,
  branch: string,
  { id, price }: { id: string; price: number },
): Promise<void> {
  await database.transaction((transaction) => {
    transaction.update(itemPath(branch, id), { price });
    const { menuVersion } = transaction.get(metaPath(branch))!.fields;
    transaction.update(metaPath(branch), { menuVersion: Number(menuVersion) + 1, updatedAt: SERVER_TIME });
  });
}

const itemPath = (branch: string, id: string) =>
  `branches/${branch}/views/main/menu/menustate/m2QuickItems/${id}`;
const metaPath = (branch: string) => `branches/${branch}/menuMeta/m2QuickMenu:main`;
