import { joinNames } from "../../../../base/text";
import { findLost } from "../../../../services/menu/rules/editing/out-of-reach";
import type { QuickRecords } from "../../../../services/menu/rules/quick/quick-changes";
import { titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import { currentRecords } from "../forms/menu";

/** For the question before a change of one record: the dishes that stay in the menu, where no cashier gets to them. */
export function lostText(change: (menu: QuickRecords) => QuickRecords, id: string): string {
  const menu = currentRecords();
  const names = findLost(menu, change(menu), id).map(titleOf);
  if (names.length === 0) return "";
  return `\n\nNobody can order these any more: ${joinNames(names)}. Find Item still has them.`;
}
