import { isSameDish, readLine } from "../items/line";
import type { OrderItem } from "../order-document";

/** How an order's stored lines take in an edited list, and how lines are voided. */

/** Lines as they are written: without a screen's own marks, which begin with two underscores. */
export function sanitizeOrderItems(items: readonly OrderItem[] = []): OrderItem[] {
  return items.map((item) => {
    const copy = JSON.parse(JSON.stringify(item)) as Record<string, unknown>;
    for (const name in copy) if (name === "isLocked" || name.startsWith("__")) delete copy[name];
    return { ...copy, sentToKitchen: true };
  });
}

/** The edited list is the order's new one. What the kitchen has had of a line stays noted on it. */
export function mergeEditedLines(stored: readonly OrderItem[], edited: readonly OrderItem[]): OrderItem[] {
  return edited.map((line) => {
    const before = stored.find((other) => isSameLine(other, line));
    if (!before) return line;
    const { sentToKitchen, ...merged } = { ...before, ...line, lineId: before.lineId || line.lineId };
    const kitchenQuantity =
      before.kitchenQuantity ?? line.kitchenQuantity ?? (before.originalQty || line.originalQty);
    return {
      ...merged,
      ...(before.sentToKitchen !== undefined && { sentToKitchen: before.sentToKitchen }),
      ...(kitchenQuantity !== undefined && { kitchenQuantity }),
    };
  });
}

function isSameLine(one: OrderItem, other: OrderItem): boolean {
  if (one.lineId && other.lineId) return one.lineId === other.lineId;
  return Boolean(one.id) && one.id === other.id;
}

export interface Void {
  reason: string;
  by: string;
  at: number;
}

/** A voided line stays in the order, with as many units as the kitchen had of it. */
export function applyVoidToLine(line: OrderItem, { reason, by, at }: Void): OrderItem {
  const quantity = line.kitchenQuantity || line.originalQty || line.quantity || 1;
  return {
    ...line,
    voided: true,
    voidedAt: at,
    voidedBy: by,
    voidReason: reason,
    quantity: 0,
    activeQty: 0,
    cancelledQty: quantity,
    kitchenQuantity: quantity,
    originalQty: quantity,
    itemStatus: "cancelled",
  };
}

/** The place of the line that a screen means, and -1 when it is gone. Orders of older screens name no lines. */
export function findLine(items: readonly OrderItem[], meant: OrderItem): number {
  if (meant.lineId) return items.findIndex(({ lineId }) => lineId === meant.lineId);
  const line = readLine(meant);
  return items.findIndex((item) => !item.lineId && !item.voided && isSameDish(readLine(item), line));
}

/** Voids a line. Orders of older screens name no lines: there, equal ones go along. */
export function voidOrgNegPairs(items: readonly OrderItem[], index: number, details: Void): OrderItem[] {
  const chosen = items[index];
  if (!chosen) return [...items];
  const isEqual = (line: OrderItem) =>
    !chosen.lineId && !line.lineId && !line.voided && isSameDish(readLine(line), readLine(chosen));
  return items.map((line, place) =>
    place === index || isEqual(line) ? applyVoidToLine(line, details) : line,
  );
}
