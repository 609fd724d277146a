import { currentTime } from "../../base/clock";
import { messageOf } from "../../base/text";
import { DAY, readTime, SECOND, startOfDay } from "../../base/time";
import { awaitAnswer } from "../../services/cloud/branch";
import { type CloudRecord, readRange, readRecords } from "../../services/cloud/records";
import type { DayRange } from "../../services/frames/messages";
import { hasUnsentWork, LONGEST_WAIT } from "../../services/orders/rules/order-row";
import { saleOf } from "../../services/orders/rules/sales/takings";
import { withSoundLists } from "../../services/orders/rules/today/sound-lists";
import { getReportOrderDate, isWithin, type Range, type ReportOrder, type Sale } from "./figures/dates";
import type { Payout } from "./figures/summary";

/** All that a report is made of: read together, and replaced together. */
export interface Run {
  branch: string;
  days: DayRange;
  /** Those that count in these days, in no order. */
  sales: readonly Sale[];
  payouts: readonly Payout[];
  employees: ReadonlyMap<string, string>;
  /** What could not be read, and what the figures lack for it. */
  missing: readonly string[];
}

/** A long range takes its time, and each of its days has so much. */
const DAY_LIMIT = 30 * SECOND;
/** A browser has six connections for the whole till. */
const AT_ONCE = 3;
/** A year that is typed wrong would keep the screen reading for hours. */
const MOST_DAYS = 3_660;

const LACKS = {
  payouts: "The payouts could not be read: Cash on Hand is without them.",
  paid: "Orders of other days that were paid on these could not be read.",
  due: "Orders of other days that are due on these could not be read.",
  late: "Orders of these days that reached the cloud later could not be read.",
  employees: "The employees could not be read: some names are missing.",
};

/** From midnight to midnight by this device's time. */
export function rangeOf({ start, end }: DayRange): Range {
  return { start: new Date(`${start}T00:00`).getTime(), end: new Date(`${end}T23:59:59.999`).getTime() };
}

/**
 * Reads what was made, due, paid or changed on these days, day by day: so nothing else on the till has to wait for a
 * busy month. Fails when the orders that were made cannot be read.
 */
export async function readRun(branch: string, days: DayRange): Promise<Run> {
  const range = rangeOf(days);
  if (range.end - range.start > MOST_DAYS * DAY) {
    throw new Error("These days are more than ten years. Please check the dates.");
  }
  const missing = new Set<string>();
  const tolerate = (lack: string) => (error: unknown) => {
    console.warn(`[REPORTS] ${lack}`, messageOf(error));
    missing.add(lack);
    return [] as CloudRecord[];
  };
  const path = (name: string) => `branches/${branch}/${name}`;
  const sales = new Map<string, Sale>();
  const take = (records: readonly CloudRecord[]) => {
    for (const { id, fields } of records) {
      if (!sales.has(id)) sales.set(id, saleOf(withSoundLists({ ...fields, id } as ReportOrder)));
    }
  };

  const read =
    (field: string, bounds: readonly [Date, Date] | readonly [number, number], lack?: string) => async () => {
      const found = awaitAnswer(readRange<Date | number>(path("orders"), field, bounds), DAY_LIMIT);
      take(await (lack ? found.catch(tolerate(lack)) : found));
    };
  const reads = [
    ...daysOf(range).flatMap((day) => [
      read("createdAt", datesOf(day)),
      read("paidAt", datesOf(day), LACKS.paid),
      read("updatedAt", datesOf(day), LACKS.paid),
    ]),
    // few are made for another day; the time that they are due stands under two names, as a number or as a timestamp
    ...["scheduledFor", "scheduledReadyAt"].flatMap((field) => [
      read(field, [range.start, range.end], LACKS.due),
      read(field, datesOf(range), LACKS.due),
    ]),
    ...daysOf(arrivedLater(range)).map(({ start, end }) => read("createdAtClient", [start, end], LACKS.late)),
  ];

  const [payouts, employees] = await Promise.all([
    awaitAnswer(readRange(path("payouts"), "createdAt", datesOf(range)), DAY_LIMIT).catch(
      tolerate(LACKS.payouts),
    ),
    awaitAnswer(readRecords(path("employees"), 1_000), DAY_LIMIT).catch(tolerate(LACKS.employees)),
    inTurn(reads),
  ]);
  for (const order of unsentOrders()) {
    const copy = [...sales].find(([id, { order: read }]) => id === order.id || isCopy(read, order));
    if (copy) sales.delete(copy[0]);
    sales.set(order.id ?? "", saleOf(order));
  }

  return {
    branch,
    days,
    missing: [...missing],
    sales: [...sales.values()].filter((sale) => isWithin(getReportOrderDate(sale), range)),
    payouts: payouts
      .map(({ id, fields }): Payout => ({ ...fields, id }))
      .sort((one, other) => (readTime(other.createdAt) ?? 0) - (readTime(one.createdAt) ?? 0)),
    employees: new Map(employees.map(({ id, fields }) => [id, String(fields.name || id)])),
  };
}

/** The last days of a range that has passed: what was taken on them without a connection can have arrived after it. */
function arrivedLater({ start, end }: Range): Range {
  return { start: end < currentTime() ? Math.max(start, startOfDay(end - LONGEST_WAIT)) : Infinity, end };
}

const datesOf = ({ start, end }: Range) => [new Date(start), new Date(end)] as const;

/** What this till has taken and not sent yet counts as the cloud will have it. Only the shell knows of it. */
function unsentOrders(): readonly ReportOrder[] {
  const store = parent === window ? undefined : parent.__psV2TodayOrdersStore;
  return store?.listAll().filter(hasUnsentWork) ?? [];
}

function isCopy(read: ReportOrder, { clientOrderId }: ReportOrder): boolean {
  return clientOrderId !== undefined && read.clientOrderId === clientOrderId;
}

function daysOf(range: Range): Range[] {
  const days: Range[] = [];
  for (let start = range.start; start <= range.end; ) {
    // a day has 23 or 25 hours when the clocks change
    const next = new Date(start).setHours(24, 0, 0, 0);
    days.push({ start, end: next - 1 });
    start = next;
  }
  return days;
}

async function inTurn(work: (() => Promise<void>)[]): Promise<void> {
  const goOn = async () => {
    for (let next = work.shift(); next; next = work.shift()) await next();
  };
  await Promise.all(Array.from({ length: AT_ONCE }, goOn));
}
