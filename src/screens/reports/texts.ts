import type { Cents } from "../../base/money";
import { twoDigits } from "../../base/time";
import { priceText } from "../../services/printing/rules/text";

/** How the reports write amounts and times, on the screen and on paper. */

/** "$12.50", "$-5.00" */
export function formatCurrency(cents: Cents): string {
  return priceText(wholeCents(cents));
}

/** An amount that is taken off: "-$5.00" */
export function deductionText(cents: Cents): string {
  return `-${formatCurrency(Math.abs(cents))}`;
}

/** Shares have fractions of a cent, whose binary form can lie just below a half. */
function wholeCents(cents: number): number {
  const rounded = Math.round(Number(Math.abs(cents).toPrecision(12)));
  return ((cents < 0 ? -rounded : rounded) || 0) / 100;
}

const DATE_TIME = new Intl.DateTimeFormat(undefined, {
  year: "numeric",
  month: "numeric",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
  second: "2-digit",
});

/** Empty for no time, as the other two. */
export function momentText(time: number | undefined): string {
  return time === undefined ? "" : DATE_TIME.format(time);
}

/** "05/04/26" */
export function formatReportDateOnly(time: number | undefined): string {
  if (time === undefined) return "";
  const date = new Date(time);
  return [date.getMonth() + 1, date.getDate(), date.getFullYear() % 100].map(twoDigits).join("/");
}

/** "13:29:12" */
export function formatReportTimeOnly(time: number | undefined): string {
  if (time === undefined) return "";
  const date = new Date(time);
  return [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(":");
}

export function rangeText({ start, end }: { start: string; end: string }): string {
  return start === end ? start : `${start} → ${end}`;
}
