import { announce } from "../../base/announce";
import { currentTime } from "../../base/clock";
import { type Cents, fromCents } from "../../base/money";
import { pause } from "../../base/pause";
import { openRecords } from "../../base/records";
import { firstText } from "../../base/text";
import { MINUTE, readTime } from "../../base/time";
import { delay } from "../../base/wait";
import type { RestaurantContext } from "../identity/context";
import { workFoundLate } from "../outbox/journal";
import { onUnsentWork, type TaskOf, unsentWorkByOrder } from "../outbox/tasks";
import {
  isOrderRemoved,
  noteOrderRemoved,
  onOrderRemoved,
  onOrderResolved,
  readResolvedOrder,
} from "./resolves";
import { haveSameContent, plainCopy } from "./rules/copies";
import type { LineEdit } from "./rules/edits/saved-edit";
import { isLikelyLocalId } from "./rules/ids";
import { moneyOf } from "./rules/money/money";
import { isRecorded } from "./rules/money/pay";
import type { ClientOrderId } from "./rules/order-document";
import { type OrderRow, orderIdOf } from "./rules/order-row";
import { isFromPlatform } from "./rules/platforms";
import { isRefundTicket, isReplaced } from "./rules/state";
import { successorIdsOf } from "./rules/successors";
import { orderOfTask, type QueuedPayment } from "./rules/today/queued-work";
import { withSoundLists } from "./rules/today/sound-lists";
import {
  type ChangeKind,
  type LocalChange,
  listNewestFirst,
  type TodayOrder,
  type TodayOrderRow,
  withChange,
  withCloudCopy,
  withCloudId,
  withLocalOrder,
  withoutChange,
  withUnsentWork,
} from "./rules/today/today-order";
import { getTaxRate } from "./tax-rate";
import { type OrderReference, TodayBook } from "./today-book";
import { BoardDay } from "./today-day";
import { type Change, TodayRecords } from "./today-records";

export type { TodayOrderRow } from "./rules/today/today-order";
export type { OrderReference } from "./today-book";

const PREFIX = "ps:v2:today-orders:v1:";

type TodayStoreEvent = { restaurantUid: string; branchCode: string; dayKey: string } & (
  | { event: "updated"; reason: string }
  | { event: "day_rollover"; fromDayKey: string; toDayKey: string }
);

export interface CardPayment {
  /** By which the card processor knows it. */
  id: string;
  cents: Cents;
  tipCents: Cents;
  at: number;
}

