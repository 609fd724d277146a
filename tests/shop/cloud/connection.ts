import { timeText } from "../../../local/database/protocol/json";
import type { Comparison, Query, StoredDocument } from "../../../local/database/types";
import type { Random } from "../../../local/demo/random";
import { recordOf, textOf } from "../../../src/base/text";
import { MINUTE, SECOND } from "../../../src/base/time";
import type { Later } from "../browser/window";
import type { Clock } from "../clock";
import { BRANCH, type CardRequest, type ShopCloud } from "./cloud";
import { KitOutbox } from "./outbox";
import type { KitWrite } from "./writes";

/** What the client kit on a screen asks of the device's way to the cloud. */
export interface Connection {
  /** By the cloud's clock. */
  time(): number;
  call(name: string, request: string): Promise<CallOutcome>;
  /** As the browser's own `fetch`, for the card functions. */
  fetch(address: URL, request: CardRequest): Promise<{ status: number; json(): Promise<unknown> }>;
  /** From the cloud itself; nothing when it cannot be reached. */
  read(find: KitQuery): Promise<Found[] | undefined>;
  /** From the kit's own copy first, then whenever something has changed. The function given back ends it. */
  listen(find: KitQuery, hear: (news: LiveNews) => void): () => void;
  /** All of them now or none; they may have arrived when it fails. */
  commit(writes: KitWrite[]): Promise<CallOutcome>;
  /** Kept on the device until the cloud answers. */
  write(writes: KitWrite[]): Promise<CallOutcome>;
  /** Once all that the device has written so far is with the cloud. */
  waitForWrites(): Promise<void>;
}

export type CallOutcome = Awaited<ReturnType<ShopCloud["call"]>>;
/** What the kit asks for. Moments in it are the kit's; with an id it is that one document. */
export type KitQuery = Omit<Query, "where"> & {
  where?: [field: string, is: Comparison, value: unknown][];
  id?: string;
};

export interface Found {
  id: string;
  fields: object;
  /** When it was changed last, as the cloud writes it. */
  version: string;
}

export interface LiveNews {
  found: Found[];
  changes: { type: "added" | "modified" | "removed"; document: Found }[];
  fromCache: boolean;
  /** Whether the device has changed one of them, and the cloud has not answered yet. */
  hasPendingWrites: boolean;
}

interface LiveQuery {
  find: KitQuery;
  later: Later;
  hear(news: LiveNews): void;
  shown?: LiveNews;
  /** When the last news that is under way arrives. */
  dueAt: number;
  /** When the cloud had taken the device's own last change of it: what was found before is never shown after. */
  writtenAt: number;
}

/** What can happen to a call. The cloud has carried out those whose answers are lost or late. */
const FATES = ["never arrives", "answer lost", "no answer at all", "late answer", "arrives twice"] as const;

/** All that a request gets that never arrived or whose connection broke. */
const BROKEN: CallOutcome = { refusal: { code: "internal", message: "internal" } };
const REFUSABLE = ["placeOrder", "updateOrderPayment", "updateOrderItemsInline"];
const REFUSED: CallOutcome = { refusal: { code: "failed-precondition", message: "The books are closed." } };
const NO_RIGHT: CallOutcome = {
  refusal: { code: "permission-denied", message: "Insufficient permissions." },
};
const GIVEN_UP: CallOutcome = { refusal: { code: "deadline-exceeded", message: "deadline-exceeded" } };
const UNREACHED: CallOutcome = { refusal: { code: "unavailable", message: "Could not reach the cloud." } };

/** A device's way to the cloud, for all its windows. */
export class Line {
  /** How often something happens to a call, from 0 to 1. */
  trouble = 0;
  /** Whether the cloud decides against all orders and payments. */
  isRefused = false;
  /** Whether what has arrived once can arrive again. */
  mayRepeat = true;
  /** Which documents the account has lost the right to write. */
  lockedPaths: RegExp | undefined;
  private isUp = true;
  private readonly live = new Set<LiveQuery>();
  /** What the kit keeps on the device of each query's last result. */
  private readonly copies = new Map<string, Found[]>();
  /** Of each document, by its path: no query shows an older one than another has shown. */
  private readonly newest = new Map<string, Found>();
  private readonly outbox: KitOutbox;

