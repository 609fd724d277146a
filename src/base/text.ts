/** The trimmed text of a text or number; empty for anything else. */
export function textOf(value: unknown): string {
  if (typeof value === "string") return value.trim();
  return typeof value === "number" && Number.isFinite(value) ? String(value) : "";
}

/** A word that is compared: trimmed, in small letters. */
export function wordOf(value: unknown): string {
  return textOf(value).toLowerCase();
}

/** The first value that has text. */
export function firstText(...values: unknown[]): string {
  for (const value of values) {
    const text = textOf(value);
    if (text !== "") return text;
  }
  return "";
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** What was stored or sent, when it is a record. */
export function asRecord(value: unknown): Record<string, unknown> | undefined {
  return isRecord(value) ? value : undefined;
}

/** The same, or a record without any field. */
export function recordOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

/** "Tea", "Tea and Soup", "Tea, Soup, Rice, Beans and 9 more". */
export function joinNames(names: readonly string[], most = 4): string {
  const more = names.length - most;
  // a single one more has room for its name
  const [first, last = ""] =
    more > 1 ? [names.slice(0, most), `${more} more`] : [names.slice(0, -1), names.at(-1)];
  return first.length > 0 ? `${first.join(", ")} and ${last}` : last;
}

/** A flag as it is stored: true, 1, "1", "true", "yes" or "on". */
export function readFlag(value: unknown): boolean {
  return value === true || ["1", "true", "yes", "on"].includes(wordOf(value));
}

/** Nothing where the text is none. Older browsers have no `URL.canParse` to ask first. */
export function readAddress(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base);
  } catch {
    return undefined;
  }
}

/** An address that a browser opens. */
export function isWebAddress(text: string): boolean {
  return /^https?:\/\//i.test(text) && readAddress(text) !== undefined;
}

/** The message of whatever was thrown. */
export function messageOf(error: unknown): string {
  if (error instanceof Error) return error.message;
  return isRecord(error) && typeof error.message === "string" ? error.message : String(error);
}

const natural = new Intl.Collator("en", { numeric: true, sensitivity: "base" });

/** The order that people expect, "Item 2" before "Item 10", on every device the same. */
export const naturalOrder: (one: string, other: string) => number = natural.compare;

/** The order in which the cloud lists ids. */
export function idOrder(one: string, other: string): number {
  return one < other ? -1 : one > other ? 1 : 0;
}
