import {
  getDocsFromCache,
  limit,
  onSnapshot,
  orderBy,
  type QueryDocumentSnapshot,
  type QuerySnapshot,
  query,
  Timestamp,
  where,
} from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { messageOf } from "../../base/text";
import { MINUTE, readTime, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { branchCollection } from "../cloud/branch";
import { keepOpen } from "../cloud/follow";
import { getBoardDateMs, isMadeOrDueOn } from "./rules/order-list";
import type { OrderRow } from "./rules/order-row";
import { isRefundTicket } from "./rules/state";
import { withSoundLists } from "./rules/today/sound-lists";
import { rowOf, type TodayOrder, type TodayOrderRow, withCloudCopy } from "./rules/today/today-order";

/** More than anybody looks through on a board. The reports have all. */
export const MOST_PAST_ORDERS = 2_000;
/** So many are read between two drawings. */
const PAGE = 250;
/** Whoever waits longer for the cloud sees what the device has kept. */
const PATIENCE = 3 * SECOND;
const TRY_AGAIN_AFTER = 10 * SECOND;
/** Not every program that changes an order notes when, and news come by that time only. */
const READ_AGAIN_AFTER = MINUTE;
/** What was changed shortly before the orders were read may be missing among them. */
const OVERLAP = 5 * MINUTE;

interface PastDays {
  /** The newest first. A row stays the same record until its order changes in the cloud. */
  orders: readonly TodayOrderRow[];
  /** The cloud has more of them. */
  isCut: boolean;
  /** Some are as the device last had them: they may not know what was sent since. */
  fromCache: boolean;
}

/**
 * Follows the orders of other days: those taken on them, and those due on them. `failed` hears when they cannot be read:
 * a day that nobody could read is no day without orders.
 *
 * They are read past the device's copy of the cloud. To take in some hundred orders keeps that busy for half a minute, in
 * each window; so it only follows what changes from now on.
 */
export function followPastDays(
  days: { start: number; end: number },
  take: (days: PastDays) => void,
  failed: (message: string) => void,
): () => void {
  const orders = branchCollection("orders");
  const known = new Map<string, { order: TodayOrder; row: TodayOrderRow }>();
  /** Orders of which news came while all were being read: they are not gone when the reading lacks them. */
  const changed = new Set<string>();
  let [isCut, isRead, isTold, isOver] = [false, false, false, false];

  const keep = (id: string, fields: object) => {
    const before = known.get(id);
    const order = withCloudCopy(before?.order, `past:${id}`, withSoundLists<OrderRow>({ ...fields, id }));
    if (order !== before?.order) known.set(id, { order, row: rowOf(order) });
  };
  const tell = () => {
    if (isOver) return;
    isTold = true;
    // money given back is no order of its own, as on the board of today
    const rows = Array.from(known.values(), ({ row }) => row).filter((row) => !isRefundTicket(row));
    rows.sort((one, other) => getBoardDateMs(other) - getBoardDateMs(one));
    take({ orders: rows.slice(0, MOST_PAST_ORDERS), isCut, fromCache: !isRead });
  };

  const readAll = async () => {
    const { readMissing, readNewest } = await import("../cloud/records");
    const found = new Map<string, object>();
    const add = (records: readonly { id: string; fields: object }[]) => {
      for (const { id, fields } of records) {
        found.set(id, fields);
        keep(id, fields);
      }
    };
    let { start } = days;
    let hasMore = false;
    for (let to = days.end; !isOver; ) {
      const range = { from: new Date(start), to: new Date(to), most: PAGE };
      const page = await readNewest(orders.path, "createdAt", range);
      const before = found.size;
      add(page);
      // a day without orders of its own can have some that are due then
      if (known.size > 0 && !isRead) tell();
      hasMore = found.size >= MOST_PAST_ORDERS;
      // the cloud's times can lie between two milliseconds
      to = (readTime(page.at(-1)?.fields.createdAt) ?? start) + 1;
      if (hasMore) start = to;
      if (hasMore || page.length < PAGE || found.size === before) break;
    }
    const numbers = [start, days.end] as const;
    const times = [new Date(start), new Date(days.end)] as const;
    for (const [field, bounds] of [
      // what waited for the connection over midnight reached the cloud on a later day
      ["createdAtClient", numbers],
      // a merged bill was made with its oldest order
      ["newestAt", numbers],
      // the time that an order is due stands under two names, as a number or as a timestamp
      ...["scheduledFor", "scheduledReadyAt"].flatMap((name) => [
        [name, numbers] as const,
        [name, times] as const,
      ]),
    ] as const) {
      if (!isOver) add(await readMissing<Date | number>(orders.path, field, bounds, [...found.values()]));
    }
    isRead = true;
    isCut = hasMore;
    // an order that only the device still had is gone
    for (const id of known.keys()) if (!found.has(id) && !changed.has(id)) known.delete(id);
    tell();
  };
  const readKept = async () => {
    if (isOver || isTold) return;
    const [from, to] = [days.start, days.end].map((time) => Timestamp.fromMillis(time));
    const made = [where("createdAt", ">=", from), where("createdAt", "<=", to)];
    const newest = query(orders, ...made, orderBy("createdAt", "desc"), limit(MOST_PAST_ORDERS));
    const { docs } = await getDocsFromCache(newest);
    // an empty cache is no empty day
    if (isOver || isTold || docs.length === 0) return;
    for (const document of docs) keep(document.id, document.data());
    tell();
  };
  const read = async () => {
    while (!isOver) {
      try {
        await readAll();
        await delay(READ_AGAIN_AFTER);
      } catch (error) {
        if (isOver) return;
        await readKept().catch(() => {});
        if (!isTold) failed(messageOf(error));
        await delay(TRY_AGAIN_AFTER);
      }
    }
  };

  const isOfThese = (document: QueryDocumentSnapshot) =>
    known.has(document.id) || isMadeOrDueOn(document.data() as OrderRow, days, currentTime());
  const since = Timestamp.fromMillis(currentTime() - OVERLAP);
  const takeNews = (result: QuerySnapshot) => {
    const news = result.docChanges().filter(({ doc }) => isOfThese(doc));
    for (const { type, doc } of news) {
      changed.add(doc.id);
      if (type === "removed") known.delete(doc.id);
      else keep(doc.id, doc.data());
    }
    if (news.length > 0 && isRead) tell();
  };
  const endFollowing = keepOpen(
    (error) => console.warn("[ORDERS] Orders of other days cannot be followed:", error),
    (_, broken) => onSnapshot(query(orders, where("updatedAt", ">=", since)), takeNews, broken),
  );
  const timer = setTimeout(() => readKept().catch(() => {}), PATIENCE);
  void read();
  return () => {
    isOver = true;
    clearTimeout(timer);
    endFollowing();
  };
}
