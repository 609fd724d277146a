import {
  onSnapshot,
  type Query,
  type QueryDocumentSnapshot,
  type QuerySnapshot,
  query,
  Timestamp,
  where,
} from "firebase/firestore";
import { announce } from "../../base/announce";
import { currentTime } from "../../base/clock";
import { pause } from "../../base/pause";
import { messageOf } from "../../base/text";
import { dayKey, MINUTE, readTime, SECOND, startOfDay } from "../../base/time";
import { delay } from "../../base/wait";
import { branchCollection } from "../cloud/branch";
import { fateOf } from "./find-in-cloud";
import { type LostChanges, noteChanges } from "./lost-changes";
import { type OrderRow, orderDayOf, staysUntil } from "./rules/order-row";
import { sourcesOf } from "./rules/successors";
import { withSoundLists } from "./rules/today/sound-lists";
import type { TodayOrdersStore, Versions } from "./today";
import { type Copy, ordersOnBoard, SLICE, TodayRequests } from "./today-requests";

/** How today's orders come in from the cloud, for a technician's console and the health page. */
type TodaySyncEvent = { branchCode: string } & (
  | { event: "local_only" }
  /** The live query has brought everything there is, or a plain request in its place. */
  | { event: "up_to_date" }
  | { event: "snapshot_failed"; message: string; retryInMs: number }
  | { event: "cloud_applied"; reason: string; count: number }
  /** Orders that the cloud had and has no more, as an older copy of its data was put back. */
  | { event: "orders_lost"; orderIds: string[] }
  /** What was paid or changed since, of orders that it still has: gone for the same reason. */
  | ({ event: "changes_lost" } & LostChanges)
  | { event: "refresh_failed"; reason: string; message: string }
);

declare global {
  interface WindowEventMap {
    "ps:v2:today-sync": CustomEvent<TodaySyncEvent>;
  }
}

const MAX_REOPEN_DELAY = 60 * SECOND;

/** Follows the branch's orders of today in the cloud and hands them to the device's store. */
export class TodayOrdersSync {
  private endLive: (() => void) | undefined;
  private endings: (() => void)[] = [];
  private reopenDelay = 2 * SECOND;
  private isCurrent = false;
  private taking: Promise<unknown> = Promise.resolve();
  /**
   * By its id, the time of each order's version that was there before the next live news. What a live query brings
   * then is newer, also when its time says otherwise: not every writer's clock is right.
   */
  private versions: Versions = new Map();
  /** The times of newer versions that a plain request has brought, until the live queries have caught up with them. */
  private readonly asked: Versions = new Map();
  /**
   * Orders of which a live query has told an older version than a plain request, until the cloud has said again how they are.
   */
  private readonly doubtful = new Set<string>();
  /** What each live query has; nothing of one that has not been answered yet. */
  private found: (ReadonlySet<string> | undefined)[] = [undefined];
  /** Orders that were sent from here and whose copy was late. */
  private readonly late = new Set<string>();
  private readonly requests: TodayRequests;

  constructor(private readonly store: TodayOrdersStore) {
    this.requests = new TodayRequests(store, (...found) => this.take(...found));
  }

  start(): void {
    if (this.endings.length > 0) return;
    const { branchCode } = this.store;
    if (/^(1|true)$/i.test(new URLSearchParams(location.search).get("localOnly")?.trim() ?? "")) {
      announce("ps:v2:today-sync", { branchCode, event: "local_only" });
      return;
    }
    const lookAgain = ({ type: reason }: Event) => {
      if (reason === "online") this.requests.askForNews();
      // a live query that is up to date has nothing to add, unless it finds none at all
      if (!this.isCurrent || this.store.listForRender().length === 0) this.refreshNow({ reason });
    };
    // what has just taken the focus is drawn first: to count hundreds of orders would hold it up
    const lookInPause = async (event: Event) => {
      await pause();
      if (this.endings.length > 0) lookAgain(event);
    };
    const followNewDay = ({ detail }: WindowEventMap["ps:v2:today-store"]) => {
      if (detail.event === "day_rollover") this.follow();
    };
    const settle = setInterval(() => {
      if (this.isCurrent) this.store.settleChanges();
      else this.requests.askForToday();
      this.requests.askForNews();
      this.askForLate();
      this.askForDoubtful();
      this.requests.askForOtherDays();
      this.requests.askForSuccessors();
    }, MINUTE);
    addEventListener("online", lookAgain);
    addEventListener("focus", lookInPause);
    addEventListener("ps:v2:today-store", followNewDay);
    this.endings = [
      () => clearInterval(settle),
      () => removeEventListener("online", lookAgain),
      () => removeEventListener("focus", lookInPause),
      () => removeEventListener("ps:v2:today-store", followNewDay),
      () => this.endLive?.(),
    ];
    this.follow();
  }

