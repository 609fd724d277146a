import { currentTime } from "../../../base/clock";
import { centsOf, moneyText } from "../../../base/money";
import { isPausing, SECOND } from "../../../base/time";
import { listTasks, onUnsentWork, QUEUES } from "../../outbox/tasks";
import { showPanelWarningBanner } from "./warning-banner";

/** Until then a payout is merely being recorded. */
const PATIENCE = 12 * SECOND;

/** Cash that has left the drawer and is in no report yet: whoever counts it in the evening has to know. */
export function tellOfWaitingPayouts(): void {
  let told = "";
  let takeAway = () => {};
  const tell = () => {
    const waiting = listTasks(QUEUES.payments).flatMap((task) => {
      if (task.type !== "createPayout") return [];
      const isFresh = isPausing(task.payload.takenAt + PATIENCE, currentTime(), PATIENCE);
      if (isFresh && !task.lastError) {
        setTimeout(tell, PATIENCE);
        return [];
      }
      return centsOf(task.payload.amount);
    });
    const sum = moneyText(waiting.reduce((all, cents) => all + cents, 0));
    const what =
      waiting.length === 1 ? `A payout of ${sum} waits` : `${waiting.length} payouts of ${sum} wait`;
    const text =
      waiting.length > 0
        ? `${what} for the connection and will be recorded by itself. Do not enter it again.`
        : "";
    if (text === told) return;
    told = text;
    takeAway();
    takeAway = showPanelWarningBanner(text, { persist: false });
  };
  onUnsentWork(tell);
  tell();
}
