import { openRecords, type Records } from "../../base/records";
import { createSignal } from "../../base/signal";
import { SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { haveSameContent } from "./rules/copies";
import type { TodayOrder } from "./rules/today/today-order";

/** What a change reads and writes: the orders in memory first, then the stored ones. */
export type Orders = Pick<Map<string, TodayOrder>, "get" | "set" | "delete">;

/** Runs on the orders in memory and on the stored ones, and anew when another window has changed the same order meanwhile. */
export type Change = (orders: Orders) => void;

/** One transaction writes at most so many orders, so that a full day coming in never holds up a frame. */
const BATCH = 50;
const RETRY_AFTER = 5 * SECOND;

/**
 * The orders in memory, where screens read and change them at once, and their records behind them. The records are
 * shared with the device's other windows: each change is made again on what is stored by then, so nobody's is lost.
 */
export class TodayRecords {
  /** The keys of orders that another window has changed. */
  readonly foreignChanges = createSignal<string[]>();
  private readonly orders = new Map<string, TodayOrder>();
  private readonly keysByName = new Map<string, string>();
  private waiting: { keys: string[]; change: Change }[] = [];
  private readonly outdated = new Set<string>();
  private work: Promise<void> | undefined;
  private isClosed = false;
  private tryAgain = () => {};

  private constructor(
    private readonly prefix: string,
    private readonly records: Records | undefined,
  ) {}

  /** `prefix` begins the names of the records. Without a usable store the orders live in memory alone. */
  static async open(prefix: string): Promise<TodayRecords> {
    const report = (error: unknown) =>
      console.error("[ORDERS] Today's orders cannot be stored on this device:", error);
    const records = (await openRecords("orders").catch(report)) ?? undefined;
    const opened = new TodayRecords(prefix, records);
    // before reading, so that nothing is missed that is written meanwhile
    records?.changes.listen((keys) => opened.readAgain(keys));
    const stored = await records?.read(prefix).catch(report);
    for (const order of stored?.values() ?? []) opened.put(order as TodayOrder);
    return opened;
  }

  get(key: string): TodayOrder | undefined {
    return this.orders.get(key);
  }

  /** The order that goes by this id. */
  named(name: string): TodayOrder | undefined {
    return this.orders.get(this.keysByName.get(name) ?? "");
  }

  values(): Iterable<TodayOrder> {
    return this.orders.values();
  }

  /** Changes the orders with these keys; answers whether anything is different now. */
  change(keys: string[], change: Change): boolean {
    const next = this.pick(keys);
    change(next);
    const changed = keys.filter((key) => next.get(key) !== this.orders.get(key));
    if (changed.length === 0) return false;
    this.adopt(changed, next);
    if (this.records) this.waiting.push({ keys, change });
    this.tryAgain();
    this.catchUp();
    return true;
  }

  /** Ends once everything is stored. */
  async close(): Promise<void> {
    this.isClosed = true;
    await this.catchUp();
    this.records?.close();
  }

  private readAgain(recordKeys: string[]): void {
    for (const key of recordKeys) {
      if (key.startsWith(this.prefix)) this.outdated.add(key.slice(this.prefix.length));
    }
    this.catchUp();
  }

  private catchUp(): Promise<void> {
    this.work ??= this.writeAll().finally(() => {
      this.work = undefined;
    });
    return this.work;
  }

  /** Writes what waits, a batch at a time, and reads what others have written. */
  private async writeAll(): Promise<void> {
    // what one step of a screen changes goes into one transaction
    await undefined;
    while (this.records && this.waiting.length + this.outdated.size > 0) {
      const batch = this.waiting.slice(0, BATCH);
      const outdated = [...this.outdated];
      this.outdated.clear();
      const keys = [...new Set([...outdated, ...batch.flatMap((change) => change.keys)])];
      try {
        const stored = await this.write(this.records, keys, batch);
        this.waiting.splice(0, batch.length);
        this.compare(keys, stored);
      } catch (error) {
        console.error("[ORDERS] Today's orders could not be stored:", error);
        if (this.isClosed) return;
        for (const key of outdated) this.outdated.add(key);
        // there may be room again, and a payment that is taken now must not be missing after the next start
        const isWanted = new Promise<void>((resolve) => {
          this.tryAgain = resolve;
        });
        await Promise.race([isWanted, delay(RETRY_AFTER)]);
      }
    }
  }

  private async write(records: Records, keys: string[], batch: { change: Change }[]) {
    let next = new Map<string, TodayOrder>();
    const names = keys.map((key) => this.prefix + key);
    await records.updateAll(names, (stored) => {
      const current = new Map(
        [...stored].map(([name, order]) => [name.slice(this.prefix.length), order as TodayOrder]),
      );
      next = new Map(current);
      for (const { change } of batch) change(next);
      return keys
        .filter((key) => next.get(key) !== current.get(key))
        .map((key) => [this.prefix + key, next.get(key)]);
    });
    return next;
  }

  /** Takes over what other windows have made of these orders. What still waits here goes back on top of it. */
  private compare(keys: string[], stored: Map<string, TodayOrder>): void {
    const touched = new Set(keys);
    const again = this.waiting.filter((change) => change.keys.some((key) => touched.has(key)));
    const others = again.flatMap((change) => change.keys).filter((key) => !touched.has(key));
    const next = new Map([...this.pick(others), ...stored]);
    for (const { change } of again) change(next);
    const different = [...keys, ...others].filter(
      (key) => !haveSameContent(next.get(key), this.orders.get(key)),
    );
    if (different.length === 0) return;
    this.adopt(different, next);
    this.foreignChanges.emit(different);
  }

  private pick(keys: string[]): Map<string, TodayOrder> {
    return new Map(
      keys.flatMap((key) => {
        const order = this.orders.get(key);
        return order ? [[key, order]] : [];
      }),
    );
  }

  private adopt(keys: string[], next: ReadonlyMap<string, TodayOrder>): void {
    for (const key of keys) if (!next.has(key)) this.drop(key);
    for (const key of keys) {
      const order = next.get(key);
      if (order) this.put(order);
    }
  }

  private drop(key: string): void {
    for (const name of this.orders.get(key)?.names ?? []) {
      if (this.keysByName.get(name) === key) this.keysByName.delete(name);
    }
    this.orders.delete(key);
  }

  private put(order: TodayOrder): void {
    this.orders.set(order.key, order);
    for (const name of order.names) {
      // the first keeps a name that two share
      if (!this.keysByName.has(name)) this.keysByName.set(name, order.key);
    }
  }
}
