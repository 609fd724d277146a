import { DAY, dayKey, HOUR, readTime, startOfDay } from "../../base/time";
import { unsentWorkByOrder } from "../outbox/tasks";
import { dropEarlierResolves } from "./resolves";
import { type OrderRow, orderDayOf, orderIdOf, staysUntil } from "./rules/order-row";
import { sourcesOf } from "./rules/successors";
import type { TodayOrder } from "./rules/today/today-order";
import type { TodayRecords } from "./today-records";

/**
 * The day that the board shows. It decides which orders are of today, and which ones of earlier days stay: those that are
 * due only now, that somebody has open, or of which something is still to be sent.
 */
export class BoardDay {
  key: string;
  /** The names of orders that somebody has open, each as they were then. */
  private readonly open = new Set<readonly string[]>();

  constructor(
    private readonly records: TodayRecords,
    private readonly now: () => number,
  ) {
    this.key = dayKey(now());
  }

  /** Since when the cloud's orders concern the board: midnight, or the first order that came along from yesterday. */
  get begin(): number {
    const times = this.listEarlier().map(
      ({ source, doc, placedAt }) =>
        // an unsent order may have arrived all the same, by a clock that differs from this one
        (source === "cloud" && readTime(doc.createdAt)) || placedAt - HOUR,
    );
    const midnight = startOfDay(this.now());
    // work that nobody can send stays for weeks, whose orders would all be read
    return Math.min(midnight, ...times.filter((time) => time > midnight - DAY));
  }

  /** Whether the order came to the board today, or came along to today. */
  has({ key }: TodayOrder): boolean {
    return key.startsWith(this.key);
  }

  /** Whether the live queries of today bring the order: it was placed today, or stays until today or longer. */
  isFollowed(order: OrderRow): boolean {
    return orderDayOf(order) === this.key || staysUntil(order) >= startOfDay(this.now());
  }

  /** With which day a copy goes. What took the place of an order from yesterday goes when that one goes. */
  dayOf(copy: OrderRow): string {
    if (this.isFollowed(copy)) return this.key;
    const sources = sourcesOf(copy).flatMap((id) => this.records.named(id) ?? []);
    return sources.every((source) => this.has(source)) ? this.key : orderDayOf(copy);
  }

  /** Goes on to the next day when it has begun, and answers which one is over. */
  goOn(): string | undefined {
    const before = this.key;
    this.key = dayKey(this.now());
    if (this.key === before) return undefined;
    this.forgetEarlier();
    return before;
  }

  /** Midnight takes no order from under somebody's hands. The function given back is for when they are done. */
  keepOpen(names: readonly string[]): () => boolean {
    this.open.add(names);
    return () => this.open.delete(names);
  }

  /** Takes the orders of earlier days off the board, but for those that stay; answers how many have gone. */
  forgetEarlier(): number {
    this.takeAlongWhatIsDue();
    const unsent = unsentWorkByOrder();
    const open = new Set([...this.open].flat());
    // money that waits for an order which was split or merged stands on what took its place
    const isHeld = ({ names, doc }: TodayOrder, seen: readonly OrderRow[] = []): boolean =>
      names.some((name) => unsent.has(name) || open.has(name)) ||
      sourcesOf(doc).some((id) => {
        const source = this.records.named(id);
        return source && !seen.includes(source.doc) && isHeld(source, [...seen, doc]);
      });
    const over = this.listEarlier().filter((order) => !isHeld(order));
    for (const { key } of over) this.records.change([key], (orders) => orders.delete(key));
    dropEarlierResolves(this.now(), unsent);
    return over.length;
  }

  /** An order that was taken before and is due only now is of today: without the cloud nobody would bring it back. */
  private takeAlongWhatIsDue(): void {
    for (const { key, doc } of this.listEarlier()) {
      if (staysUntil(doc) < startOfDay(this.now())) continue;
      const next = `${this.key}:${orderIdOf(doc)}`;
      this.records.change([key, next], (orders) => {
        const order = orders.get(key);
        if (!order || orders.get(next)) return;
        orders.delete(key);
        orders.set(next, { ...order, key: next });
      });
    }
  }

  private listEarlier(): TodayOrder[] {
    return [...this.records.values()].filter((order) => !this.has(order));
  }
}
