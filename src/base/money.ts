/** Whole cents. Every calculation counts in them; documents and screens carry decimal amounts. */
export type Cents = number;

/** More, of either sign, is no money of a restaurant, and could never be taken back by another amount. */
export const MOST_MONEY: Cents = 100_000_000;

/** Rounds half a cent away from zero, also where the binary form of the amount lies just below it (1.005). */
export function toCents(amount: number): Cents {
  const cents = Number((Math.abs(amount) * 100).toPrecision(15));
  return Math.round(cents) * (amount < 0 ? -1 : 1) || 0;
}

export function fromCents(cents: Cents): number {
  return cents / 100;
}

export function roundToCents(amount: number): number {
  return fromCents(toCents(amount));
}

/** A finite number, also from numeric text; nothing when the value is absent or unreadable, which is not 0. */
export function readNumber(value: unknown): number | undefined {
  if (typeof value === "string" && value.trim() === "") return undefined;
  if (typeof value !== "number" && typeof value !== "string") return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

export function readCents(amount: unknown): Cents | undefined {
  const number = readNumber(amount);
  return number === undefined ? undefined : toCents(number);
}

/** The same for sums, where an absent amount adds nothing. */
export function centsOf(amount: unknown): Cents {
  return readCents(amount) ?? 0;
}

/**
 * An amount as people and older records write it ("$1,234.50"); nothing when there is none. Where a comma stands that
 * groups no thousands ("9,50"), it could be anything.
 */
export function parseMoney(value: unknown): number | undefined {
  const text = typeof value === "string" ? value.replace(/[^\d.,-]/g, "") : "";
  if (text.includes(",") && !/^-?\d{1,3}(,\d{3})+(\.\d*)?$/.test(text)) return undefined;
  const number = typeof value === "string" ? Number.parseFloat(text.replaceAll(",", "")) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : undefined;
}

/** Shares an amount by these weights, to the cent: where rounding leaves most, the cents left over go. */
export function shareCents(cents: Cents, weights: readonly number[]): Cents[] {
  const sum = weights.reduce((all, weight) => all + weight, 0);
  if (sum === 0) return weights.map(() => 0);
  const exact = weights.map((weight) => (cents * weight) / sum);
  const shares = exact.map(Math.floor);
  const left = cents - shares.reduce((all, share) => all + share, 0);
  const places = [...exact.keys()].sort((one, other) => (exact[other]! % 1) - (exact[one]! % 1));
  for (const place of places.slice(0, left)) shares[place]!++;
  return shares;
}

/** "$12.50", "-$3.00" */
export function moneyText(cents: Cents): string {
  return `${cents < 0 ? "-" : ""}$${(Math.abs(cents) / 100).toFixed(2)}`;
}
