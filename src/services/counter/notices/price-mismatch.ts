import { centsOf, moneyText } from "../../../base/money";
import { firstText, recordOf } from "../../../base/text";
import { showPanelWarningBanner } from "./warning-banner";

/** The order keeps the price that the guest was told. That the menu says another one, somebody has to look into. */
export function tellOfPriceMismatches(): void {
  addEventListener("zel:outbox", ({ detail }) => {
    if (detail.event !== "task_success") return;
    const { priceMismatch, total, cloudTotal, ...order } = recordOf(detail.result);
    if (priceMismatch !== true) return;
    const number = firstText(order.displayNumber, order.orderDisplayNumber, order.orderNumber);
    const [local, cloud] = [total, cloudTotal].map((amount) => moneyText(centsOf(amount)));
    showPanelWarningBanner(`⚠ Price mismatch — Order #${number} • Local ${local} vs Cloud ${cloud}`);
  });
}
