import { readNumber } from "../../../base/money";
import { pause } from "../../../base/pause";
import { firstText, messageOf, textOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { getStoredDeviceId } from "../../../services/devices/binding";
import { emitEventStoreDebug } from "../../../services/ledger/health";
import { OrderStore } from "../../../services/ledger/order-store";
import type { NewOp } from "../../../services/ledger/rules/operations";
import type { OrderSnapshot } from "../../../services/ledger/rules/snapshot";
import { EventOrderSyncEngine } from "../../../services/ledger/sync-engine";
import { opsOfEdit } from "../../../services/orders/rules/ledger/lines";
import { isAsOpened, openingOf } from "../../../services/orders/rules/ledger/ops";
import type { ClientOrderId } from "../../../services/orders/rules/order-document";
import { hasUnsentWork, type OrderRow } from "../../../services/orders/rules/order-row";
import { stateOf } from "../../../services/orders/rules/state";
import { getTaxRate } from "../../../services/orders/tax-rate";
import type { OrderReference, TodayOrderRow, TodayOrdersStore } from "../../../services/orders/today";
import { startSettings, startSwitches } from "../../../services/platform/start-settings";
import { followHealth } from "./health";
import { NO_DEVICE, shouldUseEventStoreRows } from "./read-mode";

/** So long the orders of a day are worked through before the next pause: all at once, hundreds stop the board. */
const PART_MS = 8;

/** An order as it was before the news about it, and what the news says of it by itself. */
interface Subject {
  /** For the ledger's reports: from where it comes. */
  reason: string;
  before: OrderRow | undefined;
  message: OrderReference & { total?: number };
}

/**
 * Keeps the ledger beside the day's orders. It is a mirror: nothing on the board waits for it, and a failure in it
 * stops nobody.
 */
export class ShellLedger {
  readonly sync: EventOrderSyncEngine;
  /** How it fares, for technicians. */
  readonly summarize: ReturnType<typeof followHealth>;
  /** Rows are replaced when their order changes. */
  private followed = new WeakSet<TodayOrderRow>();
  private isSeeding = false;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private isAskedAgain = false;

  static async open(today: TodayOrdersStore): Promise<ShellLedger> {
    const { restaurantUid: uid, branchCode } = today;
    const deviceId = getStoredDeviceId() || NO_DEVICE;
    try {
      const orders = await OrderStore.open({ uid, branchCode, deviceId });
      emitEventStoreDebug("init", { ok: true });
      return new ShellLedger(today, orders);
    } catch (error) {
      emitEventStoreDebug("init_failed", { ok: false, error: messageOf(error) });
      throw error;
    }
  }

  private constructor(
    private readonly today: TodayOrdersStore,
    readonly orders: OrderStore,
  ) {
    const shadowAck = eventSyncShadowAckEnabled();
    this.sync = new EventOrderSyncEngine({
      store: orders,
      flushIntervalMs: getEventSyncIntervalMs(),
      shadowAcknowledgeWhenUnavailable: shadowAck,
    });
    addEventListener("ps:v2:today-store", async ({ detail }) => {
      if (detail.event === "day_rollover") {
        await orders.dropEarlierDays().catch(report);
        // an order of the day before that is due now is opened anew
        this.followed = new WeakSet();
      }
      this.seed();
    });
    addEventListener("ps:v2:event-sync", ({ detail }) => {
      if (detail.event === "flush_success" && detail.remoteOpsApplied > 0) this.showCardPayments();
    });
    this.sync.start();
    emitEventStoreDebug("sync_started", { flushIntervalMs: this.sync.flushIntervalMs, shadowAck });
    this.summarize = followHealth(today, orders);
    this.seed();
  }

  /** The cloud tells the ledger of a card payment at once, also while the order's own copy is late. */
  private showCardPayments(): void {
    if (!shouldUseEventStoreRows()) return;
    for (const { orderId, payments, voidedPaymentOpIds } of this.orders.listOrders()) {
      const cards = payments.flatMap((entry) => {
        if (entry.method !== "card" || voidedPaymentOpIds.includes(entry.opId)) return [];
        const { paymentIntentId: id, amountCents, tipCents, at } = entry;
        return id ? [{ id, cents: amountCents, tipCents, at }] : [];
      });
      if (cards.length > 0) this.today.noteCardPayments(orderId, cards);
    }
  }

  /** Records what follows for the order that the news is about. */
  async record(
    { before, message, reason }: Subject,
    decide: (order: OrderSnapshot) => NewOp[],
  ): Promise<void> {
    const orderId = before
      ? textOf(before.id)
      : firstText(message.orderId, message.clientOrderId, message.orderNumber);
    if (orderId === "") return;
    const { orderNumber, total } = message;
    const clientOrderId = textOf(message.clientOrderId) as ClientOrderId;
    const known = before ?? { orderNumber, clientOrderId, total };
    let ops: NewOp[] = [];
    try {
      await this.orders.bootstrapOrder(orderId, openingOf(known, getTaxRate()));
      await this.orders.change(orderId, (order) => {
        ops = order ? decide(order) : [];
        return ops;
      });
      this.sync.kick();
      reportOps(ops, { reason, orderId });
    } catch (error) {
      report(error);
      const type = ops[0]?.type ?? "CREATE_ORDER";
      emitEventStoreDebug("mutation_emit_failed", { reason, orderId, type, error: messageOf(error) });
    }
  }

  /** Opens the orders of the board that the ledger does not have. A tap waits for a few of them at most, news for none. */
  private async seed(): Promise<void> {
    this.isAskedAgain = true;
    if (this.isSeeding) return;
    this.isSeeding = true;
    let count = 0;
    try {
      while (this.isAskedAgain) {
        await pause();
        this.isAskedAgain = false;
        // at midnight all are looked at anew, also the one that is being looked at
        const { followed } = this;
        let restAt = performance.now() + PART_MS;
        for (const order of this.today.listForRender()) {
          if (followed.has(order)) continue;
          // a ticket that takes something back has no payments of its own
          if (stateOf(order) === "no-bill") continue;
          if (performance.now() > restAt) {
            await pause();
            // the order may be another one by now
            if (this.isAskedAgain) break;
            restAt = performance.now() + PART_MS;
          }
          if (this.orders.getOrder(order.id)) await this.follow(order);
          else if (!this.isBeingChanged(order)) {
            await this.orders.bootstrapOrder(order.id, openingOf(order, getTaxRate()));
            count++;
          } else continue;
          followed.add(order);
        }
      }
    } catch (error) {
      report(error);
      // a full device has room again some day
      clearTimeout(this.retry);
      this.retry = setTimeout(() => this.seed(), MINUTE);
    } finally {
      this.isSeeding = false;
      if (count > 0) emitEventStoreDebug("seed_bootstrap_rows", { count });
    }
  }

  /**
   * The cloud's copy knows what other devices took and gave back. An edit of this one that could not be recorded, on a
   * full device or in its last moments, is still on the board.
   */
  private async follow(order: TodayOrderRow): Promise<void> {
    const { id, items = [] } = order;
    const isOwn = hasUnsentWork(order);
    const opening = openingOf(order, getTaxRate());
    await this.orders.change(id, (known) => {
      if (!known) return [];
      const edits = items.length > 0 ? opsOfEdit(known.itemLines, items) : [];
      if (isOwn) return edits;
      return edits.length === 0 && isAsOpened(known, opening)
        ? []
        : [{ type: "CREATE_ORDER", payload: opening }];
    });
  }

  /** What this device has just changed is recorded as that change, unless the ledger had the order before. */
  private isBeingChanged({ clientOrderId, __v2LocalMeta }: TodayOrderRow): boolean {
    const { pendingEdit, pendingPayment } = __v2LocalMeta;
    return (pendingEdit || pendingPayment) && !this.orders.getOrder(textOf(clientOrderId));
  }
}

function reportOps(ops: readonly NewOp[], of: { reason: string; orderId: string }): void {
  for (const { type, payload } of ops) {
    if (type === "PAY_LATER_MARKED") emitEventStoreDebug("pay_later_marked", of);
    if (type === "RECORD_CASH_PAYMENT") {
      emitEventStoreDebug("cash_payment", { ...of, deltaCashCents: payload.applyAmountCents });
    }
    if (type === "APPLY_DISCOUNT") {
      const { discountType, discountValue } = payload;
      emitEventStoreDebug("apply_discount", {
        ...of,
        discountType: discountType || "cleared",
        discountValue,
      });
    }
  }
  const opCount = ops.filter(({ type }) => type.endsWith("_ITEM")).length;
  if (opCount > 0) emitEventStoreDebug("order_edit_ops_emitted", { ...of, opCount });
}

function report(error: unknown): void {
  console.error("[LEDGER] An order could not be recorded:", error);
}

/** For a cloud without the function: what waits there would otherwise wait for ever. */
function eventSyncShadowAckEnabled(): boolean {
  return startSwitches("eventSyncShadowAck").find((wish) => wish !== undefined) ?? false;
}

function getEventSyncIntervalMs(): number {
  const times = startSettings("eventSyncMs").map((text) => Math.round(readNumber(text) ?? 0));
  return times.find((time) => time >= SECOND) ?? 6 * SECOND;
}
