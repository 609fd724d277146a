import { readFlag } from "../../../base/text";
import { doesOf, nameOf } from "../../../services/menu/rules/cards/behavior";
import type { MenuCard } from "../../../services/menu/rules/menu-types";
import { noPriceText, priceOf } from "../../../services/menu/rules/prices";
import type { OrderLine } from "../../../services/orders/rules/items/line";
import {
  adminTargetOf,
  defaultLevelOf,
  entryOf,
  hasPrice,
  isExtra,
  isSoldOut,
  isStep,
  levelsOf,
  nextStepOf,
  offEntryOf,
  type Part,
  partOf,
  targetOf,
} from "./card";
import {
  awaitedBy,
  type Choice,
  choiceOn,
  chosenOf,
  findLacking,
  tapOption,
  withChoicesInPlace,
  withDefaultOption,
} from "./choices";
import { cardsOn, type Flow, type FlowMenu, hasPage, NO_FLOW, type Pick, shownPage } from "./flow";
import { goneParts, isGone, lineOf } from "./line";

/** What a tap on the menu does. */
export interface Step {
  flow: Flow;
  /** The dish is put together. */
  line?: OrderLine;
  /** What was chosen for it and has sold out meanwhile. */
  without?: string[];
  /** What the person has to know. */
  says?: string;
}

const NO_PAGE = "❌ Submenu not found for this view.";

export interface CardTap {
  /** On the page that is shown. */
  id: string;
  /** An option of a choice, or the level of an extra. */
  option?: string | undefined;
  /** One less of an option that can be had several times. */
  takesOne?: boolean;
}

export function tapCard(menu: FlowMenu, flow: Flow, tap: CardTap): Step {
  const page = shownPage(flow);
  const card = cardsOn(menu, page).find(({ id }) => id === tap.id);
  if (page === undefined || !card || isSoldOut(menu, card)) return { flow };
  const tapped: Record<Part, () => Step> = {
    item: () => tapItem(menu, flow, page, card),
    extra: () => tapExtra(flow, page, card, tap),
    choice: () => tapChoice(menu, flow, choiceOn(page, card)!, tap),
    step: () => tapStep(menu, flow, page, card),
    nothing: () => ({ flow }),
  };
  return tapped[partOf(card)]();
}

function tapChoice(menu: FlowMenu, flow: Flow, choice: Choice, { option, takesOne }: CardTap): Step {
  const unpriced = choice.options.find(({ id, hasPrice }) => id === option && !hasPrice);
  const isChosen = chosenOf(menu, flow, choice).some(({ entry }) => entry.id === unpriced?.entry.id);
  if (unpriced && !isChosen) return { flow, says: noPriceText(unpriced.label) };
  return { flow: option === undefined ? flow : tapOption(menu, flow, choice, option, takesOne) };
}

function tapStep(menu: FlowMenu, flow: Flow, page: string, card: MenuCard): Step {
  const step = awaitedBy(menu, flow, page, card).length > 0 ? undefined : nextStepOf(card);
  if (step === "finishes") return finish(menu, flow);
  return step ? openPage(menu, flow, step.opens) : { flow };
}

function tapItem(menu: FlowMenu, flow: Flow, page: string, card: MenuCard): Step {
  if (priceOf(card) === undefined) return { flow, says: noPriceText(nameOf(card)) };
  const target = targetOf(card);
  if (target !== "") return pickAndOpen(menu, flow, card, target);
  const does = doesOf(card, "photo");
  if (does === "opens") return { flow };
  const picked = withItem(flow, page, card);
  const waits = does !== "sells" && cardsOn(menu, page).some(isStep);
  return waits ? { flow: picked } : finish(menu, picked, flow);
}

/** In Admin Mode cards only lead on. They are picked, or a size would later sell without its dish. */
export function tapAsAdmin(menu: FlowMenu, flow: Flow, id: string): Step {
  const card = cardsOn(menu, shownPage(flow)).find((other) => other.id === id);
  const target = card ? adminTargetOf(card) : "";
  if (!card || target === "") return { flow };
  const isPart = !isStep(card) && !isExtra(card);
  return isPart ? pickAndOpen(menu, flow, card, target) : openPage(menu, flow, target);
}

function pickAndOpen(menu: FlowMenu, flow: Flow, card: MenuCard, target: string): Step {
  const page = shownPage(flow)!;
  return openPage(menu, withItem(flow, page, card, page === target ? undefined : flow.way.length), target);
}

export function openPage(menu: FlowMenu, flow: Flow, page: string): Step {
  if (!hasPage(menu, page)) return { flow: NO_FLOW, says: NO_PAGE };
  const way = shownPage(flow) === page ? flow.way : [...flow.way, page];
  return { flow: withDefaults(menu, { ...flow, way }) };
}

/** The page on screen leaves the way, with all that belongs to it alone. */
export function goBack(menu: FlowMenu, flow: Flow): Step {
  const way = flow.way.slice(0, -1);
  const page = way.at(-1);
  if (page === undefined) return { flow: NO_FLOW };
  if (!hasPage(menu, page)) return { flow: NO_FLOW, says: NO_PAGE };
  const stays = ({ kind, page: own, card, opened }: Pick) => {
    if (opened === way.length) return false;
    return kind === "choice" && own === "" ? isChosenOn(menu, way, card) : way.includes(own);
  };
  return { flow: withDefaults(menu, { way, picks: flow.picks.filter(stays) }) };
}

