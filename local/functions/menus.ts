import { textOf } from "../../src/base/text";
import { isKiosk } from "../access/rules";
import { SERVER_TIME, type Transaction } from "../database/types";
import { branchOf } from "./caller";
import { type CallableFunction, Refusal } from "./types";

/** What stands below a view's menu document. */
const QUICK_RECORDS = ["menustate/m2QuickItems", "menustate/m2QuickCustomizations"];

interface MenuPlace {
  branch: string;
  viewId: string;
}

const menuOf = ({ branch, viewId }: MenuPlace) => `branches/${branch}/views/${viewId}/menu`;
const versionOf = ({ branch, viewId }: MenuPlace) => `branches/${branch}/menuMeta/m2QuickMenu:${viewId}`;

export const cloneViewMenu: CallableFunction<"cloneViewMenu"> = async (data, context) => {
  if (isKiosk(context.caller)) {
    throw new Refusal("permission-denied", "Menus are copied at another device, not at a kiosk.");
  }
  const branch = branchOf(data, context);
  const [source, target] = [textOf(data.sourceViewId), textOf(data.targetViewId)];
  if ([source, target].some((id) => id === "" || id.includes("/"))) {
    throw new Refusal("invalid-argument", "Please select a view first.");
  }
  if (source === target) return { ok: true };
  const from = { branch, viewId: source };
  await context.database.transaction((transaction) => {
    const isThere =
      transaction.get(`branches/${branch}/views/${source}`) ??
      transaction.query({ collection: menuOf(from), limit: 1 })[0] ??
      // a view without a menu of its own sells this one
      transaction.get(`branches/${branch}/newmenu/menustate`);
    // another till may have deleted it meanwhile, and the copy would only empty what it replaces
    if (!isThere) throw new Refusal("not-found", "This menu is gone. Choose another one to copy.");
    copyMenu(transaction, from, { branch, viewId: target }, context.now());
  });
  return { ok: true };
};

/** A copy keeps all ids, and nothing stays of the menu that was there. Tills follow a quick menu by its version. */
function copyMenu(transaction: Transaction, from: MenuPlace, to: MenuPlace, now: number): void {
  for (const below of ["", ...QUICK_RECORDS.map((name) => `/${name}`)]) {
    for (const { path } of transaction.query({ collection: menuOf(to) + below })) transaction.delete(path);
    for (const { path, fields } of transaction.query({ collection: menuOf(from) + below })) {
      transaction.set(path.replace(menuOf(from), menuOf(to)), fields);
    }
  }
  const menu = transaction.get(`${menuOf(to)}/menustate`);
  if (menu) transaction.set(menu.path, { ...menu.fields, updatedAt: SERVER_TIME });
  if (transaction.get(versionOf(from))) {
    transaction.set(versionOf(to), { menuVersion: now, updatedAtMs: now, updatedAt: SERVER_TIME });
  } else transaction.delete(versionOf(to));
}
