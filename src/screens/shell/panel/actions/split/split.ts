/*
 * Opens the dialog in which the dishes of one order are laid on several tickets, and has the cloud
 * split the bill accordingly. The division is a value that each tap replaces through set, which
 * then redraws; splitView shows it and reports the taps. Nothing leaves the till until prepare has
 * checked the division against the present order and found its cloud id.
 */
import { findOrder } from "../../../../../services/counter/orders";
import { getRestaurantContext } from "../../../../../services/identity/context";
import { settledOrderId } from "../../../../../services/orders/edits/settled";
import { dividedLines } from "../../../../../services/orders/rules/billing/split";
import { toOrderItem } from "../../../../../services/orders/rules/items/written-line";
import { moneyOf } from "../../../../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../../../../services/orders/rules/numbers";
import type { TodayOrderRow } from "../../../../../services/orders/today";
import { showToast } from "../../../../../ui/overlays/toast";
import { openBillDialog } from "../bill-dialog";
import { addTicket, beginDivision, type Division, divisionFault, tapLine, tapTicket } from "./division";
import { splitView } from "./view";

/** Divides the dishes of an order among guests who pay apart. */
export function openSplit(order: TodayOrderRow): void {
  if (moneyOf(order).isLocked) {
    showToast("Paid (or partially paid) orders cannot be split.", "info", { ttlMs: 4_000 });
    return;
  }
  let division = beginDivision(order);
  // The first ticket holds what can be split, so if it is empty there is nothing to divide.
  if (division.tickets[0]!.length === 0) {
    showToast("Order has no items.");
    return;
  }
  const set = (next: Division) => {
    division = next;
    redraw();
  };
  const redraw = openBillDialog({
    change: "splitOrder",
    name: "split",
    title: "Split Order",
    subtitle: `#${getDisplayNumber(order)} ${order.customerName ?? ""}`.trim(),
    size: "full",
    toasts: { busy: "Splitting order…", done: "Split complete.", failed: "Split failed" },
    content: (state) =>
      splitView({
        ...state,
        order,
        division,
        onLine: (ticket, lineId) => set(tapLine(division, ticket, lineId)),
        onTicket(ticket) {
          // The tap is still passed on: without a line in hand it moves nothing, but makes the
          // ticket the active one.
          if (!division.selected) showToast("Tap a dish first.");
          set(tapTicket(division, ticket));
        },
        onAdd() {
          set(addTicket(division));
          // The new ticket is the active one, so it is looked up by that class, after the redraw.
          document.querySelector("#splitBoxesHost > .active")?.scrollIntoView({ inline: "nearest" });
        },
      }),
    async prepare() {
      const { tickets } = division;
      const fault = divisionFault(division);
      if (fault) return fault;
      // The dialog may have been open for a while, so payment and lines are tested on the present
      // row, not on the one it was opened with.
      const now = findOrder({ orderId: order.id }) ?? order;
      if (moneyOf(now).isLocked) return "Money was taken for this order meanwhile, so it stays whole.";
      // The tickets hold lines from when the dialog opened; without a result they cannot be
      // applied to the order as it is now.
      const divided = dividedLines(now, tickets);
      if (!divided) return "The order has changed. Please open Split again.";
      const orderId = await settledOrderId(now).catch(() => undefined);
      if (!orderId) return "Order is still syncing to cloud. Please wait a few seconds and try Split again.";
      // Empty tickets are dropped: dishes on A and C with nothing on B make two children.
      const children = divided
        .filter((lines) => lines.length > 0)
        .map((lines) => ({ items: lines.map(toOrderItem) }));
      const { branch: branchCode } = getRestaurantContext();
      return { orderId, branchCode, children, mode: "billing_only" };
    },
  });
}
