import { openRecords } from "../../base/records";
import { createSignal, type Signal } from "../../base/signal";
import { recordOf } from "../../base/text";
import type { RestaurantContext } from "../identity/context";
import { byTime } from "./rules/fold";
import { type OrderOp, validateOp } from "./rules/operations";
import { readAmount } from "./rules/values";

/** An operation as the device keeps it: to be sent, taken by the cloud, or for this device alone. */
interface OpLogEntry {
  op: OrderOp;
  pending: boolean;
  syncedAt?: number;
}

export interface OpLogChange {
  added: OrderOp[];
  removed: OrderOp[];
}

/**
 * Every order operation that the device knows for one account and branch, one record each, kept in memory too.
 * Only what is stored gets into memory, so that nothing is shown which a reload would take away.
 */
export interface OpLog {
  ops(): Iterable<OrderOp>;
  isPending(opId: string): boolean;
  /** Those that wait for the cloud, the oldest first, without those that `leaveOut` names. */
  listPending(limit: number, leaveOut?: (opId: string) => boolean): OrderOp[];
  /** Stores all or none. One that the log has already stays as it is. */
  append(entries: OpLogEntry[]): Promise<void>;
  /** By the time at which the cloud took each; answers how many of them the log has. */
  markSynced(times: ReadonlyMap<string, number>): Promise<number>;
  remove(opIds: string[]): Promise<void>;
  /** What came and went, through this window or another. */
  changes: Signal<OpLogChange>;
  close(): void;
}

export const LEDGER = "ledger";
const PREFIX = "zel:ops:v1:";

export async function openOpLog(name: string, { uid, branch }: RestaurantContext): Promise<OpLog> {
  const records = await openRecords(name);
  const prefix = `${PREFIX}${branch}:${uid}:`;
  const entries = new Map<string, OpLogEntry>();
  const pending = new Map<string, OrderOp>();
  const changes = createSignal<OpLogChange>();

  /** Takes over what is stored now under these keys. */
  function remember(stored: Iterable<[key: string, value: unknown]>): void {
    const change: OpLogChange = { added: [], removed: [] };
    for (const [key, value] of stored) {
      const opId = key.slice(prefix.length);
      const before = entries.get(opId);
      const entry = readEntry(value);
      pending.delete(opId);
      if (entry) {
        entries.set(opId, entry);
        if (entry.pending) pending.set(opId, entry.op);
        if (!before) change.added.push(entry.op);
      } else if (before) {
        entries.delete(opId);
        change.removed.push(before.op);
      }
    }
    if (change.added.length + change.removed.length > 0) changes.emit(change);
  }

  async function write(
    opIds: Iterable<string>,
    change: (opId: string, current: unknown) => OpLogEntry | undefined,
  ): Promise<void> {
    const keys = [...opIds].map((opId) => prefix + opId);
    if (keys.length === 0) return;
    let stored: [string, OpLogEntry][] = [];
    await records.updateAll(keys, (current) => {
      stored = keys.flatMap((key) => {
        const entry = change(key.slice(prefix.length), current.get(key));
        return entry ? [[key, entry]] : [];
      });
      return stored;
    });
    remember(stored);
  }

  async function readAgain(keys: string[]): Promise<void> {
    const own = keys.filter((key) => key.startsWith(prefix));
    const found = await Promise.all(own.map((key) => records.read(key)));
    remember(own.map((key, index) => [key, found[index]?.get(key)]));
  }

  const stopListening = records.changes.listen((keys) => {
    readAgain(keys).catch((error) =>
      console.warn("[LEDGER] Another window's operations are missing:", error),
    );
  });
  remember(await records.read(prefix));

  return {
    changes,
    ops: () => [...entries.values()].map(({ op }) => op),
    isPending: (opId) => pending.has(opId),
    listPending(limit, leaveOut = () => false) {
      const waiting = [...pending.values()].filter(({ opId }) => !leaveOut(opId));
      return waiting.sort(byTime).slice(0, limit);
    },
    async append(added) {
      const fresh = new Map(added.map((entry) => [entry.op.opId, entry]));
      for (const opId of fresh.keys()) if (entries.has(opId)) fresh.delete(opId);
      // another window may have stored it a moment ago
      await write(fresh.keys(), (opId, current) => readEntry(current) ?? fresh.get(opId));
    },
    async markSynced(times) {
      const known = [...times.keys()].filter((opId) => entries.has(opId));
      await write(known, (opId, current) => {
        const entry = readEntry(current);
        return entry && { ...entry, pending: false, syncedAt: times.get(opId) };
      });
      return known.length;
    },
    async remove(opIds) {
      const keys = opIds.map((opId) => prefix + opId);
      await records.remove(keys);
      remember(keys.map((key) => [key, undefined]));
    },
    close() {
      stopListening();
      records.close();
    },
  };
}

/** Takes the orders of all accounts from the device, which name the guests, but for those that the cloud waits for. */
export async function forgetLedger(name = LEDGER): Promise<void> {
  const records = await openRecords(name);
  const stored = [...(await records.read(PREFIX))].map(([key, value]) => ({ key, entry: readEntry(value) }));
  const unsent = new Set(stored.flatMap(({ entry }) => (entry?.pending ? entry.op.orderId : [])));
  const gone = stored.filter(({ entry }) => !entry || !unsent.has(entry.op.orderId));
  await records.remove(gone.map(({ key }) => key));
  records.close();
}

/** Nothing for what no version of the ledger could apply. */
function readEntry(value: unknown): OpLogEntry | undefined {
  const { op, pending, syncedAt } = recordOf(value);
  const result = validateOp(op);
  return result.ok ? { op: result.op, pending: pending === true, syncedAt: readAmount(syncedAt) } : undefined;
}
