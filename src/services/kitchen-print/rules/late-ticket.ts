import { recordOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { type OrderLine, readLines } from "../../orders/rules/items/line";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { isDone, type PrintJob } from "./job";
import type { KitchenPrintV2Printer } from "./printers";
import { readsAlike } from "./ticket";
import { printersFor } from "./who-prints";

const takesBack = ({ orderPayload }: Partial<PrintJob>) => orderPayload?.type === "cancel_after_kitchen";

/** What a cook has read of one dish, in whichever lines of the order it stands. */
interface Read {
  line: OrderLine;
  /** How many he makes by that. */
  units: number;
  /** How many more were taken back than he had been told to make, since the late ticket was asked for. */
  gone: number;
}

/**
 * A ticket that comes out late, after `others` of its order, without the dishes that these took back before the cook had ever
 * heard of them. All else that was taken back he has taken off whatever reads the same: of two burgers and a late third one
 * he makes two. Nothing when no dish is left.
 */
export function withoutTakenBack<Job extends Partial<PrintJob>>(
  late: Job,
  others: readonly Partial<PrintJob>[],
  printers: readonly KitchenPrintV2Printer[],
): Job | undefined {
  const { parentOrderId, mergedFrom } = recordOf(late.orderPayload);
  // the dishes of a split or merged order can stand on the ticket of an earlier one, from which the cook would take them off
  if (takesBack(late) || parentOrderId || mergedFrom) return late;
  // by now another printer may stand where the ticket was to come out
  const [station] = printersFor(late, printers);
  if (!station) return late;
  const timeOf = ({ requestedAt }: Partial<PrintJob>) => readTime(requestedAt) ?? 0;
  const out = others.filter(
    (job) =>
      (isDone(job) || job.status === "printing") &&
      !job.orderPayload?.__kitchenReceiptCopy &&
      printersFor(job, printers).some(({ id }) => id === station.id),
  );
  const dishes: Read[] = [];
  const readOf = (line: OrderLine): Read => {
    const known = dishes.find((dish) => readsAlike(dish.line, line, station));
    if (known) return known;
    const dish = { line, units: 0, gone: 0 };
    dishes.push(dish);
    return dish;
  };
  for (const job of out.sort((one, other) => timeOf(one) - timeOf(other))) {
    for (const line of readLines(recordOf(job.orderPayload).items)) {
      const dish = readOf(line);
      const units = dish.units + (takesBack(job) ? -line.quantity : line.quantity);
      dish.units = Math.max(0, units);
      if (timeOf(job) > timeOf(late)) dish.gone += Math.max(0, -units);
    }
  }
  if (dishes.every(({ gone }) => gone === 0)) return late;
  const items = readLines(recordOf(late.orderPayload).items).flatMap((line) => {
    const dish = readOf(line);
    const quantity = Math.max(0, line.quantity - dish.gone);
    dish.gone -= line.quantity - quantity;
    return quantity > 0 ? [toOrderItem({ ...line, quantity })] : [];
  });
  return items.length > 0 ? { ...late, orderPayload: { ...late.orderPayload, items } } : undefined;
}