  stop(): void {
    for (const end of this.endings.splice(0)) end();
  }

  /**
   * Reads today's orders once, from the cloud itself. The reason's first word decides whether it may look beyond today's
   * query.
   */
  refreshNow({ reason = "manual" } = {}): Promise<void> {
    return this.requests.readToday(reason);
  }

  /** Opens the live query on the current day. When it fails it is opened again, which reads everything anew. */
  follow(): void {
    if (this.endings.length === 0) return;
    this.endLive?.();
    this.isCurrent = false;
    this.versions = this.store.listVersions();
    const { branchCode } = this.store;
    // a bill for a week's orders can be paid at any till, and the others have to hear of it at once
    const merged = query(
      branchCollection("orders", branchCode),
      where("newestAt", ">=", startOfDay(currentTime())),
    );
    const finds = [ordersOnBoard(this.store), ...scheduledOrders(branchCode), merged];
    const found: typeof this.found = finds.map(() => undefined);
    this.found = found;
    const unsure = new Set<Query>();
    const isOlder = (copy: QueryDocumentSnapshot) => this.isOlder(copy.id, copy.get("updatedAt"));
    const hear = (find: Query, result: QuerySnapshot, reason: string): Promise<number> => {
      const { fromCache } = result.metadata;
      const changed = result.docChanges().filter(({ type }) => type !== "removed");
      // as long as the kit asks what became of one document, it calls the news of all others kept copies
      const older = !fromCache && unsure.has(find) ? result.docs.filter(isOlder) : [];
      const documents = [...changed.map(({ doc }) => doc), ...older];
      if (fromCache) unsure.add(find);
      else unsure.delete(find);
      const taken = this.take(documents, reason, fromCache ? "kept copies" : "live");
      if (!fromCache) {
        found[finds.indexOf(find)] = new Set(result.docs.map(({ id }) => id));
        taken.then(() => this.dropDeleted());
      }
      return taken;
    };
    const [today, ...scheduled] = finds as [Query, ...Query[]];
    const endings = scheduled.map((find) =>
      onSnapshot(
        find,
        { includeMetadataChanges: true },
        (result) => hear(find, result, "scheduled"),
        // what stops this query stops the first one too, which opens all again
        (error) => console.warn("[ORDERS] Scheduled orders cannot be followed:", error),
      ),
    );
    const end = onSnapshot(
      today,
      { includeMetadataChanges: true },
      (result) => {
        this.reopenDelay = 2 * SECOND;
        const becameCurrent = !this.isCurrent && !result.metadata.fromCache;
        this.isCurrent = !result.metadata.fromCache;
        const taken = hear(today, result, "snapshot");
        if (!becameCurrent) return;
        const { branchCode } = this.store;
        taken.then(() => announce("ps:v2:today-sync", { branchCode, event: "up_to_date" }));
        if (result.empty) this.refreshNow({ reason: "start" });
      },
      (error) => {
        for (const endOther of endings) endOther();
        this.isCurrent = false;
        const retryInMs = this.reopenDelay;
        this.reopenDelay = Math.min(MAX_REOPEN_DELAY, 2 * retryInMs);
        const timer = setTimeout(() => this.follow(), retryInMs);
        this.endLive = () => clearTimeout(timer);
        const { branchCode } = this.store;
        announce("ps:v2:today-sync", {
          branchCode,
          event: "snapshot_failed",
          message: messageOf(error),
          retryInMs,
        });
      },
    );
    endings.push(end);
    this.endLive = () => {
      for (const endOne of endings) endOne();
    };
  }

  /**
   * Hands over the orders of today, those that stay until today or longer, and earlier ones that are still on the board;
   * answers how many. One result after the other, so that a long one never puts older copies over newer ones.
   */
  private take(
    documents: readonly Copy[],
    reason: string,
    origin: "read" | "read anew" | "live" | "kept copies" = "read",
  ): Promise<number> {
    const taken = this.taking.then(async () => {
      let count = 0;
      for (let from = 0; from < documents.length; from += SLICE) {
        if (from > 0) await delay(0);
        const isLive = origin === "live";
        const fromCache = origin === "kept copies";
        const all = this.ordersOfToday(documents.slice(from, from + SLICE));
        const orders = isLive ? this.withoutDoubtful(all) : all;
        const isNewest = isLive || origin === "read anew";
        if (origin === "read anew") this.forgetVersions(orders);
        const older = orders.flatMap(({ id = "", updatedAt }) =>
          isNewest && this.isOlder(id, updatedAt) ? id : [],
        );
        const findLost = noteChanges(this.store, older);
        this.store.upsertFromCloudList(orders, { fromCache, ...(isNewest && { after: this.versions }) });
        if (!isLive && !fromCache)
          for (const { id = "", updatedAt } of orders)
            this.asked.set(id, Math.max(readTime(updatedAt) ?? 0, this.asked.get(id) ?? 0));
        const lost = findLost();
        const { branchCode } = this.store;
        if (lost.payments.length + lost.changed.length > 0)
          announce("ps:v2:today-sync", { branchCode, event: "changes_lost", ...lost });
        for (const { id, updatedAt } of isNewest ? orders : []) this.versions.set(id!, readTime(updatedAt));
        count += orders.length;
      }
      if (origin === "kept copies") this.versions = this.store.listVersions();
      this.askForDoubtful();
      this.requests.askForSuccessors();
      const { branchCode } = this.store;
      if (count > 0) announce("ps:v2:today-sync", { branchCode, event: "cloud_applied", reason, count });
      return count;
    });
    this.taking = taken.catch(() => {});
    return taken;
  }

