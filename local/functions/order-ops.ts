import { makeOpId } from "../../src/services/ledger/rules/op-ids";
import {
  type CardPayment,
  isShared,
  type OrderOp,
  validateOp,
} from "../../src/services/ledger/rules/operations";
import { opsOfChange } from "../../src/services/ledger/rules/order-changes";
import {
  MOST_OPS,
  type SyncOrderOpsAck,
  type SyncOrderOpsResponse,
} from "../../src/services/ledger/rules/sync";
import { wholeAmount } from "../../src/services/ledger/rules/values";
import { dayKeyIn } from "../../src/services/orders/rules/numbers";
import type { OrderDoc } from "../../src/services/orders/rules/order-document";
import {
  type Database,
  type DocumentChange,
  type Reader,
  Timestamp,
  type Transaction,
} from "../database/types";
import { branchOf } from "./caller";
import { readBranchSettings, toChanges } from "./orders/store";
import { type CallableFunction, Refusal } from "./types";

/**
 * One operation: what a device of the branch, or the cloud, tells the devices about an order. It never changes the
 * order's document, which the functions that place, edit and pay orders have changed already.
 */
interface StoredOp {
  op: OrderOp;
  /** Of the branch, as YYYYMMDD. */
  day: string;
  appliedAt: Timestamp;
  isForOthers: boolean;
}

/** Takes a device's operations, each once, and gives it what others did today since it last asked. */
export const syncOrderOps: CallableFunction<"syncOrderOps"> = async (
  data,
  context,
): Promise<SyncOrderOpsResponse> => {
  const branch = branchOf(data, context);
  const now = context.now();
  const sent = Array.isArray(data.ops) ? data.ops : [];
  if (sent.length > MOST_OPS) {
    throw new Refusal("invalid-argument", `A device sends ${MOST_OPS} operations at a time at most.`);
  }
  const results = sent.map((raw) => validateOp(raw, now));
  const acks = await context.database.transaction((transaction) =>
    results.map((result): SyncOrderOpsAck => {
      const { op } = result;
      const fault = result.ok ? faultOf(op, branch) : result.error;
      if (fault) return { opId: op.opId, status: "rejected", code: "invalid-argument", message: fault };
      if (!transaction.get(opPath(branch, op.opId))) {
        store(transaction, branch, {
          op,
          day: dayOf(transaction, branch, now),
          isForOthers: isShared(op.type),
        });
      }
      return { opId: op.opId, status: "applied", cloudAppliedAt: now };
    }),
  );

  const sinceMs = wholeAmount(data.sinceMs);
  const stored = readOps(context.database, branch, { day: dayOf(context.database, branch, now), sinceMs });
  const senders = new Set(results.map(({ op }) => op.deviceId));
  const remoteOps = stored.filter(({ op, isForOthers }) => isForOthers && !senders.has(op.deviceId));
  return {
    acks,
    remoteOps: remoteOps.map(({ op }) => op),
    // The next answer begins with the same millisecond, in which more may follow. Without a mark the device
    // would take its own clock for one.
    remoteSinceMs: Math.max(1, sinceMs, stored.at(-1)?.appliedAt.toMillis() ?? 0),
  };
};

function faultOf(op: OrderOp, branch: string): string | undefined {
  if (op.branchCode !== branch) return `The operation is one of the branch ${op.branchCode}.`;
  return /^[\w:-]{1,500}$/.test(op.opId) ? undefined : "The operation's id is none.";
}

const opPath = (branch: string, opId: string) => `branches/${branch}/orderOps/${opId}`;

function store(transaction: Transaction, branch: string, stored: Omit<StoredOp, "appliedAt">): void {
  // devices ask for what came after a mark, and would miss all until a clock that was set back has caught up
  const appliedAt = transaction.version;
  transaction.set(opPath(branch, stored.op.opId), toChanges({ ...stored, appliedAt }));
}

function readOps(
  reader: Reader,
  branch: string,
  { day, sinceMs }: { day: string; sinceMs: number },
): StoredOp[] {
  const found = reader.query({
    collection: `branches/${branch}/orderOps`,
    where: [
      ["day", "==", day],
      ["appliedAt", ">=", Timestamp.fromMillis(sinceMs)],
    ],
  });
  return found.map(({ fields }) => fields as unknown as StoredOp);
}

/** What was paid by card that day and not taken back, by the order's id. */
export function cardPaymentsOfDay(reader: Reader, branch: string, day: string): Map<string, CardPayment[]> {
  const ops = readOps(reader, branch, { day, sinceMs: 0 }).map(({ op }) => op);
  const takenBack = new Set(ops.map((op) => op.type === "VOID_PAYMENT" && op.payload.paymentOpId));
  const payments = new Map<string, CardPayment[]>();
  for (const op of ops) {
    if (op.type !== "RECORD_CARD_PAYMENT" || takenBack.has(op.opId)) continue;
    payments.set(op.orderId, [...(payments.get(op.orderId) ?? []), op.payload]);
  }
  return payments;
}

function dayOf(reader: Reader, branch: string, time: number): string {
  return dayKeyIn(time, readBranchSettings(reader, branch).timeZone);
}

const ORDER = /^branches\/([^/]+)\/orders\/([^/]+)$/;

/**
 * The database for everything that changes orders for the cloud: what a change means to the devices is recorded
 * with it, in the same transaction.
 */
export function withOrderOps(database: Database, now: () => number): Database {
  return {
    ...database,
    transaction: (work) =>
      database.transaction((transaction) => {
        const before = new Map<string, DocumentChange["before"]>();
        const noting =
          <Rest extends unknown[]>(write: (path: string, ...rest: Rest) => void) =>
          (path: string, ...rest: Rest) => {
            if (ORDER.test(path) && !before.has(path)) before.set(path, transaction.get(path));
            write(path, ...rest);
          };
        const result = work({
          ...transaction,
          set: noting(transaction.set),
          merge: noting(transaction.merge),
          update: noting(transaction.update),
          delete: noting(transaction.delete),
        });
        for (const [path, document] of before) {
          recordChange(transaction, { path, before: document, after: transaction.get(path) }, now());
        }
        return result;
      }),
  };
}

function recordChange(
  transaction: Transaction,
  { path, before, after }: DocumentChange,
  emittedAt: number,
): void {
  const [, branch = "", orderId = ""] = ORDER.exec(path) ?? [];
  const ops = opsOfChange(before?.fields as OrderDoc | undefined, after?.fields as OrderDoc | undefined);
  const envelope = { orderId, branchCode: branch, deviceId: CLOUD, emittedAt };
  const day = dayOf(transaction, branch, emittedAt);
  for (const [localSeq, newOp] of ops.entries()) {
    const op = { ...newOp, ...envelope, opId: makeOpId(newOp, CLOUD, localSeq), localSeq };
    store(transaction, branch, { op, day, isForOthers: true });
  }
}

/** Stands where operations name their device. */
const CLOUD = "cloud";
