import { textOf } from "../../../base/text";
import { onUnsentWork, QUEUES, type TaskOf, tasksOfOrder } from "../../outbox/tasks";

/**
 * Whether a change of the order is still on its way: the lines of a paid order stay as they are, so it would come too late
 * for a payment that overtakes it. One that the queue has given up holds up nobody's money.
 */
export function isEditWaiting(ids: readonly (string | undefined)[]): boolean {
  const names = ids.map(textOf).filter((name) => name !== "");
  return [QUEUES.orderEdits, QUEUES.checkout]
    .flatMap((queue) => tasksOfOrder(queue, names) as TaskOf[])
    .some(({ deadAt, payload }) => !deadAt && "items" in payload);
}

/** Ends when no change of the order is on its way any more, or after so long. */
export function untilEditsAreSaved(names: readonly string[], limitMs: number): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      stop();
      clearTimeout(late);
      resolve();
    };
    const stop = onUnsentWork(() => {
      if (!isEditWaiting(names)) end();
    });
    const late = setTimeout(end, isEditWaiting(names) ? limitMs : 0);
  });
}
