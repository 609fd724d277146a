import { currentTime } from "../../base/clock";
import { messageOf } from "../../base/text";
import { DAY, endOfDay, readTime, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { awaitAnswer } from "../../services/cloud/branch";
import {
  type CloudRecord,
  readMissing,
  readNewest,
  readRange,
  readRecords,
} from "../../services/cloud/records";
import { isLikelyTransientNetworkError } from "../../services/cloud/rules/connection";
import type { DayRange } from "../../services/frames/messages";
import { hasUnsentWork, isLikelyLocalRow } from "../../services/orders/rules/order-row";
import { getReportOrderDate } from "../../services/orders/rules/sales/date";
import { saleOf } from "../../services/orders/rules/sales/takings";
import { withSoundLists } from "../../services/orders/rules/today/sound-lists";
import { listUnsent, QUEUES } from "../../services/outbox/tasks";
import { isWithin, type Range, type ReportOrder, type Sale } from "./figures/dates";
import type { Payout } from "./figures/summary";

/** All that a report is made of: read together, and replaced together. */
export interface Run {
  branch: string;
  days: DayRange;
  /** What was sold and paid until then is in it. */
  readAt: number;
  /** Those that count in these days, in no order. */
  sales: readonly Sale[];
  payouts: readonly Payout[];
  employees: ReadonlyMap<string, string>;
  /** What could not be read, and what the figures lack for it. */
  missing: readonly string[];
}

/** A long range takes its time, and each of its parts has so much. */
const LIMIT = 30 * SECOND;
/** A browser has six connections to one host, and the screen needs some besides. */
const AT_ONCE = 4;
/** To take in more of them at once would hold up a tap. */
const PAGE = 100;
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
  return { start: new Date(`${start}T00:00`).getTime(), end: endOfDay(new Date(`${end}T00:00`)) };
}

/** How a run is followed and ended while it reads. */
interface Reading {
  signal?: AbortSignal;
  /** Hears the share that is done, from 0 to 1. */
  progress?(share: number): void;
}

/**
 * Reads what was made, due, paid or changed on these days, in small parts: so nothing else on the till has to wait for a
 * busy month. Fails when the orders that were made cannot be read, or when it is given up.
 */
