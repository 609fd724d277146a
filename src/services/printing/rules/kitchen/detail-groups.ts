import { compareNames } from "./names";
import type { KitchenOptionalLinePlacement, KitchenOptionalSortConfig } from "./option-sort";

/** A line below an item, or the rule between two groups of such lines. */
export type Detail = { label: string; placement?: KitchenOptionalLinePlacement } | "rule";
type DetailLine = Exclude<Detail, "rule">;

/**
 * Gathers the placed lines into their groups, at the place of the first of them, and adds a group's text where the
 * item has none of its options, not even one that is not printed. The other lines stay in their order around them.
 */
export function groupKitchenOptionalDetailEntries(
  lines: DetailLine[],
  config: KitchenOptionalSortConfig,
  groupsOnItem: readonly (string | undefined)[] = [],
): Detail[] {
  if (lines.length === 0) return [];
  const block: Detail[] = [];
  for (const group of config.groupOrder) {
    const members = lines.filter(({ placement }) => placement?.group === group).sort(byPlace);
    const noneText = config.noneTextByGroup[group];
    if (members.length === 0 && (noneText === undefined || groupsOnItem.includes(group))) continue;
    if (block.length > 0) block.push("rule");
    block.push(...(members.length > 0 ? members : [{ label: noneText! }]));
  }
  const first = lines.findIndex((line) => line.placement);
  const at = first < 0 ? 1 : first;
  const unplaced = (part: DetailLine[]) => part.filter((line) => !line.placement);
  return [...unplaced(lines.slice(0, at)), ...block, ...unplaced(lines.slice(at))];
}

function byPlace(one: DetailLine, other: DetailLine): number {
  return (
    one.placement!.rank - other.placement!.rank ||
    compareNames(one.label, other.label) ||
    compareNames(one.placement!.cardId, other.placement!.cardId)
  );
}
