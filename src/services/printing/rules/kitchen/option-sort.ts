import { readNumber } from "../../../../base/money";
import { isRecord, recordOf, textOf } from "../../../../base/text";
import { withoutCount } from "../../../orders/rules/items/line";
import type { StoredPathEntry } from "../../../orders/rules/order-document";
import { cleanName, compareNames, normalizeKitchenSortLookupName, normalizeKitchenSortName } from "./names";

/** Where the options of an item print on a kitchen ticket: in groups, and by rank within them. */
export interface KitchenOptionalSortConfig {
  version: 2;
  /** In print order; "DEFAULT" first, and "A" to "D" always among them. */
  groupOrder: string[];
  /** By the id of the menu card or option. */
  byCardId: Record<string, { group: string; rank: number; title: string }>;
  /** By sort name. */
  byName: Record<string, { name: string; group: string; rank: number }>;
  /** What prints for a group of which an item has no option. */
  noneTextByGroup: Record<string, string>;
  /** What people call a group; never printed. */
  groupLabels: Record<string, string>;
}

/** The place of one printed line. */
export interface KitchenOptionalLinePlacement {
  cardId: string;
  group: string;
  rank: number;
}

const FIRST_GROUP = "DEFAULT";
const GROUP_KEY = /^[A-Z][A-Z0-9]{0,7}$/;

/** Makes the clean form of whatever an editor, old or new, has stored. */
export function sanitizeKitchenOptionalSortConfig(raw: unknown): KitchenOptionalSortConfig {
  const stored = recordOf(raw);
  const byCardId = recordOf(stored.byCardId);
  const byName = recordOf(stored.byName);
  const groups = recordOf(stored.groups);
  const noneTexts = recordOf(
    isRecord(stored.noneTextByGroup) ? stored.noneTextByGroup : stored.groupFallbackText,
  );
  const labels = recordOf(isRecord(stored.groupLabels) ? stored.groupLabels : stored.groupTitles);
  const groupOrder = readGroupOrder(stored.groupOrder, [
    ...Object.keys(groups),
    ...Object.keys(noneTexts),
    ...Object.keys(labels),
    ...[...Object.values(byCardId), ...Object.values(byName)].map((entry) => recordOf(entry).group),
  ]);
  return {
    version: 2,
    groupOrder,
    byCardId: rankCards(readCards(byCardId, groups, groupOrder), groupOrder),
    byName: readNames(byName, groupOrder),
    noneTextByGroup: textsOf(noneTexts, groupOrder),
    groupLabels: textsOf(labels, groupOrder, getDefaultGroupLabel),
  };
}

/** The groups' own texts, but for what they say anyway. */
function textsOf(stored: Stored, groupOrder: string[], usual = (_: string) => ""): Record<string, string> {
  const texts = groupOrder.map((group): [string, string] => [group, cleanName(stored[group])]);
  return Object.fromEntries(texts.filter(([group, text]) => text !== "" && text !== usual(group)));
}

export const getDefaultGroupLabel = (group: string) => (group === FIRST_GROUP ? "Default" : `Group ${group}`);

/** For a group that is added: a letter, and when all are used "G1", "G2" … */
export function getNextGroupKey(groupOrder: readonly string[]): string {
  const used = new Set(readGroupOrder(groupOrder, []));
  const letters = Array.from({ length: 26 }, (_, at) => String.fromCharCode(65 + at));
  const numbered = Array.from({ length: used.size + 1 }, (_, at) => `G${at + 1}`);
  return [...letters, ...numbered].find((key) => !used.has(key))!;
}

/** Nothing when the configuration places no option and has no text for absent ones. */
export function findOptionSort(raw: unknown): KitchenOptionalSortConfig | undefined {
  const config = sanitizeKitchenOptionalSortConfig(raw);
  const maps = [config.byCardId, config.byName, config.noneTextByGroup];
  return maps.some((map) => Object.keys(map).length > 0) ? config : undefined;
}

