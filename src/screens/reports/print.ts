import { autoSetupGdiPrinterOnStartup } from "../../services/printing/first-printer";
import { printReceipt } from "../../services/printing/print";
import { getProfile, loadPrinterConfig } from "../../services/printing/profiles";
import { getRoute } from "../../services/printing/routes";
import type { ContentSwitch } from "../../services/printing/rules/printer-config";
import { itemChars } from "../../services/printing/rules/receipt/items/item-block";
import { showMessage } from "../../ui/overlays/dialog";
import { MONEY, paperLine } from "./figures/cards";
import type { Figures } from "./figures/summary";
import type { Run } from "./run";
import type { Shown } from "./state";

const CONTENT: Partial<Record<ContentSwitch, boolean>> = {
  showRestaurantName: true,
  showDate: true,
  showOrderType: true,
  showItems: true,
  showOrderNotes: true,
  showRestaurantAddress: false,
  showRestaurantPhone: false,
  showOrderNumber: false,
  showCustomerName: false,
  showCustomerPhone: false,
  showItemPrices: false,
  showTotals: false,
  showPaymentMethod: false,
};

const SALES = ["subtotal", "tax", "grossSales", "netSales"] as const;
const DELIVERY = ["deliverySubtotal", "deliveryAfterDeduction", "salesBase"] as const;

/** The lines of the printed summary: the cards' own figures, and what an owner's expenses leave of them. */
function summaryLines({ run, report }: Shown, expenseLines: readonly string[]): string[] {
  const lines = (names: readonly (keyof Figures)[]) => names.map((name) => paperLine(report.figures, name));
  return [
    `Report Range: ${daysText(run)}`,
    `Branch: ${run.branch}`,
    ...lines(SALES),
    ...lines(DELIVERY),
    ...expenseLines,
    ...lines(["cashOnHand", ...MONEY]),
  ];
}

/** Paper cuts a line wherever it ends: an amount that would be cut goes whole to the next. */
function fitAmount(line: string, chars: number): string {
  return line.length > chars ? line.replace(": ", ":\n") : line;
}

/** A title is printed with capitals, also that of "to". */
const titleDays = ({ days: { start, end } }: Run) => (start === end ? start : `${start} - ${end}`);
const daysText = ({ days: { start, end } }: Run) => `${start} to ${end}`;

/** On the printer that this counter has for its reports. Ends when the job has left, or somebody has read why not. */
export async function printFinancialSummary(
  shown: Shown | undefined,
  expenseLines: readonly string[],
): Promise<void> {
  if (!shown) return showMessage("Run reports first.");
  const find = () => getProfile(getRoute("panel") ?? "panel") ?? loadPrinterConfig();
  let printer = find();
  if (!printer.enabled) {
    // a new counter may not have looked for one yet
    await autoSetupGdiPrinterOnStartup();
    printer = find();
  }
  if (!printer.enabled) return showMessage("Panel printer is not configured.");
  const config = { ...printer, template: "receipt", content: { ...printer.content, ...CONTENT } } as const;
  const chars = itemChars(config);
  const items = summaryLines(shown, expenseLines).map((line) => ({
    name: fitAmount(line, chars),
    quantity: 1,
    hideQty: true,
  }));
  const result = await printReceipt(
    {
      orderType: `Financial Summary (${titleDays(shown.run)})`,
      // it may be printed hours later, or after a run that has failed
      createdAt: shown.run.readAt,
      // above the figures, as on the screen
      notes: shown.run.missing.join(" "),
      items,
    },
    config,
  );
  if (!result.success) await showMessage(result.help || "Print failed.");
}
