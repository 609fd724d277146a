import {
  getDocsFromServer,
  orderBy,
  type Query,
  type QueryDocumentSnapshot,
  query,
  Timestamp,
  where,
} from "firebase/firestore";
import { announce } from "../../base/announce";
import { currentTime } from "../../base/clock";
import { messageOf } from "../../base/text";
import { endOfDay, MINUTE, readTime, SECOND } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import type { CloudRecord } from "../cloud/records";
import type { TodayOrdersStore } from "./today";

/** Wide reads find orders of today that carry no usable time. They cost so much that they are rare. */
const WIDE_READ_EVERY = 30 * MINUTE;
const MAY_READ_WIDELY = ["manual", "focus", "online", "start", "auth_bootstrap", "empty_orders_guard"];
/** So many orders are taken in between two drawings. */
export const SLICE = 100;
/** So many old orders are read at a time. */
const PIECE = 40;
/** The cloud notes a change's time some moments before others can read it, and a till's clock may be half a minute fast. */
const UNDER_WAY = 40 * SECOND;

/** An order as the cloud has it. */
export type Copy = Pick<QueryDocumentSnapshot, "id" | "data">;

/** Hands over what was found, and answers how many of these orders concern the board. */
type Take = (found: readonly Copy[], reason: string, origin?: "read anew") => Promise<number>;

/**
 * Asks the cloud itself for orders of the board, beside the live query: its news can be late or lost, and some orders it never
 * brings.
 */
export class TodayRequests {
  private lastWideRead = Number.NEGATIVE_INFINITY;
  /** Up to when plain requests have asked for changes. */
  private askedTo = currentTime();
  /** What took the place of an order here and was read, or is being read. */
  private readonly successors = new Set<string>();

  constructor(
    private readonly store: TodayOrdersStore,
    private readonly take: Take,
  ) {}

  /** Reads today's orders once. The reason's first word decides whether it may look beyond today's query. */
  async readToday(reason: string): Promise<void> {
    const reads: [name: string, read: () => Promise<readonly Copy[]>][] = [
      ["primary", async () => (await getDocsFromServer(ordersOnBoard(this.store))).docs],
    ];
    const base = reason.split(":")[0]!.trim().toLowerCase();
    if (MAY_READ_WIDELY.includes(base) && performance.now() >= this.lastWideRead + WIDE_READ_EVERY) {
      reads.push(["fallback_recent_branch", () => readWidely(this.store, "newest")]);
      reads.push(["fallback_loose_limit", () => readWidely(this.store, "any")]);
    }
    let failure: unknown;
    let { lastWideRead } = this;
    for (const [name, read] of reads) {
      if (name !== "primary") {
        // a till that wakes to a new day asks for several reasons at once
        if (this.lastWideRead !== lastWideRead) break;
        lastWideRead = this.lastWideRead = performance.now();
      }
      try {
        if ((await this.take(await read(), `${reason}:${name}`)) > 0) return;
      } catch (error) {
        failure = error;
      }
    }
    if (failure === undefined) return;
    const message = messageOf(failure);
    announce("ps:v2:today-sync", {
      branchCode: this.store.branchCode,
      event: "refresh_failed",
      reason,
      message,
    });
  }

  /**
   * Asks what has changed since the last time. The windows and frames of a device share one live channel, which changes hands
   * all the time on a busy till: what comes in meanwhile is lost or minutes late, and a guest would be asked for the old sum.
   * What is more than one slice comes live.
   */
  async askForNews(): Promise<void> {
    const now = currentTime();
    const from = new Date(this.askedTo - UNDER_WAY);
    try {
      const { readNewest } = await import("../cloud/records");
      const { path } = branchCollection("orders", this.store.branchCode);
      const changed = await readNewest(path, "updatedAt", { from, most: SLICE });
      this.askedTo = now;
      await this.takeMissed(changed);
    } catch {
      // asked again with the next minute
    }
  }

  /**
   * Asks for all of today's orders. The live answer that a new day is empty can get lost, and the board would say that the
   * cloud is silent.
   */
  async askForToday(): Promise<void> {
    const { branchCode, begin } = this.store;
    try {
      const { readNewest } = await import("../cloud/records");
      const { path } = branchCollection("orders", branchCode);
      const today = await readNewest(path, "createdAt", { from: new Date(begin), most: SLICE });
      if (today.length === SLICE) return;
      await this.takeMissed(today);
      announce("ps:v2:today-sync", { branchCode, event: "up_to_date" });
    } catch {
      // asked again with the next minute
    }
  }

  private async takeMissed(records: readonly CloudRecord[]): Promise<void> {
    const versions = this.store.listVersions();
    const news = records
      .filter(({ id, fields }) => readTime(fields.updatedAt) !== versions.get(id))
      .map(({ id, fields }) => ({ id, data: () => fields }));
    if (news.length > 0) await this.take(news, "missed");
  }

  /** Asks for the orders of other days that were changed here, until their copies show it. */
  async askForOtherDays(): Promise<void> {
    for (const id of this.store.listToAskFor()) {
      // an order that cannot be read is asked for again
      await this.readOnce(id, "other_day").catch(() => {});
    }
  }

  /**
   * Asks for what took the place of split and merged orders here: without it they would be gone from the board, with all
   * money that waits for them.
   */
  async askForSuccessors(): Promise<void> {
    for (const id of this.store.listMissingSuccessors()) {
      if (this.successors.has(id)) continue;
      this.successors.add(id);
      await this.readOnce(id, "successor").catch(() => this.successors.delete(id));
    }
  }

  async readOnce(id: string, reason: string, origin?: "read anew"): Promise<void> {
    const { readRecord } = await import("../cloud/records");
    const { path } = branchCollection("orders", this.store.branchCode);
    const fields = await readRecord(`${path}/${id}`);
    if (fields) await this.take([{ id, data: () => fields }], reason, origin);
  }
}

/**
 * Reads the newest orders of the branch, or any, past the device's copy of the data: hundreds of old orders there would hold
 * up the first taps of a morning. So would a single answer with all of them, which a slow till reads for most of a second.
 */
async function readWidely({ branchCode }: TodayOrdersStore, which: "newest" | "any"): Promise<Copy[]> {
  const { readNewest, readRecords } = await import("../cloud/records");
  const { path } = branchCollection("orders", branchCode);
  const found = new Map<string, Copy>();
  const most = which === "any" ? 800 : 600;
  for (let last: Copy | undefined, known = -1; found.size > known && found.size < most; ) {
    known = found.size;
    // the time of the last order is cut to milliseconds
    const to = last && new Date((readTime(last.data().createdAt) ?? 0) + 1);
    const records = await (which === "any"
      ? readRecords(path, PIECE, last?.id)
      : readNewest(path, "createdAt", { most: PIECE, ...(to && { to }) }));
    for (const { id, fields } of records) {
      last = { id, data: () => fields };
      found.set(id, last);
    }
  }
  return [...found.values()];
}

/** Today's orders, and all since the first one of an earlier day that is still on the board. */
export function ordersOnBoard({ branchCode, begin }: TodayOrdersStore): Query {
  return query(
    branchCollection("orders", branchCode),
    where("createdAt", ">=", Timestamp.fromMillis(begin)),
    where("createdAt", "<=", Timestamp.fromMillis(endOfDay(currentTime()))),
    orderBy("createdAt", "desc"),
  );
}