/** By its id first, else by its name without prices: the kitchen's own, or what guests read. */
export function getKitchenOptionalSortPlacementForLine(
  entry: Pick<StoredPathEntry, "id" | "label" | "printToKitchen" | "count">,
  config: KitchenOptionalSortConfig,
): KitchenOptionalLinePlacement | undefined {
  const cardId = textOf(entry.id);
  const names = [entry.printToKitchen, entry.label].flatMap((name) => {
    const said = normalizeKitchenSortLookupName(withoutCount(textOf(name), entry.count ?? 1));
    // the order screen says "Syrup (Extra)" for what is placed as "Syrup Extra", and "Syrup (Regular)" for "Syrup"
    return [said, said.replace(/ \((.+)\)$/, " $1"), said.replace(/ \(.+\)$/, "")];
  });
  const found = own(config.byCardId, cardId) ?? names.map((name) => own(config.byName, name)).find(Boolean);
  return found && { cardId, group: found.group, rank: found.rank };
}

type Stored = Record<string, unknown>;

/** Names come from the menu: "constructor" is an option like any other. */
function own<Value>(map: Record<string, Value>, key: string): Value | undefined {
  return Object.hasOwn(map, key) ? map[key] : undefined;
}

function readGroupOrder(stored: unknown, used: unknown[]): string[] {
  const listed = Array.isArray(stored) ? stored : [];
  const keys = [FIRST_GROUP, ...listed, "A", "B", "C", "D", ...used].map(readGroupKey);
  return [...new Set(keys)].filter((key) => key !== "");
}

function readGroupKey(value: unknown): string {
  const key = textOf(value).toUpperCase();
  return GROUP_KEY.test(key) ? key : "";
}

function groupWithin(value: unknown, groupOrder: string[]): string {
  const key = readGroupKey(value);
  return groupOrder.includes(key) ? key : FIRST_GROUP;
}

interface Card {
  id: string;
  group: string;
  rank: number;
  title: string;
}

/** The newer map of cards wins over the older lists of groups, where a card's place in the list is its rank. */
function readCards(byCardId: Stored, groups: Stored, groupOrder: string[]): Card[] {
  const cards = new Map<string, Card>();
  const add = (id: unknown, entry: Stored, group: string, place: number) => {
    const key = textOf(id);
    if (key === "" || cards.has(key)) return;
    const rank = readNumber(entry.rank);
    cards.set(key, {
      id: key,
      group: groupWithin(entry.group || group, groupOrder),
      rank: rank === undefined ? place : Math.max(1, Math.floor(rank)),
      title: textOf(entry.title),
    });
  };
  for (const [id, entry] of Object.entries(byCardId)) {
    add(id, recordOf(entry), FIRST_GROUP, Number.POSITIVE_INFINITY);
  }
  for (const group of groupOrder) {
    const list = groups[group];
    if (!Array.isArray(list)) continue;
    for (const [index, entry] of list.entries()) {
      add(isRecord(entry) ? entry.id || entry.cardId : entry, recordOf(entry), group, index + 1);
    }
  }
  return [...cards.values()];
}

/** Numbers the cards of each group 1, 2, 3 …; those without a rank follow the ranked ones. */
function rankCards(cards: Card[], groupOrder: string[]): KitchenOptionalSortConfig["byCardId"] {
  const inOrder = groupOrder.flatMap((group) =>
    cards
      .filter((card) => card.group === group)
      .sort(
        (one, other) =>
          byRank(one.rank, other.rank) ||
          compareNames(one.title, other.title) ||
          compareNames(one.id, other.id),
      )
      .map((card, index) => [card.id, { group, rank: index + 1, title: card.title }] as const),
  );
  return Object.fromEntries(inOrder);
}

/** Two cards without a rank are both at infinity, whose difference is no number. */
function byRank(one: number, other: number): number {
  return one === other ? 0 : one - other;
}

function readNames(byName: Stored, groupOrder: string[]): KitchenOptionalSortConfig["byName"] {
  const names: KitchenOptionalSortConfig["byName"] = {};
  for (const [key, value] of Object.entries(byName)) {
    const entry = recordOf(value);
    const name = cleanName(entry.name) || cleanName(key);
    if (name === "") continue;
    const rank = Math.max(1, Math.floor(Number(entry.rank) || 1));
    names[normalizeKitchenSortName(name)] = { name, group: groupWithin(entry.group, groupOrder), rank };
  }
  return names;
}
