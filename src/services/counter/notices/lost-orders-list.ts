import { currentTime } from "../../../base/clock";
import { moneyText } from "../../../base/money";
import { dayKey } from "../../../base/time";
import { askConfirm } from "../../../ui/overlays/dialog";
import { moneyOf, moneyOfAll } from "../../orders/rules/money/money";
import { TENDER_NAMES, TENDERS } from "../../orders/rules/money/tenders";
import { getDisplayNumber } from "../../orders/rules/numbers";
import { getOrderDateMs } from "../../orders/rules/order-row";
import { findOrder } from "../orders";

/** Each counter lists what it has seen: whoever adds their sums up would count an order three times. */
const NOTE =
  "Other counters may list the same orders: note each once. Once you have noted them, they leave this counter. " +
  "What was sold on the days before is missing too, if the copy is older, and is not listed.";

/** Tells what the books lack, and how far the drawer and the reports are apart. Answers whether somebody has noted it. */
export function readLostOrders(ids: readonly string[]): Promise<boolean> {
  const orders = ids
    .flatMap((orderId) => findOrder({ orderId }) ?? [])
    .sort((one, other) => getOrderDateMs(one) - getOrderDateMs(other));
  const money = moneyOfAll(orders);
  const today = dayKey(currentTime());
  const lines = orders.map((order) => {
    const { total, due: open } = moneyOf(order);
    const date = new Date(getOrderDateMs(order));
    const day = dayKey(date) === today ? "" : ` of ${date.getMonth() + 1}/${date.getDate()}`;
    return `#${getDisplayNumber(order)}${day}: ${moneyText(total)}${open > 0 ? " (not paid)" : ""}`;
  });
  const taken = TENDER_NAMES.map(
    (tender, at) => `${at === 0 ? TENDERS[tender].word : tender} ${moneyText(money[tender])}`,
  );
  const sums = `${taken.join(", ")}, not paid ${moneyText(money.due)}.`;
  return askConfirm({
    title: "Missing in the cloud",
    // a day's orders are more than fit: what matters most is seen without scrolling
    message: [sums, NOTE, "", ...lines].join("\n"),
    confirmLabel: "Noted",
    cancelLabel: "Later",
  });
}
