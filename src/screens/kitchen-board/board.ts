import { compareNames } from "../../services/printing/rules/kitchen/names";
import {
  type KitchenOptionalSortConfig,
  sanitizeKitchenOptionalSortConfig,
} from "../../services/printing/rules/kitchen/option-sort";
import type { CatalogEntry } from "./catalog";

/** The names of each group in the order in which they print. */
export type Columns = Map<string, CatalogEntry[]>;

/** Names that nobody has placed stand in the first group, after those that have a rank there. */
export function columnsOf(
  names: Iterable<CatalogEntry>,
  { groupOrder, byName }: KitchenOptionalSortConfig,
): Columns {
  const columns: Columns = new Map(groupOrder.map((group) => [group, []]));
  for (const entry of names) columns.get(byName[entry.key]?.group ?? "DEFAULT")!.push(entry);
  const rankOf = ({ key }: CatalogEntry) => byName[key]?.rank ?? Number.MAX_SAFE_INTEGER;
  for (const column of columns.values()) {
    column.sort((one, other) => rankOf(one) - rankOf(other) || compareNames(one.name, other.name));
  }
  return columns;
}

/** What stands on the board, as it is stored. Cards that were placed by their ids keep their places. */
export function configOf(
  columns: Columns,
  {
    byCardId,
    noneTextByGroup,
    groupLabels,
  }: Pick<KitchenOptionalSortConfig, "byCardId" | "noneTextByGroup" | "groupLabels">,
): KitchenOptionalSortConfig {
  const placed = [...columns].flatMap(([group, column]) =>
    column.map(({ key, name }, at) => [key, { name, group, rank: at + 1 }]),
  );
  const groupOrder = [...columns.keys()];
  return sanitizeKitchenOptionalSortConfig({
    version: 2,
    groupOrder,
    byCardId,
    noneTextByGroup,
    groupLabels,
    byName: Object.fromEntries(placed),
  });
}

/** The same list with this entry in front of another one, or at the end. */
export function placeBefore<Entry extends { key: string }>(
  list: readonly Entry[],
  entry: Entry,
  before: string | undefined,
): Entry[] {
  const others = list.filter(({ key }) => key !== entry.key);
  const at = others.findIndex(({ key }) => key === before);
  return others.toSpliced(at < 0 ? others.length : at, 0, entry);
}