  /**
   * A live answer can be late: a guest who has paid would be asked for his money again. What it says of an order counts only
   * from the version on that a plain request has brought.
   */
  private withoutDoubtful(orders: readonly OrderRow[]): OrderRow[] {
    return orders.filter(({ id = "", updatedAt }) => {
      const isLate = (readTime(updatedAt) ?? Infinity) < (this.asked.get(id) ?? 0);
      if (isLate) this.doubtful.add(id);
      else this.asked.delete(id);
      return !isLate;
    });
  }

  /** Whatever the times in it, what the cloud has just said of an order is newer than what is known. */
  private forgetVersions(orders: readonly OrderRow[]): void {
    const known = this.store.listVersions();
    for (const { id = "" } of orders) {
      this.versions.set(id, known.get(id));
      this.asked.delete(id);
    }
  }

  private async askForDoubtful(): Promise<void> {
    for (const id of [...this.doubtful]) {
      this.doubtful.delete(id);
      await this.requests.readOnce(id, "late_news", "read anew").catch(() => this.doubtful.add(id));
    }
  }

  /** Whether a version is older than the one that was there: an older copy of the cloud's data was put back. */
  private isOlder(id: string, updatedAt: unknown): boolean {
    return (readTime(updatedAt) ?? Infinity) < (this.versions.get(id) ?? 0);
  }

  /**
   * An order that no live query has any more may be gone; whether it is, only the cloud's own word counts. One that nobody has
   * deleted stays until somebody knows of it.
   */
  private async dropDeleted(): Promise<void> {
    if (this.found.includes(undefined)) return;
    const missing = [...this.versions].filter(([id]) => !this.found.some((ids) => ids?.has(id)));
    for (const [id] of missing) this.versions.delete(id);
    const { branchCode } = this.store;
    const lost: string[] = [];
    for (const [id, version] of missing) {
      try {
        const fate = await fateOf(id, branchCode);
        if (fate === "deleted") this.store.dropDeleted(id);
        if (fate === "lost") lost.push(id);
        // due on another day by now, and the copy from before would ask for money that was paid; one that is just coming
        // would come without the tickets that have taken its place
        if (fate === "there" && version !== undefined) await this.requests.readOnce(id, "left_today");
      } catch {
        // asked again with the next news
        this.versions.set(id, version);
      }
    }
    if (lost.length > 0) announce("ps:v2:today-sync", { branchCode, event: "orders_lost", orderIds: lost });
  }

  /** No news tells of an order that was deleted before its copy came here. */
  private askForLate(): void {
    for (const [id, version] of this.store.listVersions()) {
      if (version !== undefined || this.late.has(id)) continue;
      this.late.add(id);
      this.versions.set(id, version);
    }
    this.dropDeleted();
  }

  private ordersOfToday(documents: readonly Copy[]): OrderRow[] {
    // yesterday's orders leave the board first, else they would come back as today's
    this.store.ensureCurrentDay();
    const now = currentTime();
    return documents
      .map((document) => withSoundLists<OrderRow>({ ...document.data(), id: document.id }))
      .filter(
        (order) =>
          orderDayOf(order) === dayKey(now) ||
          staysUntil(order) >= startOfDay(now) ||
          this.store.find({ orderId: order.id, clientOrderId: order.clientOrderId }) ||
          sourcesOf(order).some((orderId) => this.store.find({ orderId })),
      );
  }
}

/** Due today or later, whenever they were placed. The time stands under two names, as a number or as a timestamp. */
export function scheduledOrders(branch: string): Query[] {
  const today = startOfDay(currentTime());
  return ["scheduledFor", "scheduledReadyAt"].flatMap((field) =>
    [today, Timestamp.fromMillis(today)].map((from) =>
      query(branchCollection("orders", branch), where(field, ">=", from)),
    ),
  );
}
