import { type Cents, fromCents } from "../../base/money";
import { readTime } from "../../base/time";

const DOLLARS = new Intl.NumberFormat(undefined, { style: "currency", currency: "USD" });

/** "$1,234.50", as the device's language writes it. */
export function dollars(cents: Cents): string {
  return DOLLARS.format(fromCents(cents));
}

/** Empty for what names no moment. */
export function momentText(value: unknown): string {
  const time = readTime(value);
  return time === undefined ? "" : new Date(time).toLocaleString();
}