  constructor(
    private readonly cloud: ShopCloud,
    private readonly clock: Clock,
    private readonly random: Random,
    private readonly tell: (what: string) => void,
  ) {
    cloud.onChange((paths) => this.refreshAll(paths));
    this.outbox = new KitOutbox(
      clock,
      random,
      // they come one after the other: what was answered never arrives once more
      (writes, answer) => this.send("a write", () => cloud.commit(writes), answer, false),
      (paths) => {
        for (const query of this.live) if (concerns(query.find, paths)) query.writtenAt = this.clock.now();
        this.refreshAll();
      },
    );
  }

  setUp(isUp: boolean): void {
    if (isUp === this.isUp) return;
    this.isUp = isUp;
    if (isUp) this.clock.after(this.random.whole(100, 5_000), () => this.refreshAll());
    for (const query of isUp ? [] : this.live) {
      query.later(this.random.whole(0, 10_000), () => {
        if (!this.isUp && query.shown) this.show(query, query.shown.found, true);
      });
    }
  }

  for(later: Later): Connection {
    return {
      time: this.clock.now,
      call: (name, request) =>
        new Promise((resolve) => {
          const answer = (ms: number, outcome: CallOutcome) => later(ms, () => resolve(outcome));
          answer(70 * SECOND, GIVEN_UP);
          this.call(name, request, answer);
        }),
      fetch: (address, request) =>
        new Promise((resolve, reject) => {
          const work = () => this.cloud.callCards(address.href, request);
          this.send(address.pathname, work, (ms, reply) =>
            later(ms, () =>
              reply
                ? resolve({ status: reply.status, json: async () => JSON.parse(reply.body) })
                : reject(new TypeError("Failed to fetch")),
            ),
          );
        }),
      read: (find) =>
        new Promise((resolve) => {
          this.clock.after(this.latency(), () => {
            const found = this.isUp ? this.find(find) : undefined;
            later(found ? this.latency() : 10 * SECOND, () => resolve(found));
          });
        }),
      listen: (find, hear) => {
        const query = { find, later, hear, dueAt: 0, writtenAt: 0 };
        this.live.add(query);
        const kept = this.copies.get(JSON.stringify(find));
        if (kept || !this.isUp) later(1, () => this.show(query, kept ?? [], true));
        this.refresh(query);
        return () => this.live.delete(query);
      },
      commit: (writes) =>
        new Promise((resolve) => {
          const answer = (ms: number, outcome = UNREACHED) => later(ms, () => resolve(outcome));
          answer(MINUTE);
          const isLocked = writes.some((write) =>
            this.lockedPaths?.test(JSON.stringify(write.update ?? write.delete)),
          );
          this.send("a transaction", async () => (isLocked ? NO_RIGHT : this.cloud.commit(writes)), answer);
        }),
      write: (writes) =>
        new Promise((resolve) => this.outbox.add(writes, (outcome) => later(0, () => resolve(outcome)))),
      waitForWrites: () => new Promise((resolve) => this.outbox.whenEmpty(() => later(0, resolve))),
    };
  }

  losePower(since: number): void {
    this.outbox.losePower(since);
  }

  closeWindow(later: Later): void {
    for (const query of this.live) if (query.later === later) this.live.delete(query);
  }

  private latency(): number {
    return this.random.whole(5, 150);
  }

  private call(name: string, request: string, answer: (ms: number, outcome: CallOutcome) => void): void {
    let isRefused: boolean | undefined;
    const work = async () => {
      // one that arrives twice is not taken after it was refused: its sender has heard of that by then
      isRefused ??= this.isRefused && REFUSABLE.includes(name) && !this.isRepeat(request);
      return isRefused ? REFUSED : this.cloud.call(name, request);
    };
    this.send(name, work, (ms, outcome) => answer(ms, outcome ?? BROKEN));
  }

