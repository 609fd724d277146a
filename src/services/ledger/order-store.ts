import { currentTime } from "../../base/clock";
import { createSignal } from "../../base/signal";
import { recordOf } from "../../base/text";
import { startOfDay } from "../../base/time";
import { isLikelyLocalId } from "../orders/rules/ids";
import { LEDGER, type OpLog, type OpLogChange, openOpLog } from "./op-log";
import { foldOrder } from "./rules/fold";
import { makeOpId } from "./rules/op-ids";
import { isShared, type NewOp, type OrderOp, type OrderOpening, validateOp } from "./rules/operations";
import { coveredByCash } from "./rules/payments";
import type { OrderSnapshot } from "./rules/snapshot";
import { toText } from "./rules/values";

interface OrderStoreOptions {
  /** The restaurant account. Those of two accounts may have branches of the same name. */
  uid: string;
  branchCode: string;
  deviceId: string;
  /** Where the device keeps the operations. */
  storage?: string;
}

interface OrderChange {
  orderId: string;
  /** Nothing while no operation has opened the order, and when it has gone with its day. */
  order: OrderSnapshot | undefined;
}

interface LedgerOrder {
  ops: Map<string, OrderOp>;
  order: OrderSnapshot | undefined;
}

/**
 * The orders of a branch as their operations make them. Reading answers at once, from memory. A change counts
 * once the device has stored it, and fails when the device could not.
 */
export class OrderStore {
  readonly uid: string;
  readonly branchCode: string;
  readonly deviceId: string;
  private readonly orders = new Map<string, LedgerOrder>();
  /** Which cloud order a local one has become. */
  private readonly cloudIds = new Map<string, string>();
  private readonly changes = createSignal<OrderChange>();
  private readonly stopListening: () => void;
  private lastSeq = 0;
  private lastStep: Promise<unknown> = Promise.resolve();

  /** Reads what the device has, without what is over. */
  static async open(options: OrderStoreOptions): Promise<OrderStore> {
    const branchCode = options.branchCode.trim();
    const deviceId = options.deviceId.trim();
    if (branchCode === "") throw new Error("OrderStore requires branchCode");
    if (deviceId === "") throw new Error("OrderStore requires deviceId");
    const log = await openOpLog(options.storage ?? LEDGER, { uid: options.uid, branch: branchCode });
    const store = new OrderStore(log, { ...options, branchCode, deviceId });
    await store.dropEarlierDays();
    return store;
  }

  private constructor(
    private readonly log: OpLog,
    { uid, branchCode, deviceId }: OrderStoreOptions,
  ) {
    this.uid = uid;
    this.branchCode = branchCode;
    this.deviceId = deviceId;
    this.take({ added: [...log.ops()], removed: [] });
    this.stopListening = log.changes.listen((change) => this.take(change));
  }

  /** By its local or its cloud id. Nothing while no operation has opened it, which `bootstrapOrder` does. */
  getOrder(orderId: string): OrderSnapshot | undefined {
    return this.orders.get(this.keyOf(orderId))?.order;
  }

  /** The one changed last comes first. */
  listOrders(): OrderSnapshot[] {
    return [...this.orders.values()]
      .flatMap(({ order }) => order ?? [])
      .sort((one, other) => other.updatedAt - one.updatedAt);
  }

  /** All that was recorded of an order, also what its last opening has in it already. */
  listOps(orderId: string): OrderOp[] {
    return [...(this.orders.get(this.keyOf(orderId))?.ops.values() ?? [])];
  }

  /**
   * Records what follows from the order as it stands, all of it or nothing, and answers the order after it. Reading
   * and recording are one step, so that two messages which tell of the same payment do not both find it missing.
   */
  change(
    orderId: string,
    decide: (order: OrderSnapshot | undefined) => NewOp[],
  ): Promise<OrderSnapshot | undefined> {
    return this.inTurn(async () => {
      const ops = decide(this.getOrder(orderId)).map((op) => this.complete(orderId, op));
      await this.log.append(ops.map((op) => ({ op, pending: isShared(op.type) })));
      return this.getOrder(orderId);
    });
  }

  /** Opens an order with what is known of it. One that the ledger has stays as it is. */
  bootstrapOrder(orderId: string, opening: OrderOpening): Promise<OrderSnapshot | undefined> {
    return this.change(orderId, (order) => (order ? [] : [{ type: "CREATE_ORDER", payload: opening }]));
  }

  /** Records an operation that is complete already. A pending one is sent to the cloud. */
  emitOp(raw: unknown, { pending = true } = {}): Promise<OrderSnapshot | undefined> {
    return this.inTurn(async () => {
      const op = this.check(raw);
      await this.log.append([{ op, pending }]);
      return this.getOrder(op.orderId);
    });
  }

  /** Records what others did. Invalid operations and those of other branches are passed over. */
  applyRemoteOps(raws: readonly unknown[]): Promise<void> {
    return this.inTurn(() => {
      const results = raws.map((raw) => validateOp(raw));
      const ops = results.flatMap(({ ok, op }) => (ok && op.branchCode === this.branchCode ? op : []));
      return this.log.append(ops.map((op) => ({ op, pending: false })));
    });
  }

