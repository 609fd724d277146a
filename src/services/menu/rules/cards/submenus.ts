import { isRecord, recordOf } from "../../../../base/text";
import type { MenuState, MenuSubmenu } from "../menu-types";

/** A submenu that no longer fits into its view's menu document has one of its own beside it: this and its id. */
const OWN_DOCUMENT = "sub__";

/**
 * The menu of a view as it is sold: its document with all submenus in `kioskSubmenus`. `documents` are those of the
 * view's `menu` collection. A submenu's own document holds over the copy in the menu, which nobody keeps current.
 */
export function joinSubmenus(
  menu: MenuState,
  documents: readonly { id: string; fields: object }[],
): MenuState {
  const { submenus: older, ...rest } = menu;
  const inside = Object.entries(recordOf(menu.kioskSubmenus ?? older));
  const own = documents
    .filter(({ id }) => id.startsWith(OWN_DOCUMENT) && id !== OWN_DOCUMENT)
    .map(({ id, fields }): [string, unknown] => [id.slice(OWN_DOCUMENT.length), fields]);
  const joined = [...inside.filter(([, submenu]) => !isStub(submenu)), ...own].filter(isLive);
  return { ...rest, kioskSubmenus: Object.fromEntries(joined) };
}

function isLive(entry: [string, unknown]): entry is [string, MenuSubmenu] {
  const submenu = entry[1];
  return isRecord(submenu) && submenu._deleted !== true && submenu.deleted !== true;
}

/** Stands in the menu for a submenu that has moved out. Its cards are old, or gone. */
function isStub(submenu: unknown): boolean {
  return recordOf(submenu)._migrated === true;
}
