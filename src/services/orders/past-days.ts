import {
  limit,
  onSnapshot,
  orderBy,
  type Query,
  type QueryDocumentSnapshot,
  query,
  snapshotEqual,
  Timestamp,
  where,
} from "firebase/firestore";
import { messageOf } from "../../base/text";
import { branchCollection } from "../cloud/branch";
import { getBoardDateMs } from "./rules/order-list";
import type { OrderRow } from "./rules/order-row";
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
 * Follows the orders of other days: those taken on them, and those due on them. `failed` hears when they cannot be read:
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
  const finds = [
    within("createdAt", from, to),
    // what waited for the connection over midnight reached the cloud on a later day
    within("createdAtClient", start, end),
    // the time that an order is due stands under two names, as a number or as a timestamp
    ...["scheduledFor", "scheduledReadyAt"].flatMap((field) => [
      within(field, start, end),
      within(field, from, to),
    ]),
  ];
  const results = new Map<Query, { ids: readonly string[]; isCut: boolean }>();
  const kept = new Set<Query>();
  const rows = new Map<string, { document: QueryDocumentSnapshot; row: TodayOrderRow }>();

  const keepRow = (document: QueryDocumentSnapshot) => {
    const { id } = document;
    const known = rows.get(id);
    // each query that finds an order tells of it
    if (known && snapshotEqual(known.document, document)) return;
    const order = { ...(document.data() as OrderRow), id };
    const row = rowOf(withCloudCopy(undefined, `past:${id}`, withSoundLists(order)));
    rows.set(id, { document, row });
  };
  const isMadeThen = (document: QueryDocumentSnapshot) => {
    const createdAt: unknown = document.get("createdAt");
    const time = createdAt instanceof Timestamp ? createdAt.toMillis() : 0;
    return time >= start && time <= end;
  };
  const tell = () => {
    const found = [...results.values()];
    const orders = [...new Set(found.flatMap(({ ids }) => ids))].map((id) => rows.get(id)!.row);
    take({
      orders: orders.sort((one, other) => getBoardDateMs(other) - getBoardDateMs(one)),
      isCut: found.some(({ isCut }) => isCut),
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
        // the others find most of what the first one tells
        const isOwn = (document: QueryDocumentSnapshot) => at === 0 || !isMadeThen(document);
        for (const { doc } of result.docChanges()) if (isOwn(doc)) keepRow(doc);
        const ids = result.docs.filter(isOwn).map(({ id }) => id);
        results.set(find, { ids, isCut: result.docs.length >= MOST_PAST_ORDERS });
        // a day without orders of its own can have some that are due then
        if (results.size === finds.length || (at === 0 && !result.empty)) tell();
      },
      (error) => failed(messageOf(error)),
    ),
  );
  return () => {
    for (const endOne of endings) endOne();
  };
}
