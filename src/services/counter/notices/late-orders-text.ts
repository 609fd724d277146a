import { readTime, SECOND } from "../../../base/time";
import { isSameOrder } from "../../outbox/rules/task";
import type { TaskOf } from "../../outbox/rules/work";

/** With a connection the cloud has an order within a second or two. */
const LATE = 20 * SECOND;

export const isLate = ({ createdAt }: TaskOf, now: number) => now - (readTime(createdAt) ?? now) > LATE;

/**
 * The kitchen knows of an order what the cloud has of it. This names those of which something has waited here for long:
 * the order itself, a change, or that it was voided.
 */
export function unknownToKitchen(tasks: readonly TaskOf[], now: number): string {
  const late = tasks.filter((task) => isLate(task, now));
  const has = (type: TaskOf["type"], of: TaskOf) =>
    late.some((task) => task.type === type && isSameOrder(task, of));
  // what was voided before the kitchen heard of it is nothing to it
  const news = late.filter((task) => !(has("m2_placeOrder", task) && has("setNoShow", task)));
  const numbers = [...new Set(news.map(numberOf))];
  if (numbers.length === 0) return "";
  const papers = numbers.length > 1 ? ["the receipts", "tickets come"] : ["the receipt", "ticket comes"];
  return `The kitchen has not heard of ${listOf(numbers)}: the cloud does not answer. Take it ${papers[0]}. Its own ${papers[1]} later.`;
}

function numberOf({ payload }: TaskOf): string {
  const said = payload as { localDisplayNumber?: string; orderNumber?: string };
  return `#${(said.localDisplayNumber ?? said.orderNumber ?? "").replace(/^#/, "")}`;
}

/** "#61, #62 and #64", "#61, #62, #64, #65 and 9 more" */
function listOf(numbers: readonly string[]): string {
  const [first, last] =
    numbers.length > 5
      ? [numbers.slice(0, 4), `${numbers.length - 4} more`]
      : [numbers.slice(0, -1), numbers.at(-1)];
  return first.length > 0 ? `${first.join(", ")} and ${last}` : `${last}`;
}
