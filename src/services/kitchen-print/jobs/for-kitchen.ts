import { textOf } from "../../../base/text";
import { printByContext } from "../../printing/print";
import { isPanelRoutedJob, normalizeRouteId } from "../rules/job";
import { consumeJobs, type JobPolicy } from "./consumer";

/** A kitchen device prints the receipts of counters that have no printer. */
export function startKitchenPanelPrintJobs(
  deviceId: string,
  news: Pick<JobPolicy, "printed" | "failed"> = {},
): () => void {
  const consumer = consumeJobs({
    ...news,
    deviceId,
    takes: (job) => isPanelRoutedJob(job) && textOf(job.targetDeviceId) === deviceId,
    print: (order, { profileId }) =>
      printByContext(normalizeRouteId(profileId), order, { skipDeviceOverride: true }),
  });
  return consumer.end;
}
