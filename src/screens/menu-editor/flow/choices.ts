import { firstText, readFlag, textOf } from "../../../base/text";
import { normalizeCustomizationRules } from "../../../services/menu/rules/customization-rules";
import type { CustomizationRules, MenuCard } from "../../../services/menu/rules/menu-types";
import { readMenuPrice } from "../../../services/menu/rules/prices";
import { nextCount, withCount as withChoice } from "../../../services/menu/rules/quick/quick-choices";
import { sizeOf, withCount } from "../../../services/menu/rules/quick/quick-entries";
import { reachableLeast } from "../../../services/menu/rules/quick/quick-missing";
import { namesOf } from "../../../services/menu/rules/quick/quick-tree";
import { readKitchenTexts } from "../../../services/orders/rules/items/kitchen-texts";
import type { PathEntry } from "../../../services/orders/rules/items/line";
import { isSoldOut, partOf } from "./card";
import { cardsOn, type Flow, type FlowMenu, type Pick } from "./flow";

/** A card of whose options some can or have to be chosen. */
export interface Choice {
  /** Cards with one key share what is chosen. Without a key nothing can be chosen. */
  key: string;
  /** Where its picks are kept: where an option costs something, each page has its own. */
  page: string;
  options: readonly ChoiceOption[];
  rules: CustomizationRules;
}

interface ChoiceOption {
  id: string;
  label: string;
  price: number;
  /** Its price can be read: else it is chosen by nobody, as it would cost nothing. */
  hasPrice: boolean;
  isDefault: boolean;
  prep?: string;
  /** For one of it. */
  entry: PathEntry;
}

const read = new WeakMap<MenuCard, Omit<Choice, "page"> & { isPriced: boolean }>();

/** Nothing for a card of another kind. */
export function choiceOn(page: string, card: MenuCard): Choice | undefined {
  if (partOf(card) !== "choice") return undefined;
  const known = read.get(card) ?? readChoice(card);
  read.set(card, known);
  const { isPriced, ...choice } = known;
  return { ...choice, page: isPriced ? page : "" };
}

function readChoice(card: MenuCard) {
  const key = textOf(card.choiceKey);
  const stored = Array.isArray(card.options) ? card.options : [];
  const names = namesOf(stored);
  const options = stored.map((option, at): ChoiceOption => {
    const id = names[at]!;
    const label = firstText(option.label, id);
    const read = readMenuPrice(option.price);
    const price = read ?? 0;
    const isDefault = readFlag(option.default);
    const entry: PathEntry = {
      id: `choice:${key}:${id}`,
      label,
      price,
      count: 1,
      isDefault,
      ...sizeOf({ receiptFontScale: card.receiptFontScale ?? 0 }),
      ...readKitchenTexts({ ...option }),
    };
    return {
      id,
      label,
      price,
      hasPrice: read !== undefined,
      isDefault,
      entry,
      ...(option.prep && { prep: option.prep }),
    };
  });
  const rules = normalizeCustomizationRules(card.rules);
  const minNumber = readFlag(card.required) ? Math.max(1, rules.minNumber) : rules.minNumber;
  return { key, options, rules: { ...rules, minNumber }, isPriced: options.some(({ price }) => price !== 0) };
}

export const isOptionSoldOut = (menu: FlowMenu, { id, label, prep }: ChoiceOption) =>
  menu.isSoldOut({ kind: "item", id, title: label, ...(prep && { prep }) });

const isOf = (pick: Pick, { key, page }: Choice) =>
  pick.kind === "choice" && pick.card === key && pick.page === page;

/** What is chosen and can be had, in the order of the taps. What has left the menu meanwhile stays chosen. */
export function chosenOf(menu: FlowMenu, flow: Flow, choice: Choice): Pick[] {
  const gone = choice.options.filter((option) => isOptionSoldOut(menu, option)).map(({ entry }) => entry.id);
  return flow.picks.filter((pick) => isOf(pick, choice) && !gone.includes(pick.entry.id));
}

