import { currentTime } from "../../../base/clock";
import { centsOf, moneyText } from "../../../base/money";
import { firstText, recordOf } from "../../../base/text";
import { dayKey, SECOND } from "../../../base/time";
import { showToast } from "../../../ui/overlays/toast";
import { isForGuests } from "../../devices/binding";
import { ordersChanged } from "../orders";
import { endWarnings, showPanelWarningBanner } from "./warning-banner";

/** The order keeps the price that the guest was told. That the menu says another one, somebody has to look into. */
export function tellOfPriceMismatches(): void {
  // tomorrow another order has that number
  const endThoseOfOtherDays = () =>
    endWarnings("price mismatch", ({ at }) => dayKey(at) !== dayKey(currentTime()));
  ordersChanged.listen(endThoseOfOtherDays);
  endThoseOfOtherDays();
  addEventListener("zel:outbox", ({ detail }) => {
    if (detail.event !== "task_success") return;
    const { priceMismatch, total, cloudTotal, ...order } = recordOf(detail.result);
    // a guest would only wonder which of the two he pays
    if (priceMismatch !== true || isForGuests()) return;
    const number = firstText(order.displayNumber, order.orderDisplayNumber, order.orderNumber);
    const [local, cloud] = [total, cloudTotal].map((amount) => moneyText(centsOf(amount)));
    const text = `⚠ Price mismatch — Order #${number} • Local ${local} vs Cloud ${cloud}`;
    // an order is looked at when it is taken and again when it is paid
    endWarnings("price mismatch", ({ names }) => names.includes(number));
    // it can wait, and a ticket that has to be printed again cannot
    showPanelWarningBanner(text, { isLast: true, about: { trouble: "price mismatch", names: [number] } });
    // a payment has just ended, and whoever took it looks elsewhere
    if (detail.task.type === "verifyOrderTotals") {
      const note = "Price mismatch detected (see warning bar).";
      showToast(note, "error", { place: "left", ttlMs: 4.5 * SECOND });
    }
  });
}
