import { currentTime } from "../../base/clock";
import { printReceipt } from "../../services/printing/print";
import { getProfile, loadPrinterConfig } from "../../services/printing/profiles";
import { getRoute } from "../../services/printing/routes";
import type { ContentSwitch } from "../../services/printing/rules/printer-config";
import { showMessage } from "../../ui/overlays/dialog";
import { paperLine } from "./figures/cards";
import type { Figures } from "./figures/summary";
import type { Shown } from "./state";
import { rangeText } from "./texts";

const CONTENT: Partial<Record<ContentSwitch, boolean>> = {
  ...{ showRestaurantName: true, showDate: true, showOrderType: true, showItems: true },
  ...{ showRestaurantAddress: false, showRestaurantPhone: false, showOrderNumber: false },
  ...{ showCustomerName: false, showCustomerPhone: false, showItemPrices: false, showTotals: false },
  showPaymentMethod: false,
};

const SALES = ["subtotal", "tax", "grossSales", "netSales"] as const;
const DELIVERY = ["deliverySubtotal", "deliveryAfterDeduction", "salesBase"] as const;
const DRAWER = [
  ...(["cashOnHand", "payout", "refundTotal", "refundCash", "refundCard", "refundCount"] as const),
  ...(["cash", "card", "tip", "discount", "orders", "average"] as const),
];

/** The lines of the printed summary: the cards' own figures, and what an owner's expenses leave of them. */
export function summaryLines({ run, report }: Shown, expenseLines: readonly string[]): string[] {
  const lines = (names: readonly (keyof Figures)[]) => names.map((name) => paperLine(report.figures, name));
  const { start, end } = run.days;
  return [
    `Report Range: ${start} → ${end}`,
    `Branch: ${run.branch}`,
    ...run.missing,
    ...lines(SALES),
    ...lines(DELIVERY),
    ...expenseLines,
    ...lines(DRAWER),
  ];
}

/** On the printer that this counter has for its reports. Ends when the job has left, or somebody has read why not. */
export async function printFinancialSummary(
  shown: Shown | undefined,
  expenseLines: readonly string[],
): Promise<void> {
  if (!shown) return showMessage("Run reports first.");
  const printer = getProfile(getRoute("panel") ?? "panel") ?? loadPrinterConfig();
  if (!printer.enabled) return showMessage("Panel printer is not configured.");
  const result = await printReceipt(
    {
      orderType: `Financial Summary (${rangeText(shown.run.days)})`,
      createdAt: currentTime(),
      items: summaryLines(shown, expenseLines).map((name) => ({ name, quantity: 1, hideQty: true })),
    },
    { ...printer, template: "receipt", content: { ...printer.content, ...CONTENT } },
  );
  if (!result.success) await showMessage(result.help || "Print failed.");
}