export function tapOption(menu: FlowMenu, flow: Flow, choice: Choice, id: string, takesOne = false): Flow {
  const option = choice.options.find((other) => other.id === id);
  if (!option || choice.key === "" || isOptionSoldOut(menu, option)) return flow;
  const chosen = chosenOf(menu, flow, choice);
  const before = chosen.map(({ entry }) => ({ id: entry.id, count: entry.count }));
  const count = before.find((other) => other.id === option.entry.id)?.count ?? 0;
  const next = nextCount(choice.rules, count, takesOne ? "one" : undefined);
  if (next === count) return flow;
  const after = withChoice(before, { id: option.entry.id, count: next }, choice.rules);
  const picks = after.map((one): Pick => {
    const known = chosen.find(({ entry }) => entry.id === one.id);
    return known ? { ...known, entry: withCount(known.entry, one) } : pickOf(choice, option);
  });
  return { ...flow, picks: [...flow.picks.filter((pick) => !isOf(pick, choice)), ...picks] };
}

const pickOf = ({ key, page }: Choice, { entry }: ChoiceOption): Pick => ({
  kind: "choice",
  page,
  card: key,
  entry,
});

/** Where nothing is chosen, the first default that there is. */
export function withDefaultOption(menu: FlowMenu, flow: Flow, choice: Choice): Flow {
  if (choice.key === "" || chosenOf(menu, flow, choice).length > 0) return flow;
  const first = choice.options.find(
    (option) => option.isDefault && option.hasPrice && !isOptionSoldOut(menu, option),
  );
  if (!first) return flow;
  return { ...flow, picks: [...flow.picks.filter((pick) => !isOf(pick, choice)), pickOf(choice, first)] };
}

/** How many are still to be chosen. */
export function missingOf(menu: FlowMenu, flow: Flow, choice: Choice): number {
  if (choice.key === "") return 0;
  const left = choice.options.filter((option) => !isOptionSoldOut(menu, option)).length;
  const total = chosenOf(menu, flow, choice).reduce((sum, { entry }) => sum + entry.count, 0);
  return Math.max(0, reachableLeast(choice.rules, left) - total);
}

/** Rules can have changed since something was chosen. */
function isTooMuch(menu: FlowMenu, flow: Flow, choice: Choice): boolean {
  const { maxOptions, maxQuantity, allowMultiple } = choice.rules;
  const chosen = chosenOf(menu, flow, choice);
  return (
    (maxOptions > 0 && chosen.length > maxOptions) ||
    chosen.some(({ entry }) => entry.count > (allowMultiple ? maxQuantity : 1))
  );
}

/** The choices beside a NEXT card for which it waits. */
export function awaitedBy(menu: FlowMenu, flow: Flow, page: string, step: MenuCard): MenuCard[] {
  const keys = Array.isArray(step.dependsOnChoiceKeys) ? step.dependsOnChoiceKeys.map(textOf) : [];
  return [...new Set(keys)].flatMap((key) => {
    const card = cardsOn(menu, page).find(
      (other) => key !== "" && choiceOn(page, other)?.key === key && !isSoldOut(menu, other),
    );
    const choice = card && choiceOn(page, card);
    return choice && (missingOf(menu, flow, choice) > 0 || isTooMuch(menu, flow, choice)) ? [card] : [];
  });
}

/** The first page on the way that lacks a choice. */
export function findLacking(menu: FlowMenu, flow: Flow): string | undefined {
  return flow.way.find((page) =>
    choicesOnWay(menu, { ...flow, way: [page] }).some((choice) => missingOf(menu, flow, choice) > 0),
  );
}

/**
 * The choices on the way; one page after the other, each in the order of its cards. One that is sold out as a whole takes no
 * tap, so it demands nothing: else its dish could not be sold.
 */
export function choicesOnWay(menu: FlowMenu, { way }: Flow): Choice[] {
  return [...new Set(way)].flatMap((page) =>
    cardsOn(menu, page).flatMap((card) => (isSoldOut(menu, card) ? [] : (choiceOn(page, card) ?? []))),
  );
}

/** Once an option costs something, or nothing any more, its choice is kept elsewhere. */
export function withChoicesInPlace(menu: FlowMenu, flow: Flow): Flow {
  // also one that is sold out as a whole: elsewhere its options would be sold all the same
  const choices = flow.way.flatMap((page) =>
    cardsOn(menu, page).flatMap((card) => choiceOn(page, card) ?? []),
  );
  const ids = new Set<string>();
  const picks = flow.picks.flatMap((pick) => {
    if (pick.kind !== "choice") return pick;
    const pages = choices.filter(({ key }) => key === pick.card).map(({ page }) => page);
    const page = pages.includes(pick.page) ? pick.page : (pages[0] ?? pick.page);
    const id = `${page} ${pick.entry.id}`;
    if (ids.has(id)) return [];
    ids.add(id);
    return page === pick.page ? pick : { ...pick, page };
  });
  return { ...flow, picks };
}
