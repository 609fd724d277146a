import { announce } from "../../base/announce";
import { openRecords } from "../../base/records";
import { onStoreChange } from "../../base/store";
import { firstText } from "../../base/text";
import { dayKey } from "../../base/time";
import type { RestaurantContext } from "../identity/context";
import { ordersWithUnsentWork } from "../outbox/tasks";
import { dropEarlierResolves, onOrderResolved, readResolvedOrder } from "./resolves";
import { plainCopy } from "./rules/copies";
import { isSameOrder } from "./rules/identity";
import { isLikelyLocalId } from "./rules/ids";
import type { ClientOrderId } from "./rules/order-document";
import { type OrderRow, orderIdOf } from "./rules/order-row";
import {
  type ChangeKind,
  joinOrders,
  listForRender,
  namesOf,
  rowOf,
  type TodayOrder,
  type TodayOrderRow,
  withChange,
  withCloudCopy,
  withCloudId,
  withLocalOrder,
  withoutChange,
  withUnsentWork,
} from "./rules/today-order";
import { TodayRecords } from "./today-records";

export type { TodayOrderRow } from "./rules/today-order";

const PREFIX = "ps:v2:today-orders:v1:";

/** What a screen or a message knows of an order. The number counts only when it knows no id. */
export interface OrderReference {
  orderId?: string;
  clientOrderId?: string;
  orderNumber?: string;
}

export type TodayStoreEvent = { restaurantUid: string; branchCode: string; dayKey: string } & (
  | { event: "updated"; reason: string }
  | { event: "day_rollover"; fromDayKey: string; toDayKey: string }
);

declare global {
  interface WindowEventMap {
    "ps:v2:today-store": CustomEvent<TodayStoreEvent>;
  }
}

/**
 * Today's orders of the branch in one place, each once, whichever way it came: taken here or on another device,
 * edited, paid, or not yet in the cloud. Everything is answered from memory; the device's storage follows.
 */
export class TodayOrdersStore {
  dayKey: string;
  private list: TodayOrderRow[] | undefined;
  private readonly rows = new WeakMap<TodayOrder, TodayOrderRow>();
  private endings: (() => void)[] = [];
  private records!: TodayRecords;

  private constructor(
    readonly restaurantUid: string,
    readonly branchCode: string,
    private readonly now: () => number,
  ) {
    this.dayKey = dayKey(now());
  }

  /** Reads what the device holds. With it, the board can be drawn before the cloud has answered. */
  static async open({ uid, branch }: RestaurantContext, now = Date.now): Promise<TodayOrdersStore> {
    const store = new TodayOrdersStore(uid, branch, now);
    const prefix = `${PREFIX}${uid.replace(/[^\w-]/g, "")}:${branch}:`;
    store.records = await TodayRecords.open(prefix, (keys) => {
      for (const key of keys) store.joinTwins(key);
      store.changed("other_window");
    });
    store.learnWhatHappenedMeanwhile();
    store.forgetEarlierDays();
    store.endings = [
      onOrderResolved((reference, orderId) => store.markResolved({ draftId: reference, orderId })),
      onStoreChange("zel:outbox:", () => store.noteUnsentWork()),
    ];
    return store;
  }

  async close(): Promise<void> {
    for (const end of this.endings) end();
    await this.records.close();
  }

  /** The newest first. A row stays the same record until its order changes. */
  listForRender(): TodayOrderRow[] {
    this.ensureCurrentDay();
    this.list ??= listForRender(this.records.values(), (order) => this.rowOf(order));
    return this.list;
  }

  find(reference: OrderReference): TodayOrderRow | undefined {
    const order = this.orderOf(reference);
    return order && this.rowOf(order);
  }

  /** Copies from the cloud, as a live query or a single read brings them. */
  upsertFromCloudList(documents: readonly OrderRow[]): void {
    this.ensureCurrentDay();
    const now = this.now();
    const changed = documents.filter((copy) =>
      this.put(copy, (order, key) => withCloudCopy(order, key, copy, now)),
    );
    if (changed.length > 0) this.changed("upsertFromCloudList");
  }

  /** An order taken on this device, before the cloud knows it. */
  upsertLocalOrder(order: OrderRow): void {
    this.upsertLocal(order, "local_order");
  }

