import { startPanelPrintJobs, ticketTroubles } from "../../../services/kitchen-print/jobs/for-counter";
import { installKitchenPrint } from "../../../services/kitchen-print/window";
import { showPanelWarningBanner } from "../notices/warning-banner";

/** This counter prints what the kitchen asks it for. A ticket that is missing must stay in view. */
export function startPrintJobs(branch: string): void {
  installKitchenPrint();
  const shown = new Map<string, () => void>();
  ticketTroubles.listen(({ jobId, sentence = "" }) => {
    shown.get(jobId)?.();
    shown.set(jobId, showPanelWarningBanner(sentence));
  });
  startPanelPrintJobs(branch);
}
