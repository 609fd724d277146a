import { messageOf } from "../../../../../base/text";
import { getRestaurantContext } from "../../../../../services/identity/context";
import { dividedLines } from "../../../../../services/orders/rules/billing/split";
import { toOrderItem } from "../../../../../services/orders/rules/items/written-line";
import { moneyOf } from "../../../../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../../../../services/orders/rules/numbers";
import type { TodayOrderRow } from "../../../../../services/orders/today";
import { openModal } from "../../../../../ui/overlays/modal";
import { showToast } from "../../../../../ui/overlays/toast";
import { findOrder } from "../../../orders";
import { changeBills, settledOrderId } from "../cloud";
import { addTicket, beginDivision, type Division, divisionFault, tapLine, tapTicket } from "./division";
import { splitView } from "./view";

/** Divides the dishes of an order among guests who pay apart. */
export function openSplit(order: TodayOrderRow): void {
  if (moneyOf(order).isLocked) {
    showToast("Paid (or partially paid) orders cannot be split.", "info", { ttlMs: 4_000 });
    return;
  }
  let division = beginDivision(order);
  if (division.tickets[0]!.length === 0) {
    showToast("Order has no items.");
    return;
  }
  let error = "";
  let isWaiting = false;
  let isClosed = false;

  const close = () => {
    isClosed = true;
    modal.close();
  };
  const say = (text: string) => {
    error = text;
    modal.redraw();
  };
  const change = (next: Division) => {
    division = next;
    say("");
  };
  const confirm = async () => {
    if (isWaiting) return;
    const { tickets } = division;
    const fault = divisionFault(division);
    if (fault) return say(fault);
    const now = findOrder({ orderId: order.id }) ?? order;
    if (moneyOf(now).isLocked) return say("Money was taken for this order meanwhile, so it stays whole.");
    if (!dividedLines(now, tickets)) return say("The order has changed. Please open Split again.");
    isWaiting = true;
    say("");
    const orderId = await settledOrderId(now).catch(() => undefined);
    isWaiting = false;
    // whoever has left wants nothing sent any more
    if (isClosed) return;
    if (!orderId) {
      return say("Order is still syncing to cloud. Please wait a few seconds and try Split again.");
    }
    close();
    const children = tickets
      .filter((lines) => lines.length > 0)
      .map((lines) => ({ items: lines.map(toOrderItem) }));
    showToast("Splitting order…", "info", { ttlMs: 2_000 });
    try {
      const { branch: branchCode } = getRestaurantContext();
      await changeBills("splitOrder", { orderId, branchCode, children, mode: "billing_only" });
      showToast("Split complete.", "success", { ttlMs: 2_500 });
    } catch (failure) {
      showToast(`Split failed: ${messageOf(failure)}`, "error", { ttlMs: 8_000 });
    }
  };

  const modal = openModal({
    name: "split",
    title: "Split Order",
    subtitle: `#${getDisplayNumber(order)} ${order.customerName ?? ""}`.trim(),
    size: "full",
    onDismiss: close,
    content: () =>
      splitView({
        ...{ order, division, error, isWaiting },
        onLine: (ticket, lineId) => change(tapLine(division, ticket, lineId)),
        onTicket: (ticket) => change(tapTicket(division, ticket)),
        onAdd() {
          change(addTicket(division));
          document.querySelector("#splitBoxesHost > .active")?.scrollIntoView({ inline: "nearest" });
        },
        onCancel: close,
        onConfirm: confirm,
      }),
  });
}