export async function readRun(
  branch: string,
  days: DayRange,
  { signal, progress }: Reading = {},
): Promise<Run> {
  const range = rangeOf(days);
  if (range.end < range.start) throw new Error("The last day is before the first. Please check the dates.");
  if (range.end - range.start > MOST_DAYS * DAY) {
    throw new Error("These days are more than ten years. Please check the dates.");
  }
  const readAt = currentTime();
  const missing = new Set<string>();
  const tolerate = (lack: string) => (error: unknown) => {
    console.warn(`[REPORTS] ${lack}`, messageOf(error));
    missing.add(lack);
    return [] as CloudRecord[];
  };
  const path = (name: string) => `branches/${branch}/${name}`;
  const unsent = followUnsent(range);
  const sales = new Map<string, Sale>();
  const take = (records: readonly CloudRecord[]) => {
    for (const { id, fields } of records) {
      if (!sales.has(id)) sales.set(id, saleOf(withSoundLists({ ...fields, id } as ReportOrder)));
    }
  };

  const takeDay = async ({ start, end }: Range) => {
    for (let [to, most] = [end, PAGE]; ; ) {
      const part = { from: new Date(start), to: new Date(to), most };
      const page = await awaitAnswer(readNewest(path("orders"), "createdAt", part), LIMIT);
      // a tap can come between reading and adding up
      await delay(0);
      signal?.throwIfAborted();
      take(page);
      if (page.length < most) return;
      // the cloud's times can lie between two milliseconds
      const next = (readTime(page.at(-1)?.fields.createdAt) ?? start) + 1;
      // a whole page can be of one moment
      if (next < to) to = next;
      else most *= 2;
    }
  };
  const made = daysOf(range).map((day) => () => takeDay(day));
  let isSilent = false;
  // most orders count on the day on which they were made, and are known by then
  const others = OTHERS.map(({ field, form, lack }) => async () => {
    // each would wait as long for nothing
    if (isSilent) return void missing.add(lack);
    const bounds = form === "time" ? datesOf(range) : ([range.start, range.end] as const);
    const known = Array.from(sales.values(), ({ order }) => order);
    const found = await readMissing<Date | number>(path("orders"), field, bounds, known).catch((error) => {
      isSilent ||= isLikelyTransientNetworkError(error);
      return tolerate(lack)(error);
    });
    signal?.throwIfAborted();
    take(found);
  });
  const parts = made.length + others.length;
  let done = 0;
  const counted = (work: (() => Promise<void>)[]) =>
    work.map((part) => async () => {
      await part();
      progress?.(++done / parts);
    });

  const [payouts, employees] = await Promise.all([
    awaitAnswer(readRange(path("payouts"), "createdAt", datesOf(range)), LIMIT).catch(
      tolerate(LACKS.payouts),
    ),
    awaitAnswer(readRecords(path("employees"), 1_000), LIMIT).catch(tolerate(LACKS.employees)),
    inTurn(counted(made)).then(() => inTurn(counted(others))),
  ]);
  const copies = new Map(Array.from(sales, ([id, { order }]) => [order.clientOrderId, id]));
  for (const order of unsent.orders()) {
    // one that the cloud has goes by its own id, whatever it shares with another
    const copy = isLikelyLocalRow(order) && order.clientOrderId && copies.get(order.clientOrderId);
    if (copy) sales.delete(copy);
    sales.set(order.id ?? "", saleOf(order));
  }

  const within: Sale[] = [];
  let looked = 0;
  for (const sale of sales.values()) {
    if (++looked % 2_000 === 0) await delay(0);
    if (isWithin(getReportOrderDate(sale), range)) within.push(sale);
  }

  return {
    branch,
    days,
    readAt,
    missing: [...missing],
    sales: within,
    payouts: [
      ...payouts.map(({ id, fields }): Payout => ({ ...fields, id })),
      ...unsent.payouts(payouts),
    ].sort((one, other) => (readTime(other.createdAt) ?? 0) - (readTime(one.createdAt) ?? 0)),
    employees: new Map(employees.map(({ id, fields }) => [id, String(fields.name || id)])),
  };
}

const datesOf = ({ start, end }: Range) => [new Date(start), new Date(end)] as const;

/**
 * What this till has taken and not sent yet counts as the cloud will have it. After an outage it leaves while the others are
 * read, and would be neither here nor there: so what was unsent at the beginning counts as well.
 */
function followUnsent(range: Range) {
  // only the shell knows of the orders
  const store = parent === window ? undefined : parent.__psV2TodayOrdersStore;
  const listOrders = () => store?.listAll() ?? [];
  const orders = new Set(listOrders().flatMap((order) => (hasUnsentWork(order) ? order.screenKey : [])));
  const payouts = unsentPayouts();
  return {
    orders: (): readonly ReportOrder[] =>
      listOrders()
        .filter((order) => hasUnsentWork(order) || orders.has(order.screenKey))
        // by its last change an order counts that is paid in part
        .map((order) => ({
          ...order,
          updatedAt: Math.max(readTime(order.updatedAt) ?? 0, order.__v2LocalMeta.localUpdatedAt),
        })),
    /** Their cash has left the drawer. */
    payouts(read: readonly CloudRecord[]): Payout[] {
      const known = new Set(read.map(({ id }) => id));
      const all = new Map([...payouts, ...unsentPayouts()].map((payout) => [payout.id, payout]));
      return [...all.values()].filter(({ id, createdAt }) => !known.has(id) && isWithin(createdAt, range));
    },
  };
}

function unsentPayouts() {
  return listUnsent(QUEUES.payments).flatMap(({ type, payload }) => {
    if (type !== "createPayout") return [];
    const { idempotencyKey: id, amount, note, employeeName: createdBy, takenAt: createdAt } = payload;
    return [{ id, amount, note, createdBy, createdAt }];
  });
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

/** One that fails ends all: nobody waits for the others any more. */
async function inTurn(work: (() => Promise<void>)[]): Promise<void> {
  const goOn = async () => {
    for (let next = work.shift(); next; next = work.shift()) await next();
  };
  const ends = Array.from({ length: AT_ONCE }, goOn);
  await Promise.all(ends).finally(() => work.splice(0));
}
