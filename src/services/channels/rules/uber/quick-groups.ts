/*
 * Fills in the stored rules of an option group and turns options, groups and cards into strings
 * that can be compared. The rules go into a group's signature with their defaults filled in, and
 * its options go in sorted, so neither a default left unwritten nor another order of options sets
 * two groups apart. A choice card is compared as a group; other cards are told apart by id, title
 * and price.
 */
import { recordOf } from "../../../../base/text";
import type { CustomizationRules, QuickCustomization } from "../../../menu/rules/menu-types";
import { readMenuPrice } from "../../../menu/rules/prices";
import { type Card, countOf, fieldOf, optionKindOf, titleOf } from "./pages";

/** Groups of options as a quick menu has them, and which of them say the same. */

export const priceOf = ({ price }: { price?: unknown }) => readMenuPrice(price) ?? 0;

export interface QuickRules extends CustomizationRules {
  /** The limit is set to 0, which is none. */
  explicitZeroMaxQuantity: boolean;
  explicitZeroMaxOptions: boolean;
}

/**
 * With only allowMultiple set, maxOptions becomes 0 but explicitZeroMaxOptions stays false,
 * because the key is absent. A stored maxOptions of null beside it gives the same 0 with the flag
 * true, which makes the group unlimited.
 */
export function rulesOf(stored: QuickCustomization["rules"]): QuickRules {
  const rules: Partial<Record<keyof CustomizationRules, unknown>> = recordOf(stored);
  const allowMultiple = Boolean(rules.allowMultiple);
  const usual = allowMultiple ? 0 : 1;
  const maxOptions = rules.maxOptions === null ? usual : (countOf(rules.maxOptions) ?? usual);
  const maxQuantity = countOf(rules.maxQuantity) ?? 1;
  return {
    minNumber: countOf(rules.minNumber) ?? 0,
    maxQuantity,
    allowMultiple,
    maxOptions,
    explicitZeroMaxQuantity: "maxQuantity" in rules && maxQuantity === 0,
    explicitZeroMaxOptions: "maxOptions" in rules && maxOptions === 0,
  };
}

export const isUnlimited = (rules: QuickRules) =>
  rules.explicitZeroMaxQuantity || rules.explicitZeroMaxOptions;

export const labelOf = (option: object | undefined) => (option ? fieldOf(option, "label", "title") : "");

/** The label of a single option, which names the whole group. */
export function onlyLabel({ options }: QuickCustomization): string {
  const labels = (Array.isArray(options) ? options : []).map(labelOf).filter((label) => label !== "");
  return labels.length === 1 ? labels[0]! : "";
}

/** By signatures, what says and costs the same is offered once. */
export function signatureOfOptions(options: unknown): string {
  return (Array.isArray(options) ? options : [])
    .filter((option) => labelOf(option) !== "")
    .map((option) => `${labelOf(option).toLowerCase()}:${priceOf(option).toFixed(2)}`)
    .sort()
    .join("|");
}

export function signatureOfGroup(
  { options, rules: stored }: Card | QuickCustomization,
  title: string,
): string {
  const rules = rulesOf(stored ?? undefined);
  const { minNumber, allowMultiple, maxOptions, maxQuantity } = rules;
  const count = Math.max(1, options?.length ?? 0);
  // Three options with maxOptions 2 and no allowMultiple give max_qty:2. A stored maxOptions of 0
  // counts as unlimited, so the number of options is written instead: max_qty:3.
  const most = !allowMultiple && maxOptions > 0 ? maxOptions : maxQuantity || count;
  return [
    title.toLowerCase().replace(/^cuztization\s+\d+$/, ""),
    `min:${minNumber}`,
    `max_qty:${isUnlimited(rules) ? count : most}`,
    `max_opts:${maxOptions}`,
    `multi:${allowMultiple ? 1 : 0}`,
    signatureOfOptions(options),
  ].join("||");
}

export function signatureOfCard(card: Card): string {
  if (optionKindOf(card) === "choice") return `choice||${signatureOfGroup(card, titleOf(card))}`;
  return ["direct", card.id, titleOf(card).toLowerCase(), priceOf(card).toFixed(2)].join("||");
}