  /** The row of a payment draft. */
  upsertLocalDraft(draft: OrderRow): void {
    this.upsertLocal(draft, "local_draft");
  }

  /** Each change answers whether there is such an order; none is made up for it. */
  applyLocalEdit({ patch, ...reference }: OrderReference & { patch: Partial<OrderRow> }): boolean {
    return this.applyChange("edit", reference, patch);
  }

  applyLocalPayment({
    paymentPatch,
    ...reference
  }: OrderReference & { paymentPatch: Partial<OrderRow> }): boolean {
    return this.applyChange("payment", reference, paymentPatch);
  }

  applyLocalVoid({ patch, ...reference }: OrderReference & { patch: Partial<OrderRow> }): boolean {
    return this.applyChange("void", reference, patch);
  }

  /** Takes back what the cloud has refused: the order is again as it was, without a trace of the change. */
  takeBack(kind: ChangeKind, reference: OrderReference): void {
    const order = this.orderOf(reference);
    if (order) this.changeOne(order, "takeBack", (current) => withoutChange(current, kind));
  }

  /** A draft or local order has become a cloud order. It stays on the board as such until the copy comes. */
  markResolved({ draftId, orderId }: { draftId: string; orderId: string }): void {
    const order = this.records.named(draftId.trim());
    if (!order || isLikelyLocalId(orderId)) return;
    this.changeOne(order, "markResolved", (current) => withCloudId(current, orderId));
    this.joinTwins(order.key);
  }

  /** Removes a draft or local order. One that the cloud has meanwhile stays. */
  removeOrder(id: string): boolean {
    const order = this.records.named(id.trim());
    if (!order || order.cloudId) return false;
    this.records.change([order.key], (orders) => orders.delete(order.key));
    this.changed("removeOrder");
    return true;
  }

  /** For a live query that is up to date: local changes that the cloud has not taken over end in time. */
  settleChanges(): void {
    const now = this.now();
    const settled = this.openOrders().filter(({ key, source }) => {
      if (source !== "cloud" || !key.startsWith(this.dayKey)) return false;
      return this.records.change([key], (orders) => {
        const order = orders.get(key);
        if (order) orders.set(key, withCloudCopy(order, key, order.doc, now));
      });
    });
    if (settled.length > 0) this.changed("settleChanges");
  }

  /** Goes on to the next day when it has begun. Orders with unsent work come along. */
  ensureCurrentDay(): boolean {
    const toDayKey = dayKey(this.now());
    const fromDayKey = this.dayKey;
    if (toDayKey === fromDayKey) return false;
    this.dayKey = toDayKey;
    this.list = undefined;
    this.forgetEarlierDays();
    this.announce({ event: "day_rollover", fromDayKey, toDayKey });
    return true;
  }

  private upsertLocal(given: OrderRow, source: "local_order" | "local_draft"): void {
    this.ensureCurrentDay();
    const id = orderIdOf(given);
    // the cloud's copy will name the order by it
    const clientOrderId = firstText(given.clientOrderId, id) as ClientOrderId;
    const row = { ...plainCopy(given), id, clientOrderId };
    this.put(row, (order, key) => withLocalOrder(order, key, row, source));
    this.changed(source);
  }

  private applyChange(kind: ChangeKind, reference: OrderReference, patch: Partial<OrderRow>): boolean {
    this.ensureCurrentDay();
    const order = this.orderOf(reference);
    if (!order) return false;
    const now = this.now();
    const change = plainCopy(patch);
    this.changeOne(order, kind, (current) => withChange(current, kind, change, now));
    this.noteUnsentWork();
    return true;
  }

  /** Puts a row into the order that it belongs to, or into a new one. */
  private put(row: OrderRow, next: (order: TodayOrder | undefined, key: string) => TodayOrder): boolean {
    const key = this.sameAs(row)[0]?.key ?? `${this.dayKey}:${orderIdOf(row)}`;
    const isChanged = this.records.change([key], (orders) => orders.set(key, next(orders.get(key), key)));
    if (isChanged) this.joinTwins(key);
    return isChanged;
  }

  private changeOne(order: TodayOrder, reason: string, next: (order: TodayOrder) => TodayOrder): void {
    const { key } = order;
    // another window may have joined the order into its twin: then the change comes to it by the same way
    if (this.records.change([key], (orders) => orders.set(key, next(orders.get(key) ?? order)))) {
      this.changed(reason);
    }
  }

