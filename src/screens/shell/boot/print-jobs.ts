import { startPanelPrintJobs, ticketTroubles } from "../../../services/kitchen-print/jobs/for-counter";
import { installKitchenPrint } from "../../../services/kitchen-print/window";
import { showPanelWarningBanner } from "../notices/warning-banner";

/** This counter prints what the kitchen asks it for. A ticket that is missing must stay in view. */
export function startPrintJobs(branch: string): void {
  installKitchenPrint();
  /** By what is wrong, the orders that it keeps waiting: a printer without paper holds up many. */
  const troubles = new Map<string, { orders: Map<string, string>; takeAway: () => void }>();
  const show = (sentence: string, orders: Map<string, string>) => {
    troubles.get(sentence)?.takeAway();
    troubles.delete(sentence);
    const inOrder = new Intl.Collator("en", { numeric: true }).compare;
    const numbers = [...new Set(orders.values())].sort(inOrder).map((number) => `#${number}`);
    if (numbers.length === 0) return;
    // of a long line the end is cut off
    const text =
      numbers.length === 1 ? `Order ${numbers[0]}: ${sentence}` : `${sentence} Orders ${numbers.join(", ")}`;
    const takeAway = showPanelWarningBanner(text, { dismissed: () => troubles.delete(sentence) });
    troubles.set(sentence, { orders, takeAway });
  };
  ticketTroubles.listen((trouble) => {
    for (const [sentence, { orders }] of troubles) if (orders.delete(trouble.jobId)) show(sentence, orders);
    if (trouble.sentence === undefined) return;
    const orders = troubles.get(trouble.sentence)?.orders ?? new Map();
    show(trouble.sentence, orders.set(trouble.jobId, trouble.order));
  });
  startPanelPrintJobs(branch);
}
