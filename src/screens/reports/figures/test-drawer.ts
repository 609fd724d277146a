import type { Cents } from "../../../base/money";
import { readTime } from "../../../base/time";
import { paymentsOf, recordsOf } from "../../../services/orders/rules/money/taken";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { getOrderCreatedAtForDisplay, getReportOrderDate } from "../../../services/orders/rules/sales/date";
import type { SaleKind } from "../../../services/orders/rules/sales/kinds";
import { isCounted, saleOf } from "../../../services/orders/rules/sales/takings";
import { isWithin, type Range, type Sale } from "./dates";

/** Cash that the drawer has and "Cash on Hand" has not; below 0 the reverse. */
interface DrawerGap {
  order: OrderRow;
  cents: Cents;
  why: "other-day" | "platform" | SaleKind;
}

interface Move {
  cents: Cents;
  at: number | undefined;
}

/**
 * Why the drawer can hold something else than the report of these days says: an order counts whole on one day, and its
 * cash moves when it moves. No screen shows this; with it, tests add a day up a second way.
 */
export function drawerGapsOf(orders: readonly OrderRow[], range: Range): DrawerGap[] {
  const byId = new Map(orders.map((order) => [order.id, order]));
  return orders.flatMap((order): DrawerGap[] => {
    const sale = saleOf(order);
    const counts = !sale.isPlatform && isCounted(sale);
    const at = getReportOrderDate(sale);
    const counted = counts && isWithin(at, range) ? sale.takings.cash : 0;
    const moved = movesOf(sale, at, byId).filter((move) => isWithin(move.at, range));
    const cents = moved.reduce((sum, move) => sum + move.cents, -counted);
    const why = sale.isPlatform ? "platform" : counts ? "other-day" : sale.kind;
    return cents === 0 ? [] : [{ order, cents, why }];
  });
}

/** What has no time of its own moved on the order's day. */
function movesOf(
  { order, money, kind, takings }: Sale,
  day: number | undefined,
  byId: ReadonlyMap<string | undefined, OrderRow>,
): Move[] {
  if (kind === "hidden") return [];
  if (kind === "refund") return [{ cents: takings.cash, at: getOrderCreatedAtForDisplay(order) ?? day }];
  const moves: Move[] = [order, ...recordsOf(order.addons)]
    .flatMap(paymentsOf)
    .filter(({ way }) => way === "cash")
    .map(({ cents, entry }) => ({ cents, at: readTime(entry.at) ?? day }));
  moves.push({ cents: money.cash - sumOf(moves), at: day });

  let back = money.refunded.cash;
  for (const id of order.refundTicketIds ?? []) {
    const ticket = byId.get(id);
    // it is older than all that was read
    if (!ticket) return moves;
    const cents = Math.min(back, saleOf({ ...ticket, isRefundDisplayOnly: false }).takings.refunded.cash);
    moves.push({ cents: -cents, at: getOrderCreatedAtForDisplay(ticket) });
    back -= cents;
  }
  return [...moves, { cents: -back, at: day }];
}

const sumOf = (moves: Move[]) => moves.reduce((sum, { cents }) => sum + cents, 0);