export type Versions = Map<string, number | undefined>;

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
  private list: TodayOrderRow[] | undefined;
  private endings: (() => void)[] = [];
  private readonly book: TodayBook;
  private readonly day: BoardDay;
  /** What waits for an order as it stands. After an outage there are hundreds, and one changes. */
  private readonly noted = new WeakMap<TodayOrder, TaskOf[]>();

  private constructor(
    readonly restaurantUid: string,
    readonly branchCode: string,
    records: TodayRecords,
    private readonly now: () => number,
  ) {
    this.book = new TodayBook(records);
    this.day = new BoardDay(records, now);
  }

  /** Reads what the device holds. With it, the board can be drawn before the cloud has answered. */
  static async open({ uid, branch }: RestaurantContext, now = currentTime): Promise<TodayOrdersStore> {
    const prefix = `${PREFIX}${uid.replace(/[^\w-]/g, "")}:${branch}:`;
    const records = await TodayRecords.open(prefix);
    const store = new TodayOrdersStore(uid, branch, records, now);
    store.learnWhatHappenedMeanwhile();
    store.day.forgetEarlier();
    store.endings = [
      records.foreignChanges.listen((keys) => {
        for (const key of keys) store.learnOf(key);
        store.noteUnsentWork();
        store.changed("other_window");
      }),
      onOrderResolved((reference, orderId) => store.markResolved(reference, orderId)),
      onOrderRemoved((id) => store.removeOrder(id)),
      onUnsentWork((names) => store.noteUnsentWork(names)),
      workFoundLate.listen(() => {
        store.learnWhatHappenedMeanwhile();
        store.changed("found_late");
      }),
    ];
    return store;
  }

  async close(): Promise<void> {
    for (const end of this.endings) end();
    await this.book.records.close();
  }

  get dayKey(): string {
    return this.day.key;
  }

  /** For technicians who try out the change of day. */
  set dayKey(key: string) {
    this.day.key = key;
  }

  /** The newest first. A row stays the same record until its order changes. */
  listAll(): TodayOrderRow[] {
    this.ensureCurrentDay();
    this.list ??= listNewestFirst(this.book.records.values(), (order) => this.book.rowOf(order));
    return this.list;
  }

  /** Money given back on tickets of their own. They are no orders, but a day's sums need them. */
  listRefunds(): TodayOrderRow[] {
    const refunds = [...this.book.records.values()].filter(({ doc }) => isRefundTicket(doc));
    return refunds.map((order) => this.book.rowOf(order));
  }

  /** Without the orders of delivery platforms, which are neither edited nor paid here. */
  listForRender(): TodayOrderRow[] {
    return this.listAll().filter((order) => !isFromPlatform(order));
  }

  find(reference: OrderReference): TodayOrderRow | undefined {
    const order = this.book.find(reference, this.now());
    return order && this.book.rowOf(order);
  }

  /**
   * Copies from the cloud, as a live query or a single read brings them. Those that the client kit had kept on the
   * device do not know what was sent since: no change that they lack ends by them. `after` has the versions that a
   * live query has brought newer ones of.
   */
  upsertFromCloudList(
    documents: readonly OrderRow[],
    { fromCache = false, after }: { fromCache?: boolean; after?: Versions } = {},
  ): void {
    this.ensureCurrentDay();
    const now = fromCache ? undefined : this.now();
    const changed = documents.filter((copy) => {
      const told = { now, after: after?.get(orderIdOf(copy)) };
      return this.book.put(this.day.dayOf(copy), copy, (order, key) => withCloudCopy(order, key, copy, told));
    });
    if (changed.length === 0) return;
    // the device may know payments of an order that it did not have
    this.noteUnsentWork(changed.map(orderIdOf));
    this.changed("upsertFromCloudList");
  }

  /** An order taken on this device, before the cloud knows it. */
  upsertLocalOrder(given: OrderRow): void {
    this.ensureCurrentDay();
    const id = orderIdOf(given);
    // the cloud's copy will name the order by it
    const clientOrderId = firstText(given.clientOrderId, id) as ClientOrderId;
    const row = { ...soundCopy(given), id, clientOrderId };
    noteOrderRemoved(id, false);
    this.book.put(this.dayKey, row, (order, key) => withLocalOrder(order, key, row));
    this.noteUnsentWork([id]);
    this.changed("local_order");
  }

  /** Each change answers whether there is such an order; none is made up for it. */
  applyLocalEdit({
    patch: { items, ...patch },
    startItems,
    idempotencyKey,
    ...reference
  }: OrderReference & Pick<LocalChange, "patch"> & Omit<LineEdit, "items">): boolean {
    // a discount is on all dishes, also on those that another till adds at this moment
    const isPriced = patch.discountValue !== undefined && this.find(reference)?.items?.length;
    const lineEdits = items ? [{ idempotencyKey, items, startItems }] : isPriced ? [] : undefined;
    return this.applyChange("edit", reference, patch, lineEdits);
  }

  applyLocalPayment({
    paymentPatch,
    ...reference
  }: OrderReference & { paymentPatch: Partial<OrderRow> }): boolean {
    return this.applyChange("payment", reference, paymentPatch);
  }

  /**
   * Card payments that the cloud has confirmed, perhaps before it has told of the order. Those that its copy is newer than
   * are in it already, or were given back since; the others count until a copy shows them, and no longer than it takes one.
   */
  noteCardPayments(orderId: string, confirmed: readonly CardPayment[]): void {
    const order = this.book.records.named(orderId);
    const copiedAt = order?.source === "cloud" ? readTime(order.doc.updatedAt) : undefined;
    if (!order || copiedAt === undefined) return;
    const row = this.book.rowOf(order);
    const now = this.now();
    const news = confirmed.filter(
      ({ id, at }) => at > copiedAt && now - at < MINUTE && !isRecorded(row, { paymentId: id }),
    );
    let { due } = moneyOf(row);
    const payments = news.flatMap(({ id, cents, tipCents, at }): QueuedPayment[] => {
      // its fee is not known here: more than is due would look like too much
      const applied = Math.min(cents, due);
      due -= applied;
      const details = { paymentIntentId: id, applyAmount: fromCents(applied), tipCents };
      return applied > 0 ? [{ id, tender: "card", details, at, sentAt: now }] : [];
    });
    if (payments.length === 0) return;
    this.book.change(order, (current) => ({
      ...current,
      payments: [...(current.payments ?? []), ...payments],
    }));
    this.changed("card_payment");
  }

  /** Takes back what the cloud has refused: the order is again as it was, without a trace of the change. */
  takeBack(kind: ChangeKind, reference: OrderReference): void {
    const order = this.book.find(reference, this.now());
    if (!order || !this.book.change(order, (current) => withoutChange(current, kind))) return;
    // another change of it may still be waiting
    this.noteUnsentWork(order.names);
    this.changed("takeBack");
  }

  /** An order taken here has become a cloud order. It stays on the board as such until the copy comes. */
  markResolved(localId: string, orderId: string): void {
    const order = this.book.records.named(localId);
    if (!order || isLikelyLocalId(orderId)) return;
    const number = readResolvedOrder(localId)?.displayNumber;
    if (!this.book.change(order, (current) => withCloudId(current, orderId, number))) return;
    // some of its work may know it by this id alone
    this.noteUnsentWork([orderId]);
    this.changed("markResolved");
  }

  /** Removes an order taken here. One that the cloud has meanwhile stays, also when the news of it is still to come. */
  removeOrder(id: string): boolean {
    const order = this.book.records.named(id.trim());
    if (!order || order.cloudId || readResolvedOrder(id)) return false;
    noteOrderRemoved(orderIdOf(order.doc), true);
    this.book.records.change([order.key], drop(order.key));
    this.changed("removeOrder");
    return true;
  }

  /** The cloud has deleted the order. While something of it is still to be sent, it stays: that may be money. */
  dropDeleted(orderId: string): void {
    const order = this.book.records.named(orderId);
    const unsent = unsentWorkByOrder();
    if (!order || order.names.some((name) => unsent.has(name))) return;
    this.book.records.change([order.key], drop(order.key));
    this.changed("dropDeleted");
  }

  /** When each order's copy from the cloud was last changed there, by the cloud's id; nothing while none has come. */
  listVersions(): Versions {
    const versions: Versions = new Map();
    for (const { cloudId, source, doc } of this.book.records.values())
      if (cloudId) versions.set(cloudId, source === "cloud" ? readTime(doc.updatedAt) : undefined);
    return versions;
  }

  /** Since when the cloud's orders concern the board. */
  get begin(): number {
    return this.day.begin;
  }

  /** Called while the live query is up to date: changes made here that no copy from the cloud shows end in time. */
  settleChanges(): void {
    const now = this.now();
    const settled = this.listChanged()
      .filter(({ doc }) => this.day.isFollowed(doc))
      .filter((order) =>
        this.book.change(order, (current) => withCloudCopy(current, current.key, current.doc, { now })),
      );
    if (settled.length > 0) this.changed("settleChanges");
  }

  /**
   * The cloud's ids of orders of other days that were changed here. No live query brings their copies, and without one a
   * payment would end by its age.
   */
  listToAskFor(): string[] {
    return this.listChanged().flatMap(({ doc, cloudId }) =>
      cloudId && !this.day.isFollowed(doc) ? cloudId : [],
    );
  }

  /**
   * The cloud's ids of what took the place of orders here and has not come. A merged order is of its oldest one's day, so
   * today's queries can miss it.
   */
  listMissingSuccessors(): string[] {
    return [...this.book.records.values()]
      .filter(({ doc }) => isReplaced(doc))
      .flatMap(({ doc }) => successorIdsOf(doc))
      .filter((id) => !this.book.records.named(id));
  }

  private listChanged(): TodayOrder[] {
    return [...this.book.records.values()].filter((order) => {
      const isToday = this.day.has(order);
      // an order of yesterday waits for its copy once all of it is sent
      const changes = [...Object.values(order.changes), ...(order.payments ?? [])];
      return order.source === "cloud" && changes.some(({ sentAt }) => isToday || sentAt);
    });
  }

  /** Goes on to the next day when it has begun. Orders with unsent work come along. */
  ensureCurrentDay(): boolean {
    const fromDayKey = this.day.goOn();
    if (fromDayKey === undefined) return false;
    this.list = undefined;
    this.announce({ event: "day_rollover", fromDayKey, toDayKey: this.dayKey });
    return true;
  }

  /** Orders of earlier days stay only while something of them is unsent; answers how many have gone now. */
  dropEarlierDays(): number {
    const count = this.day.forgetEarlier();
    if (count > 0) this.changed("dropEarlierDays");
    return count;
  }

  /** Midnight takes no order from under somebody's hands. The function given back is for when they are done. */
  keepOpen(reference: OrderReference): () => void {
    // somebody else may have it open, too
    const letGo = this.day.keepOpen([...(this.book.find(reference, this.now())?.names ?? [])]);
    return () => {
      // the till has still to find out that the kitchen gets no ticket for what was added, by the cloud's copy of the order
      void delay(2 * MINUTE)
        .then(() => pause())
        .then(() => letGo() && this.dropEarlierDays());
    };
  }

  private applyChange(
    kind: ChangeKind,
    reference: OrderReference,
    patch: Partial<OrderRow>,
    lineEdits?: LocalChange["lineEdits"],
  ): boolean {
    this.ensureCurrentDay();
    const now = this.now();
    const order = this.book.find(reference, now);
    if (!order) return false;
    // after all that is shown of the order, wherever the clock stands
    const at = Math.max(now, ...Object.values(order.changes).map((earlier) => earlier.at + 1));
    const change = {
      patch: soundCopy(patch),
      at,
      sentAt: now,
      ...(lineEdits && { lineEdits: lineEdits.map(soundCopy) }),
    };
    this.book.change(order, (current) => withChange(current, kind, change));
    this.noteUnsentWork();
    this.changed(kind);
    return true;
  }

  /**
   * Brings the orders up to date with what waits for them in the queues. `about`: the ids of those that can have changed,
   * where that is known.
   */
  private noteUnsentWork(about?: readonly string[]): void {
    const unsent = unsentWorkByOrder();
    const now = this.now();
    const wanted = about && new Set(about);
    let isChanged = false;
    for (const order of [...this.book.records.values()]) {
      const { key, names, changes, payments = [], refusal } = order;
      if (wanted && !names.some((name) => wanted.has(name))) continue;
      const tasks = [...new Set(names.flatMap((name) => unsent.get(name) ?? []))];
      if (!refusal && tasks.length + payments.length + Object.keys(changes).length === 0) continue;
      const known = this.noted.get(order);
      if (known?.length === tasks.length && known.every((task, at) => task === tasks[at])) continue;
      isChanged =
        this.book.records.change([key], (orders) => {
          const order = orders.get(key);
          if (order) orders.set(key, withUnsentWork(order, tasks, now));
        }) || isChanged;
      const noted = this.book.records.get(key);
      if (noted) this.noted.set(noted, tasks);
    }
    if (isChanged) this.changed("unsent_work");
  }

  private learnWhatHappenedMeanwhile(): void {
    for (const { key } of [...this.book.records.values()]) this.learnOf(key);
    this.learnFromQueues();
    this.noteUnsentWork();
  }

  /** What other windows, or this one before it was closed, have noted of an order. */
  private learnOf(key: string): void {
    const order = this.book.records.get(key);
    if (!order) return;
    const { cloudId, names } = order;
    const resolved = cloudId ? undefined : names.map(readResolvedOrder).find(Boolean);
    if (resolved) {
      const { orderId, displayNumber } = resolved;
      this.book.change(order, (current) => withCloudId(current, orderId, displayNumber));
    }
    // an order may have been noted as removed and still be here, when the device went off in between
    else if (!cloudId && names.some(isOrderRemoved)) this.book.records.change([key], drop(key));
    else this.book.joinTwins(key);
  }

  /**
   * An order counts as taken once its task is stored, and so does a change of it before it is sent: also when the
   * device went off before they were stored here.
   */
  private learnFromQueues(): void {
    for (const [name, tasks] of unsentWorkByOrder()) {
      const own = tasks.filter(({ uid, branch }) => uid === this.restaurantUid && branch === this.branchCode);
      const order = own.map((task) => orderOfTask(task, getTaxRate())).find((each) => each?.id === name);
      const known = this.find({ orderId: name });
      if (!order || known?.__v2LocalMeta.source === "cloud") continue;
      // a change can also wait as work of its own
      const isChangedApart = own.some(({ payload }) => "items" in payload);
      if (known && (isChangedApart || haveSameContent(known.items, plainCopy(order.items)))) continue;
      if (known) this.takeBack("edit", { orderId: name });
      this.upsertLocalOrder(order);
    }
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

/** What a screen has told, as it can be kept and gone through. */
const soundCopy = <Told extends object>(told: Told) => withSoundLists(plainCopy(told));

const drop =
  (key: string): Change =>
  (orders) =>
    orders.delete(key);

/** For a logout: what the device holds of any account's orders goes, except those that are still to be sent. */
export async function forgetTodayOrders(): Promise<void> {
  const records = await openRecords("orders");
  const unsent = unsentWorkByOrder();
  const stored = (await records.read(PREFIX)) as Map<string, TodayOrder>;
  await records.remove(
    [...stored].filter(([, { names }]) => !names.some((name) => unsent.has(name))).map(([key]) => key),
  );
  records.close();
}
