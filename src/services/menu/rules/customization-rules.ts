import { readNumber } from "../../../base/money";
import { recordOf } from "../../../base/text";
import type { CustomizationRules } from "./menu-types";

/** A group's rules in full, whatever was stored. */
export function normalizeCustomizationRules(stored: unknown): CustomizationRules {
  const rules = recordOf(stored);
  const allowMultiple = Boolean(rules.allowMultiple);
  const noLimit = allowMultiple ? 0 : 1;
  // an emptied field means no limit, an absent one the default
  const maxOptions = rules.maxOptions === "" ? 0 : (readNumber(rules.maxOptions) ?? noLimit);
  return {
    minNumber: Math.max(0, Math.floor(readNumber(rules.minNumber) ?? 0)),
    maxQuantity: Math.max(1, Math.floor(readNumber(rules.maxQuantity) ?? 1)),
    allowMultiple,
    maxOptions: Math.max(0, Math.floor(maxOptions)),
  };
}

/** The most that can be chosen of a group with this many options. A minimum above it would hold up every order. */
export function mostSelections(rules: CustomizationRules, options: number): number {
  const different = Math.min(options, rules.maxOptions || options);
  return different * (rules.allowMultiple ? rules.maxQuantity : 1);
}
