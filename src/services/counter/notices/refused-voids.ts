import { textOf } from "../../../base/text";
import { listDeadLetters, onUnsentWork, QUEUES, removeTask } from "../../outbox/tasks";
import { showPanelWarningBanner } from "./warning-banner";

/** An order that the cloud refuses to void stands again as it was. Whoever voided it has to hear of it, also tomorrow. */
export function tellOfRefusedVoids(): void {
  const tell = () => {
    const refused = listDeadLetters(QUEUES.voids).filter(({ isRefused }) => isRefused);
    if (refused.length === 0) return;
    const texts = refused.map(
      ({ payload, deadReason }) => `Order #${textOf(payload.orderNumber)} was not voided: ${deadReason}`,
    );
    showPanelWarningBanner(texts.join(" "));
    for (const { id } of refused) removeTask(QUEUES.voids, id);
  };
  onUnsentWork(tell);
  tell();
}
