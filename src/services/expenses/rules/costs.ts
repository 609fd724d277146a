import { type Cents, readNumber } from "../../../base/money";
import { isRecord, recordOf } from "../../../base/text";

/** What a restaurant costs, as its branch has set it. Amounts are decimal, as the document has them. */
export interface Costs {
  /** A month. */
  rentAmount: number;
  insuranceUtilitiesAmount: number;
  /** A day, unless each weekday has wages of its own. */
  laborDailyAmount: number;
  laborWeeklyEnabled: boolean;
  /** From Sunday on. */
  laborByDayOfWeek: number[];
  /** 0.45 is 45 percent of the sales. */
  foodCleanPackagingRatio: number;
  merchantFeePercent: number;
}

/** Each weekday's wages have a name of their own. */
export type CostName = Exclude<keyof Costs, "laborByDayOfWeek"> | `laborByDayOfWeek.${number}`;

/** These costs as the document has them. */
export function partOf(costs: Costs, names: readonly CostName[]): Record<string, unknown> {
  const { laborByDayOfWeek: wages, ...others } = costs;
  const named = (fields: object, before = "") =>
    Object.entries(fields).filter(([name]) => names.some((one) => one === before + name));
  const days = named(wages, "laborByDayOfWeek.");
  return {
    ...Object.fromEntries(named(others)),
    // an empty record would take all days away
    ...(days.length > 0 && { laborByDayOfWeek: Object.fromEntries(days) }),
  };
}

/** From whatever the branch's document holds; older ones have insurance and utilities apart. */
export function readCosts(stored: unknown): Costs {
  const fields = recordOf(stored);
  const amount = (value: unknown) => readNumber(value) ?? 0;
  const wages = isRecord(fields.laborByDayOfWeek) ? fields.laborByDayOfWeek : {};
  return {
    rentAmount: amount(fields.rentAmount),
    insuranceUtilitiesAmount:
      fields.insuranceUtilitiesAmount === undefined || fields.insuranceUtilitiesAmount === null
        ? amount(fields.insuranceAmount) + amount(fields.utilitiesAmount)
        : amount(fields.insuranceUtilitiesAmount),
    laborDailyAmount: amount(fields.laborDailyAmount),
    laborWeeklyEnabled: fields.laborWeeklyEnabled === true,
    laborByDayOfWeek: Array.from({ length: 7 }, (_, day) => Math.max(0, amount(wages[day]))),
    foodCleanPackagingRatio: rate(fields.foodCleanPackagingRatio, 0.45),
    merchantFeePercent: rate(fields.merchantFeePercent, 3.5),
  };
}

/** An emptied field is 0. Only what is missing or makes no sense is as usual. */
function rate(stored: unknown, usual: number): number {
  if (stored === null || stored === "") return 0;
  const value = readNumber(stored);
  return value === undefined || value < 0 ? usual : value;
}

interface Period {
  /** Each with its weekday, 0 for Sunday, and the part of it that counts: 1 for a whole one. */
  days: readonly { weekday: number; part: number }[];
  salesBase: Cents;
  /** What cards have brought. */
  card: Cents;
  /** Dishes of platform orders that were cancelled after they were made. */
  lost?: Cents;
}

/** In cents with their fractions. */
export interface Expenses {
  rent: Cents;
  labor: Cents;
  utilities: Cents;
  food: Cents;
  foodLoss: Cents;
  cardFee: Cents;
  total: Cents;
  /** What the sales leave. */
  net: Cents;
}

export function expensesOf(costs: Costs, { days, salesBase, card, lost = 0 }: Period): Expenses {
  const sum = (amountOf: (weekday: number) => number) =>
    days.reduce((all, { weekday, part }) => all + Math.max(0, amountOf(weekday)) * part * 100, 0);
  const { laborWeeklyEnabled, laborByDayOfWeek, laborDailyAmount, foodCleanPackagingRatio } = costs;
  const parts = {
    // a month has 30 days, whatever the calendar says
    rent: sum(() => costs.rentAmount / 30),
    labor: sum((weekday) => (laborWeeklyEnabled ? (laborByDayOfWeek[weekday] ?? 0) : laborDailyAmount)),
    utilities: sum(() => costs.insuranceUtilitiesAmount / 30),
    food: Math.max(0, salesBase) * foodCleanPackagingRatio,
    foodLoss: lost * foodCleanPackagingRatio,
    cardFee: (Math.max(0, card) * costs.merchantFeePercent) / 100,
  };
  // each is shown, and what is shown adds up
  for (const name of Object.keys(parts) as (keyof typeof parts)[]) parts[name] = Math.round(parts[name]);
  const total = Object.values(parts).reduce((all, part) => all + part, 0);
  return { ...parts, total, net: Math.round(salesBase) - total };
}
