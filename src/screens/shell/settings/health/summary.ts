import { DAY, dayKey, MINUTE } from "../../../../base/time";
import type { Difference } from "../../../../services/orders/rules/money/differences";

/** What the cloud's check of a day has to say, from its documents to the words on the screen. */

/** As the check has written it about one order. Nothing in it is certain to be there. */
export interface OrderReport {
  id: string;
  fields: Record<string, unknown>;
}

export interface CheckedDay {
  lastCheckedAt: number;
  /** Of a long day only some are read, but all that need review. */
  reports: readonly OrderReport[];
  /** Of the whole day. */
  checked: number;
  matching: number;
}

export interface OrderRow {
  id: string;
  state: "new" | "old" | "ok";
  order: string;
  detail: string;
}

/** The check's day may be that of the restaurant or of the world: both, and the days before, the likeliest first. */
export function possibleDays(now: number): string[] {
  const days = [now, now - DAY].flatMap((time) => [
    new Date(time).toISOString().slice(0, 10).replaceAll("-", ""),
    dayKey(time),
  ]);
  return [...new Set(days)];
}

export function needsReview({ fields }: OrderReport): boolean {
  return fields.match !== true && fields.alertable === true;
}

export function reviewText(count: number): string {
  return `${count} new ${count === 1 ? "order needs" : "orders need"} review`;
}

const MOST_OLD = 15;
const MOST_OK = 30;

export function summarizeDay({ reports, checked, matching }: CheckedDay) {
  const rows = [...reports].sort((one, other) => checkedAt(other) - checkedAt(one)).map(orderRow);
  const of = (state: OrderRow["state"]) => rows.filter((row) => row.state === state);
  const flagged = checked - matching;
  const old = flagged - of("new").length;
  const more = matching - MOST_OK;
  const mode = reports.map(({ fields }) => String(fields.itemParityMode ?? "").trim()).find(Boolean);
  return {
    areItemsEnforced: !mode || mode.toLowerCase() === "enforce",
    counts: `${checked} checked · ${matching} OK · ${flagged} flagged${old > 0 ? ` (${old} old/test)` : ""}`,
    rows: [...of("new"), ...of("old").slice(0, MOST_OLD), ...of("ok").slice(0, MOST_OK)],
    hint: checked === 0 ? "No orders checked yet for this day." : more > 0 ? `+ ${more} more OK` : "",
  };
}

const checkedAt = ({ fields }: OrderReport) => Number(fields.checkedAtMs) || 0;

function orderRow(report: OrderReport): OrderRow {
  const { id, fields } = report;
  const state = fields.match === true ? "ok" : needsReview(report) ? "new" : "old";
  const differing = Array.isArray(fields.mismatchFields) ? fields.mismatchFields : [];
  return {
    id,
    state,
    order: `#${fields.orderNumber || fields.orderId || id}`,
    detail:
      state === "ok" ? "totals & payments match" : differing.slice(0, 4).map(psHealthFieldLabel).join(", "),
  };
}

const LABELS: Record<string, string> = {
  totalCents: "Total",
  subtotalCents: "Subtotal",
  taxCents: "Tax",
  paidCents: "Paid",
  cashCents: "Cash",
  cardCents: "Card",
  balanceDueCents: "Balance due",
  paymentStatus: "Payment status",
  paymentsCount: "Payments count",
  paymentRefs: "Payment refs",
  serviceFeeCents: "Service fee",
  discountCents: "Discount",
  items: "Items",
} satisfies Record<Difference | "paymentsCount" | "items", string>;

function psHealthFieldLabel(name: unknown): string {
  return LABELS[String(name)] ?? String(name);
}

export function psHealthRelTime(time: number, now: number): string {
  if (!time) return "—";
  if (time > now) return "just now";
  const minutes = Math.round((now - time) / MINUTE);
  if (minutes < 1) return "moments ago";
  if (minutes < 60) return ago(minutes, "min");
  const hours = Math.round(minutes / 60);
  return hours < 24 ? ago(hours, "hr") : ago(Math.round(hours / 24), "day");
}

const ago = (count: number, unit: string) => `${count} ${unit}${count === 1 ? "" : "s"} ago`;
