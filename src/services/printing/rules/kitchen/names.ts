import { textOf } from "../../../../base/text";

/**
 * Names of options and categories are compared without regard to letter case and blanks, and put in order without
 * regard to accents either, as the device's language does it.
 */
export function normalizeKitchenSortName(value: unknown): string {
  return cleanName(value).toLowerCase();
}

export function cleanName(value: unknown): string {
  return textOf(value).replace(/\s+/g, " ").trim();
}

const collator = new Intl.Collator(undefined, { sensitivity: "base" });

/** Below 0, 0 or above 0, as `sort` takes it; 0 also for names that differ in case or accents only. */
export function compareNames(one: string, other: string): number {
  return collator.compare(one, other);
}

const CODES = ["US\\$", "USD", "EUR", "GBP", "ILS", "NIS", "SAR", "QAR", "AED", "KWD", "BHD", "OMR"]
  .concat("JOD", "JD", "EGP", "TRY")
  .join("|");
const MARK = `(?:${CODES}|\\$)`;
const PRICES = [
  `\\(\\s*[+-]?\\s*${MARK}\\s*[\\d.,]+\\s*\\)`,
  `\\s*[+-]?\\s*${MARK}\\s*[\\d.,]+`,
  `[\\d.,]+\\s*(?:${CODES})`,
].map((pattern) => new RegExp(pattern, "gi"));

/** The name under which a printed option is looked up: "Extra Cheese (+$1.50)" is "extra cheese". */
export function normalizeKitchenSortLookupName(label: string): string {
  return normalizeKitchenSortName(PRICES.reduce((text, price) => text.replace(price, ""), label));
}
