import { pause } from "../../../base/pause";
import type { OrderStore } from "../../../services/ledger/order-store";
import { findMismatch, isComparable, type ParityMismatch } from "../../../services/ledger/rules/parity";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { getTaxRate } from "../../../services/orders/tax-rate";

/** Which orders of the board disagree with their payments or with the ledger. Loaded once somebody asks. */

/** Rows are replaced when their order changes, and the ledger only adds: the others are as they were. */
const known = new WeakMap<OrderRow, { opCount: number; mismatch: ParityMismatch | undefined }>();

interface Parity {
  checked: number;
  mismatches: ParityMismatch[];
}

export function compareWithLedger(orders: readonly OrderRow[], ledger: OrderStore): Parity {
  const comparable = orders.filter(isComparable);
  const mismatches = comparable.flatMap((order) => {
    const ops = ledger.listOps(order.id ?? "");
    const before = known.get(order);
    if (before?.opCount === ops.length) return before.mismatch ?? [];
    const mismatch = findMismatch(order, ops, getTaxRate());
    known.set(order, { opCount: ops.length, mismatch });
    return mismatch ?? [];
  });
  return { checked: comparable.length, mismatches };
}

/** Orders looked at between two taps. */
const PART = 10;

export async function compareInPauses(orders: readonly OrderRow[], ledger: OrderStore): Promise<Parity> {
  const all: Parity = { checked: 0, mismatches: [] };
  for (let at = 0; at < orders.length; at += PART) {
    await pause();
    const { checked, mismatches } = compareWithLedger(orders.slice(at, at + PART), ledger);
    all.checked += checked;
    all.mismatches.push(...mismatches);
  }
  return all;
}

export function isCardRelated({ old, next }: ParityMismatch): boolean {
  return old.cardCents > 0 || next.cardCents > 0;
}