  /** Answers nothing for what never arrived, or whose connection broke. */
  private send<Answer>(
    name: string,
    work: () => Promise<Answer>,
    answer: (ms: number, outcome: Answer | undefined) => void,
    mayRepeat = this.mayRepeat,
  ): void {
    const fate = this.random.chance(this.trouble) ? this.random.pick(FATES) : undefined;
    if (fate) this.tell(`${name}: ${fate}`);
    if (!this.isUp || fate === "never arrives") {
      answer(this.latency(), undefined);
      return;
    }
    const carryOut = async () => {
      const outcome = await work();
      if (fate === "no answer at all") return;
      if (!this.isUp || fate === "answer lost") answer(this.latency(), undefined);
      else answer(fate === "late answer" ? this.random.whole(5_000, 60_000) : this.latency(), outcome);
    };
    this.clock.after(this.latency(), carryOut);
    if (fate === "arrives twice" && mayRepeat) this.clock.after(this.random.whole(100, 20_000), carryOut);
  }

  /** Whoever asks again for an order that is there gets it, whatever has changed since. */
  private isRepeat(request: string): boolean {
    const id = textOf(recordOf(JSON.parse(request)).clientOrderId);
    return id !== "" && this.cloud.find({ collection: `branches/${BRANCH}/orderIdempotency`, id }).length > 0;
  }

  /** Without `paths` anything may have changed. */
  private refreshAll(paths?: readonly string[]): void {
    for (const query of this.live) if (!paths || concerns(query.find, paths)) this.refresh(query);
  }

  /** What the cloud has now arrives some time later, but never after what it has next. */
  private refresh(query: LiveQuery): void {
    if (!this.isUp) return;
    const found = this.find(query.find);
    const now = this.clock.now();
    query.dueAt = Math.max(query.dueAt, now + this.random.whole(20, this.random.pick([200, 3_000, 40_000])));
    query.later(query.dueAt - now, () => {
      if (this.isUp && now >= query.writtenAt) this.show(query, found, false);
    });
  }

  private show(query: LiveQuery, brought: Found[], fromCache: boolean): void {
    if (!this.live.has(query)) return;
    const found = brought.map((document) => {
      const path = `${query.find.collection}/${document.id}`;
      const known = this.newest.get(path);
      if (known && known.version > document.version) return known;
      this.newest.set(path, document);
      return document;
    });
    const before = new Map(query.shown?.found.map((document) => [document.id, document]));
    const changes: LiveNews["changes"] = found
      .filter(({ id, version }) => before.get(id)?.version !== version)
      .map((document) => ({ type: before.has(document.id) ? "modified" : "added", document }));
    for (const { id } of found) before.delete(id);
    for (const document of before.values()) changes.push({ type: "removed", document });
    const hasPendingWrites = found.some(({ id }) => this.outbox.isWaiting(`${query.find.collection}/${id}`));
    const { shown } = query;
    const isSame = shown?.fromCache === fromCache && shown.hasPendingWrites === hasPendingWrites;
    if (isSame && changes.length === 0) return;
    query.shown = { found, changes, fromCache, hasPendingWrites };
    this.copies.set(JSON.stringify(query.find), found);
    query.hear(query.shown);
  }

  private find(query: KitQuery): Found[] {
    return this.cloud.find(query).map(toFound);
  }
}

function concerns({ collection, id = "" }: KitQuery, paths: readonly string[]): boolean {
  return paths.some((path) => path.startsWith(`${collection}/${id}`));
}

function toFound({ path, fields, updateTime }: StoredDocument): Found {
  return { id: path.slice(path.lastIndexOf("/") + 1), fields, version: timeText(updateTime) };
}
