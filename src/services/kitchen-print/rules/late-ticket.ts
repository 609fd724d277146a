import { recordOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { readLines } from "../../orders/rules/items/line";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { kv2PrinterIdFromJob } from "./bindings";
import type { PrintJob } from "./job";

const takesBack = ({ orderPayload }: Partial<PrintJob>) => orderPayload?.type === "cancel_after_kitchen";

/**
 * A ticket that comes out late, after others of its order: what its printer was told to take back meanwhile, before it had
 * been asked for it, nobody makes any more. `others` are those of the order. Nothing when none of it is left.
 */
export function withoutTakenBack<Job extends Partial<PrintJob>>(
  late: Job,
  others: readonly Partial<PrintJob>[],
): Job | undefined {
  const { parentOrderId, mergedFrom } = recordOf(late.orderPayload);
  // the dishes of a split or merged order can stand on the ticket of an earlier one, from which the cook would take them off
  if (takesBack(late) || parentOrderId || mergedFrom) return late;
  const timeOf = ({ requestedAt }: Partial<PrintJob>) => readTime(requestedAt) ?? 0;
  const printer = kv2PrinterIdFromJob(late);
  const out = others.filter(
    (job) =>
      kv2PrinterIdFromJob(job) === printer &&
      ["done", "printing"].includes(job.status ?? "") &&
      !job.orderPayload?.__kitchenReceiptCopy,
  );
  /** By line: how many stand on its paper, and how many were taken back that did not. */
  const known = new Map<string, number>();
  const gone = new Map<string, number>();
  for (const job of out.sort((one, other) => timeOf(one) - timeOf(other))) {
    for (const { lineId, quantity } of readLines(recordOf(job.orderPayload).items)) {
      const units = (known.get(lineId) ?? 0) + (takesBack(job) ? -quantity : quantity);
      known.set(lineId, Math.max(0, units));
      if (units < 0 && timeOf(job) > timeOf(late)) gone.set(lineId, (gone.get(lineId) ?? 0) - units);
    }
  }
  if (gone.size === 0) return late;
  const items = readLines(recordOf(late.orderPayload).items).flatMap((line) => {
    const quantity = line.quantity - (gone.get(line.lineId) ?? 0);
    return quantity > 0 ? [toOrderItem({ ...line, quantity })] : [];
  });
  return items.length > 0 ? { ...late, orderPayload: { ...late.orderPayload, items } } : undefined;
}
