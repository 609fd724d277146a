import { messageOf } from "../../base/text";
import { DAY, readTime, SECOND } from "../../base/time";
import { awaitAnswer } from "../../services/cloud/branch";
import { type CloudRecord, readMissing, readRange, readRecords } from "../../services/cloud/records";
import type { DayRange } from "../../services/frames/messages";
import { hasUnsentWork } from "../../services/orders/rules/order-row";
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

/** By what else an order can belong to a day. The time that one is due stands under two names, in two forms. */
const OTHERS: readonly { field: string; form: "time" | "number"; lack: string }[] = [
  { field: "paidAt", form: "time", lack: LACKS.paid },
  { field: "updatedAt", form: "time", lack: LACKS.paid },
  { field: "scheduledFor", form: "number", lack: LACKS.due },
  { field: "scheduledFor", form: "time", lack: LACKS.due },
  { field: "scheduledReadyAt", form: "number", lack: LACKS.due },
  { field: "scheduledReadyAt", form: "time", lack: LACKS.due },
  // what waited for the connection reaches the cloud on a later day
  { field: "createdAtClient", form: "number", lack: LACKS.late },
];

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

  const made = daysOf(range).map((day) => async () => {
    take(await awaitAnswer(readRange(path("orders"), "createdAt", datesOf(day)), DAY_LIMIT));
  });
  // most orders count on the day on which they were made, and are known by then
  const others = OTHERS.map(({ field, form, lack }) => async () => {
    const bounds = form === "time" ? datesOf(range) : ([range.start, range.end] as const);
    const known = [...sales.values()].map(({ order }) => order);
    take(await readMissing<Date | number>(path("orders"), field, bounds, known).catch(tolerate(lack)));
  });

  const [payouts, employees] = await Promise.all([
    awaitAnswer(readRange(path("payouts"), "createdAt", datesOf(range)), DAY_LIMIT).catch(
      tolerate(LACKS.payouts),
    ),
    awaitAnswer(readRecords(path("employees"), 1_000), DAY_LIMIT).catch(tolerate(LACKS.employees)),
    inTurn(made).then(() => inTurn(others)),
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