function isChosenOn(menu: FlowMenu, way: readonly string[], key: string): boolean {
  return way.some((page) => cardsOn(menu, page).some((card) => choiceOn(page, card)?.key === key));
}

/** `before` holds when it is refused: the card that was just tapped is not picked then. */
function finish(menu: FlowMenu, flow: Flow, before = flow): Step {
  const lacking = findLacking(menu, flow);
  if (lacking !== undefined) {
    const way = shownPage(before) === lacking ? before.way : [...before.way, lacking];
    return { flow: { ...before, way }, says: "Please make all required selections first." };
  }
  const gone = flow.picks.find((pick) => pick.kind === "item" && isGone(menu, pick));
  if (gone) return { flow: before, says: `${gone.entry.label} has just sold out.` };
  const line = lineOf(menu, flow);
  return line
    ? { flow: NO_FLOW, line, without: goneParts(menu, flow) }
    : { flow: before, says: "Please select an item first." };
}

/** Default extras are on, also those that were switched off before, and no choice is empty that has a default. */
export function withDefaults(menu: FlowMenu, flow: Flow): Flow {
  const page = shownPage(flow);
  if (page === undefined) return flow;
  return cardsOn(menu, page).reduce((changed, card) => {
    if (isSoldOut(menu, card)) return changed;
    const choice = choiceOn(page, card);
    if (choice) return withDefaultOption(menu, changed, choice);
    return isExtra(card) && readFlag(card.default) && hasPrice(card)
      ? withExtra(changed, page, card)
      : changed;
  }, flow);
}

/** News of the menu change nothing that was chosen. Only a page that is gone cannot be shown any more. */
export function keepFlow(menu: FlowMenu, flow: Flow): Step {
  const page = shownPage(flow);
  // the same one: guests who have begun nothing are told by it
  if (page === undefined) return { flow };
  if (!hasPage(menu, page)) return { flow: NO_FLOW, says: NO_PAGE };
  return { flow: withChoicesInPlace(menu, flow) };
}

/** Whether more would be lost than a page that somebody has only looked at. */
export function isHalfMade(menu: FlowMenu, flow: Flow): boolean {
  const [first, ...others] = flow.way;
  if (first === undefined || others.length > 0) return others.length > 0;
  const say = ({ kind, card, level, entry }: Pick) =>
    JSON.stringify([kind, card, level, entry.id, entry.count]);
  const usual = new Set(openPage(menu, NO_FLOW, first).flow.picks.map(say));
  return flow.picks.some((pick) => !usual.has(say(pick)));
}

function tapExtra(flow: Flow, page: string, card: MenuCard, { option }: CardTap): Step {
  const level = levelsOf(card).find(({ id }) => id === option)?.id;
  const isLeaving = level === undefined && isOn(flow, page, card);
  if (isLeaving) return { flow: withoutExtra(flow, page, card) };
  if (!hasPrice(card, level)) return { flow, says: noPriceText(nameOf(card)) };
  return { flow: withExtra(flow, page, card, level) };
}

function withoutExtra(flow: Flow, page: string, card: MenuCard): Flow {
  const picks = flow.picks.filter((pick) => !isExtraOf(pick, page, card));
  const entry = readFlag(card.default) ? offEntryOf(card) : undefined;
  return { ...flow, picks: entry ? [...picks, { kind: "off", page, card: card.id, entry }] : picks };
}

const isExtraOf = (pick: Pick, page: string, card: MenuCard) =>
  (pick.kind === "extra" || pick.kind === "off") && pick.page === page && pick.card === card.id;

const isOn = ({ picks }: Flow, page: string, card: MenuCard) =>
  picks.some((pick) => isExtraOf(pick, page, card) && pick.kind === "extra");

function withExtra(flow: Flow, page: string, card: MenuCard, level = defaultLevelOf(card)): Flow {
  const before = flow.picks.find((pick) => isExtraOf(pick, page, card));
  if (before?.kind === "extra" && before.level === level) return flow;
  const pick: Pick = {
    kind: "extra",
    page,
    card: card.id,
    entry: entryOf(card, level),
    ...(level !== undefined && { level }),
  };
  if (before?.kind === "extra") return withPick(flow, before, pick);
  return { ...flow, picks: [...flow.picks.filter((other) => other !== before), pick] };
}

/** It takes the place of the same card, or of one with the same title: nobody means both. */
function withItem(flow: Flow, page: string, card: MenuCard, opened?: number): Flow {
  const entry = entryOf(card);
  const isSame = (pick: Pick) =>
    pick.kind === "item" && pick.page === page && (pick.card === card.id || pick.entry.label === entry.label);
  const before = flow.picks.find(isSame);
  const first = before?.opened ?? opened;
  const pick: Pick = {
    kind: "item",
    page,
    card: card.id,
    entry,
    ...(first !== undefined && { opened: first }),
  };
  return before ? withPick(flow, before, pick) : { ...flow, picks: [...flow.picks, pick] };
}

function withPick(flow: Flow, before: Pick, pick: Pick): Flow {
  return { ...flow, picks: flow.picks.map((other) => (other === before ? pick : other)) };
}
