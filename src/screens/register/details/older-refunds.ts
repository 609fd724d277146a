import { doc, getDoc } from "firebase/firestore";
import { textOf } from "../../../base/text";
import { branchCollection } from "../../../services/cloud/branch";
import type { OrderDoc, OrderItem } from "../../../services/orders/rules/order-document";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { redraw } from "../state";

interface Refund {
  items: readonly OrderItem[];
  method: string;
}

/** By the refund tickets' ids. Whichever order is shown by the time they are read, it draws its own. */
const known = new Map<string, readonly Refund[]>();

/** Refunds of which the order's own lines say nothing: they stand on tickets that only their order names. */
export function olderRefundsOf(order: OrderRow): readonly Refund[] {
  const { hasRefund, refundStatus, refundTicketIds: ids = [], items = [] } = order;
  const isOnLines = items.some(({ refundedQty = 0, refunds = [] }) => refundedQty > 0 || refunds.length > 0);
  if (!(hasRefund || refundStatus) || isOnLines || ids.length === 0) return [];
  const key = ids.join();
  if (!known.has(key)) {
    known.set(key, []);
    read(ids).then(
      (refunds) => {
        known.set(key, refunds);
        redraw();
      },
      (error) => {
        console.error("[REGISTER] Error fetching refund tickets:", error);
        known.delete(key);
      },
    );
  }
  return known.get(key) ?? [];
}

async function read(ids: readonly string[]): Promise<Refund[]> {
  const found = await Promise.all(ids.map((id) => getDoc(doc(branchCollection("orders"), id))));
  return found.flatMap((document) => {
    const { refundedItems: items, refundMethod } = (document.data() ?? {}) as OrderDoc;
    return Array.isArray(items) ? { items, method: textOf(refundMethod).toLowerCase() } : [];
  });
}
