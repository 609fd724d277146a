import {
  limit,
  onSnapshot,
  orderBy,
  type Query,
  type QueryDocumentSnapshot,
  query,
  Timestamp,
  where,
} from "firebase/firestore";
import { messageOf } from "../../base/text";
import { branchCollection } from "../cloud/branch";
import { getOrderScheduledMs, type OrderRow } from "./rules/order-row";
import { withSoundLists } from "./rules/today/sound-lists";
import { rowOf, type TodayOrderRow, withCloudCopy } from "./rules/today/today-order";

/** More than anybody looks through on a board. The reports have all. */
export const MOST_PAST_ORDERS = 2_000;

interface PastDays {
  /** The newest first. A row stays the same record until its order changes in the cloud. */
  orders: readonly TodayOrderRow[];
  /** The cloud has more of them. */
  isCut: boolean;
  /** Some are as the device last had them: they may not know what was sent since. */
  fromCache: boolean;
}

/**
 * Follows the orders of other days: those made on them, and those due on them. `failed` hears when they cannot be read:
 * a day that nobody could read is no day without orders.
 */
export function followPastDays(
  { start, end }: { start: number; end: number },
  take: (days: PastDays) => void,
  failed: (message: string) => void,
): () => void {
  const orders = branchCollection("orders");
  const within = (field: string, from: unknown, to: unknown) =>
    query(
      orders,
      where(field, ">=", from),
      where(field, "<=", to),
      orderBy(field, "desc"),
      limit(MOST_PAST_ORDERS),
    );
  const [from, to] = [start, end].map((time) => Timestamp.fromMillis(time));
  // older orders keep the time that they are due as a timestamp
  const finds = [
    within("createdAt", from, to),
    within("scheduledFor", start, end),
    within("scheduledFor", from, to),
  ];
  const results = new Map<Query, readonly TodayOrderRow[]>();
  const kept = new Set<Query>();
  const rows = new Map<string, TodayOrderRow>();

  const toRow = (document: QueryDocumentSnapshot): TodayOrderRow => {
    const { id } = document;
    const order = { ...(document.data() as OrderRow), id };
    const row = rows.get(id) ?? rowOf(withCloudCopy(undefined, `past:${id}`, withSoundLists(order)));
    rows.set(id, row);
    return row;
  };
  const tell = () => {
    const found = [...results.values()];
    const unique = new Map(found.flat().map((row) => [row.id, row]));
    take({
      orders: [...unique.values()].sort((one, other) => timeOf(other) - timeOf(one)),
      isCut: found.some(({ length }) => length >= MOST_PAST_ORDERS),
      fromCache: kept.size > 0,
    });
  };
  const endings = finds.map((find, at) =>
    onSnapshot(
      find,
      { includeMetadataChanges: true },
      (result) => {
        // an empty cache is no empty day
        if (result.metadata.fromCache && result.empty) return;
        if (result.metadata.fromCache) kept.add(find);
        else kept.delete(find);
        // not every writer moves the time of an order along
        for (const { doc } of result.docChanges()) rows.delete(doc.id);
        results.set(find, result.docs.map(toRow));
        if (results.size === finds.length || at === 0) tell();
      },
      (error) => failed(messageOf(error)),
    ),
  );
  return () => {
    for (const endOne of endings) endOne();
  };
}

const timeOf = (row: TodayOrderRow) => getOrderScheduledMs(row) || Number(row.createdAt) || 0;
