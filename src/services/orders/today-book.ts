import { firstText } from "../../base/text";
import { readResolvedOrder } from "./resolves";
import { haveSameContent } from "./rules/copies";
import { isSameOrder } from "./rules/identity";
import { isLikelyLocalId } from "./rules/ids";
import type { ClientOrderId } from "./rules/order-document";
import { type OrderRow, orderIdOf } from "./rules/order-row";
import { movedPayments } from "./rules/today/moved-payments";
import type { QueuedPayment } from "./rules/today/queued-work";
import { joinOrders, namesOf, rowOf, type TodayOrder, type TodayOrderRow } from "./rules/today/today-order";
import { getTaxRate } from "./tax-rate";
import type { TodayRecords } from "./today-records";

/** What a screen or a message knows of an order. The number counts only when it knows no id. */
export interface OrderReference {
  orderId?: string;
  clientOrderId?: string;
  orderNumber?: string;
}

/** Finds the order that a row, a message or an id means, and keeps each order once. */
export class TodayBook {
  private readonly rows = new WeakMap<TodayOrder, { row: TodayOrderRow; moved: readonly QueuedPayment[] }>();

  constructor(readonly records: TodayRecords) {}

  /** The same record for as long as nothing of the order changes. */
  rowOf(order: TodayOrder): TodayOrderRow {
    const moved = movedPayments(order, this.records);
    const known = this.rows.get(order);
    if (known && haveSameContent(known.moved, moved)) return known.row;
    const payments = [...(order.payments ?? []), ...moved];
    const row = rowOf(moved.length > 0 ? { ...order, payments } : order, getTaxRate());
    this.rows.set(order, { row, moved });
    return row;
  }

  find({ orderId, clientOrderId, orderNumber = "" }: OrderReference, now: number): TodayOrder | undefined {
    const known = orderId && this.named(orderId)[0];
    if (known) return known;
    const client = firstText(clientOrderId, isLikelyLocalId(orderId) ? orderId : "") as ClientOrderId;
    // a whole number says its day; a short one means today's
    const createdAt = /^\d{8}-/.test(orderNumber) ? undefined : now;
    const row: OrderRow = { id: orderId, clientOrderId: client, orderNumber, createdAt };
    if (namesOf(row).length > 0) return this.sameAs(row)[0];
    return [...this.records.values()]
      .filter((order) => isSameOrder(row, this.rowOf(order)))
      .sort((one, other) => other.placedAt - one.placedAt)[0];
  }

  /** Puts a row into the order that it belongs to, or into a new one of that day. Answers whether it says anything new. */
  put(day: string, row: OrderRow, next: (order: TodayOrder | undefined, key: string) => TodayOrder): boolean {
    const key = this.sameAs(row)[0]?.key ?? `${day}:${orderIdOf(row)}`;
    const isChanged = this.records.change([key], (orders) => orders.set(key, next(orders.get(key), key)));
    if (isChanged) this.joinTwins(key);
    return isChanged;
  }

  change(order: TodayOrder, next: (order: TodayOrder) => TodayOrder): boolean {
    const { key } = order;
    // another window may have joined the order into its twin: then the change finds its way there as well
    const isChanged = this.records.change([key], (orders) => orders.set(key, next(orders.get(key) ?? order)));
    if (isChanged) this.joinTwins(key);
    return isChanged;
  }

  /** Two records can turn out to be one order, once the link between them is known. */
  joinTwins(key: string): void {
    const order = this.records.get(key);
    const twin = order && this.sameAs(this.rowOf(order), order.names).find((other) => other !== order);
    if (!twin) return;
    // every window keeps the same one
    const [kept, gone] = [key, twin.key].sort() as [string, string];
    this.records.change([kept, gone], (orders) => {
      const [one, other] = [orders.get(kept), orders.get(gone)];
      if (!other) return;
      orders.delete(gone);
      orders.set(kept, one ? joinOrders(one, other) : { ...other, key: kept });
    });
    this.joinTwins(kept);
  }

  private sameAs(row: OrderRow, names = namesOf(row)): TodayOrder[] {
    const candidates = new Set(names.flatMap((name) => this.named(name)));
    return [...candidates].filter((order) => isSameOrder(row, this.rowOf(order), this.resolve));
  }

  /** The orders that go by this id, or by that of the cloud order that it has become. */
  private named(name: string): TodayOrder[] {
    const names = [name, isLikelyLocalId(name) ? this.resolve(name) : undefined];
    return names.flatMap((known) => (known && this.records.named(known)) || []);
  }

  private readonly resolve = (reference: string) =>
    this.records.named(reference)?.cloudId ?? readResolvedOrder(reference)?.orderId;
}