  /** A payment can come before the link between two records of one order is known. */
  private joinTwins(key: string): void {
    const order = this.records.get(key);
    if (!order) return;
    for (const twin of this.sameAs(this.rowOf(order), order.names)) {
      if (twin.key === key) continue;
      // every window keeps the same one
      const [kept, gone] = [key, twin.key].sort() as [string, string];
      this.records.change([kept, gone], (orders) => {
        const [one, other] = [orders.get(kept), orders.get(gone)];
        if (!other) return;
        orders.delete(gone);
        orders.set(kept, one ? joinOrders(one, other) : { ...other, key: kept });
      });
    }
  }

  private orderOf({ orderId, clientOrderId, orderNumber }: OrderReference): TodayOrder | undefined {
    const client = firstText(clientOrderId, isLikelyLocalId(orderId) ? orderId : "") as ClientOrderId;
    const row: OrderRow = { id: orderId, clientOrderId: client, orderNumber, createdAt: this.now() };
    if (namesOf(row).length > 0) return this.sameAs(row)[0];
    return [...this.records.values()]
      .filter((order) => isSameOrder(row, this.rowOf(order)))
      .sort((one, other) => (one.source === "local_draft" ? 1 : other.placedAt - one.placedAt))[0];
  }

  private sameAs(row: OrderRow, names = namesOf(row)): TodayOrder[] {
    const named = new Set(names.map((name) => this.records.named(name)));
    return [...named].filter(
      (order) => order !== undefined && isSameOrder(row, this.rowOf(order), this.resolve),
    ) as TodayOrder[];
  }

  private readonly resolve = (reference: string) =>
    this.records.named(reference)?.cloudId ?? readResolvedOrder(reference)?.orderId;

  private rowOf(order: TodayOrder): TodayOrderRow {
    const row = this.rows.get(order) ?? rowOf(order);
    this.rows.set(order, row);
    return row;
  }

  private openOrders(): TodayOrder[] {
    return [...this.records.values()].filter(({ changes }) => Object.keys(changes).length > 0);
  }

  private noteUnsentWork(): void {
    const open = this.openOrders();
    if (open.length === 0) return;
    const unsent = ordersWithUnsentWork();
    const now = this.now();
    for (const { key, names } of open) {
      const isUnsent = names.some((name) => unsent.has(name));
      this.records.change([key], (orders) => {
        const order = orders.get(key);
        if (order) orders.set(key, withUnsentWork(order, isUnsent, now));
      });
    }
  }

  private learnWhatHappenedMeanwhile(): void {
    for (const { key, cloudId, names } of [...this.records.values()]) {
      const resolved = cloudId ? undefined : names.map(readResolvedOrder).find(Boolean);
      if (resolved) this.markResolved({ draftId: names[0]!, orderId: resolved.orderId });
      else this.joinTwins(key);
    }
    this.noteUnsentWork();
  }

  private forgetEarlierDays(): void {
    const unsent = ordersWithUnsentWork();
    for (const { key, names } of [...this.records.values()]) {
      if (key.startsWith(this.dayKey) || names.some((name) => unsent.has(name))) continue;
      this.records.change([key], (orders) => orders.delete(key));
    }
    dropEarlierResolves(this.now(), unsent);
  }

  private changed(reason: string): void {
    this.list = undefined;
    this.announce({ event: "updated", reason });
  }

  private announce(
    news:
      | { event: "updated"; reason: string }
      | { event: "day_rollover"; fromDayKey: string; toDayKey: string },
  ): void {
    const { restaurantUid, branchCode, dayKey } = this;
    announce("ps:v2:today-store", { restaurantUid, branchCode, dayKey, ...news });
  }
}

/** For a logout: what the device holds of any account's orders goes, except those that are still to be sent. */
export async function forgetTodayOrders(): Promise<void> {
  const records = await openRecords("orders");
  const unsent = ordersWithUnsentWork();
  const stored = (await records.read(PREFIX)) as Map<string, TodayOrder>;
  await records.remove(
    [...stored].filter(([, { names }]) => !names.some((name) => unsent.has(name))).map(([key]) => key),
  );
  records.close();
}
