import { textOf } from "../../src/base/text";
import { isKiosk } from "../access/rules";
import { SERVER_TIME } from "../database/types";
import { branchOf } from "./caller";
import { type CallableFunction, Refusal } from "./types";

/** What stands below a view's menu document. */
const QUICK_RECORDS = ["menustate/m2QuickItems", "menustate/m2QuickCustomizations"];

/** A copy keeps all ids, and nothing stays of the menu that was there. Tills follow a quick menu by its version. */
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
  const menuOf = (view: string) => `branches/${branch}/views/${view}/menu`;
  const versionOf = (view: string) => `branches/${branch}/menuMeta/m2QuickMenu:${view}`;
  await context.database.transaction((transaction) => {
    const isThere =
      transaction.get(`branches/${branch}/views/${source}`) ??
      transaction.query({ collection: menuOf(source), limit: 1 })[0] ??
      // a view without a menu of its own sells this one
      transaction.get(`branches/${branch}/newmenu/menustate`);
    // another till may have deleted it meanwhile, and the copy would only empty what it replaces
    if (!isThere) throw new Refusal("not-found", "This menu is gone. Choose another one to copy.");
    for (const below of ["", ...QUICK_RECORDS.map((name) => `/${name}`)]) {
      for (const { path } of transaction.query({ collection: menuOf(target) + below }))
        transaction.delete(path);
      for (const { path, fields } of transaction.query({ collection: menuOf(source) + below })) {
        transaction.set(path.replace(menuOf(source), menuOf(target)), fields);
      }
    }
    const menu = transaction.get(`${menuOf(target)}/menustate`);
    if (menu) transaction.set(menu.path, { ...menu.fields, updatedAt: SERVER_TIME });
    if (transaction.get(versionOf(source))) {
      const now = context.now();
      transaction.set(versionOf(target), { menuVersion: now, updatedAtMs: now, updatedAt: SERVER_TIME });
    } else transaction.delete(versionOf(target));
  });
  return { ok: true };
};