  /** What waits for the cloud, the oldest first, without the operations that `leaveOut` names. */
  listPendingOps(limit = 200, leaveOut?: (opId: string) => boolean): OrderOp[] {
    return this.log.listPending(limit, leaveOut);
  }

  /** By the time at which the cloud took each; answers how many of them the ledger has. */
  markSynced(times: ReadonlyMap<string, number>): Promise<number> {
    return this.log.markSynced(times);
  }

  /** Hears the order now and after each change of it. The function given back ends it. */
  subscribe(orderId: string, listener: (order: OrderSnapshot | undefined) => void): () => void {
    listener(this.getOrder(orderId));
    return this.changes.listen((change) => {
      if (change.orderId === this.keyOf(orderId)) listener(change.order);
    });
  }

  /** Hears all orders, now and whenever one has changed. */
  subscribeAll(listener: (orders: OrderSnapshot[], change?: OrderChange) => void): () => void {
    listener(this.listOrders());
    return this.changes.listen((change) => listener(this.listOrders(), change));
  }

  /** Forgets the orders on which nothing has happened today, unless the cloud lacks an operation of theirs. */
  dropEarlierDays(now = currentTime()): Promise<void> {
    const today = startOfDay(now);
    const isOver = ({ opId, emittedAt }: OrderOp) => emittedAt < today && !this.log.isPending(opId);
    return this.inTurn(() => {
      const orders = [...this.orders.values()].map(({ ops }) => [...ops.values()]);
      const over = orders.filter((ops) => ops.every(isOver)).flat();
      return this.log.remove(over.map(({ opId }) => opId));
    });
  }

  close(): void {
    this.stopListening();
    this.log.close();
  }

  private keyOf(orderId: string): string {
    const id = toText(orderId);
    return this.cloudIds.get(id) ?? id;
  }

  /** One step after the other, each knowing what the one before recorded. */
  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    const result = this.lastStep.then(step);
    this.lastStep = result.catch(() => undefined);
    return result;
  }

  private complete(orderId: string, newOp: NewOp): OrderOp {
    const order = this.getOrder(orderId);
    const op = withAppliedCash(order, newOp);
    const localSeq = ++this.lastSeq;
    const { branchCode, deviceId } = this;
    return this.check({
      ...op,
      opId: makeOpId(op, deviceId, localSeq),
      orderId,
      branchCode,
      deviceId,
      localSeq,
      // never older than what it follows on, whichever clock made that and wherever this one stands
      emittedAt: Math.max(currentTime(), (order?.updatedAt ?? 0) + 1),
    });
  }

  private check(raw: unknown): OrderOp {
    const result = validateOp(raw);
    if (!result.ok) throw new Error(result.error);
    if (result.op.branchCode !== this.branchCode) {
      throw new Error(`Branch mismatch. store=${this.branchCode} op=${result.op.branchCode}`);
    }
    // its sender may go on changing what it has given
    return structuredClone(result.op);
  }

  private take({ added, removed }: OpLogChange): void {
    for (const op of added) this.place(op);
    for (const op of removed) this.orders.get(this.keyOf(op.orderId))?.ops.delete(op.opId);
    for (const orderId of new Set([...added, ...removed].map((op) => this.keyOf(op.orderId)))) {
      const found = this.orders.get(orderId);
      if (!found) continue;
      found.order = foldOrder(found.ops.values());
      if (found.ops.size === 0) this.orders.delete(orderId);
      this.changes.emit({ orderId, order: found.order });
    }
  }

  private place(op: OrderOp): void {
    if (op.deviceId === this.deviceId) this.lastSeq = Math.max(this.lastSeq, op.localSeq);
    if (op.type === "CREATE_ORDER") this.join(op.orderId, toText(recordOf(op.payload.meta).clientOrderId));
    const key = this.keyOf(op.orderId);
    const found = this.orders.get(key) ?? { ops: new Map(), order: undefined };
    this.orders.set(key, found);
    found.ops.set(op.opId, op);
  }

  /** The cloud's copy of an order that began on this device is the same order, with all that happened to either. */
  private join(cloudId: string, localId: string): void {
    if (!isLikelyLocalId(localId) || isLikelyLocalId(cloudId) || this.cloudIds.has(localId)) return;
    const local = this.orders.get(localId);
    const cloud = this.orders.get(cloudId);
    this.cloudIds.set(localId, cloudId);
    this.orders.delete(localId);
    const ops = new Map([...(local?.ops ?? []), ...(cloud?.ops ?? [])]);
    this.orders.set(cloudId, { ops, order: undefined });
  }
}

function withAppliedCash(order: OrderSnapshot | undefined, op: NewOp): NewOp {
  if (!order || op.type !== "RECORD_CASH_PAYMENT") return op;
  const appliedCents = coveredByCash(order, op.payload.applyAmountCents);
  return { ...op, payload: { ...op.payload, appliedCents } };
}
