import { textOf } from "../../../../base/text";
import type { QuickItem } from "../menu-types";
import type { QuickRecords } from "../quick/quick-changes";
import { rankOf } from "../quick/quick-levels";
import { behaviorOf } from "./places";

/** Gives each dish back what a tap on it does, so that all below it can be reached. The others stay the same objects. */
export function withRepairs(menu: QuickRecords): QuickRecords {
  return { ...menu, items: menu.items.map(repaired) };
}

export const countRepairs = ({ items }: QuickRecords) =>
  items.filter((item) => repaired(item) !== item).length;

function repaired(item: QuickItem): QuickItem {
  const { behavior } = behaviorOf(item);
  return rankOf(item.level) < 0 || textOf(item.behavior) === behavior ? item : { ...item, behavior };
}
