import { currentTime } from "../../../base/clock";
import { textOf } from "../../../base/text";
import { isPausing, MINUTE } from "../../../base/time";
import { detailsOnTop, unsavedDetails } from "../../orders/rules/edits/details";
import { editRefusalOf, unsavedLines } from "../../orders/rules/edits/saved-edit";
import { wishText } from "../../orders/rules/edits/unsaved";
import { namedLines } from "../../orders/rules/items/line";
import { getDisplayNumber } from "../../orders/rules/numbers";
import type { OrderItem } from "../../orders/rules/order-document";
import type { OrderRow } from "../../orders/rules/order-row";
import { orderNamesOf } from "../../outbox/rules/task";
import { listDeadLetters, onUnsentWork, QUEUES, removeTask } from "../../outbox/tasks";
import { findOrder, getOrdersStore } from "../orders";
import type { CounterPage } from "../page";
import { ofOtherBranch } from "./refused-work";
import { showPanelWarningBanner } from "./warning-banner";

/**
 * A change that its order does not take any more, as money was taken on it elsewhere: the order shows as the cloud has
 * it, and whoever changed it hears what was not saved. New dishes can be put on it from there.
 */
export function tellOfRefusedEdits({ editOrder }: CounterPage): void {
  const tell = () => {
    for (const task of listDeadLetters(QUEUES.orderEdits)) {
      const refusal = editRefusalOf(task.deadReason ?? "");
      if (!task.isRefused || !refusal) continue;
      const { payload, deadReason } = task;
      const { watchedUntil = 0 } = payload;
      if (isPausing(watchedUntil, currentTime(), MINUTE)) {
        // the screen that waits for it takes it back, unless it is closed meanwhile
        setTimeout(tell, watchedUntil - currentTime());
        continue;
      }
      removeTask(QUEUES.orderEdits, task.id);
      const names = orderNamesOf(task);
      for (const orderId of names) getOrdersStore()?.takeBack("edit", { orderId });
      const order = names.map((orderId) => findOrder({ orderId })).find(Boolean);
      const known: OrderRow = order ?? { items: payload.startItems ? [...payload.startItems] : [] };
      const there = namedLines(known.items);
      const isThere = ({ lineId }: OrderItem) => there.some((line) => line.lineId === lineId);
      // what was taken off a line is told by the line itself
      const unsaved = unsavedLines(payload, known).filter((line) => !line.voided || isThere(line));
      const added = unsaved.filter((line) => !isThere(line));
      const number = order ? getDisplayNumber(order) : textOf(payload.orderNumber);
      const canOpen = editOrder && order && refusal !== "missing" && refusal !== "gone";
      const open = () => {
        const now = order && findOrder({ orderId: order.id });
        if (!now || editOrder?.(now, added) !== false) takeAway();
      };
      const { edit } = detailsOnTop(payload, payload.detailsBefore, known);
      const wishes = [
        ...unsaved.map((line) =>
          wishText(
            line,
            there.find(({ lineId }) => lineId === line.lineId),
          ),
        ),
        ...unsavedDetails(edit, known),
      ];
      const texts = [
        `A change of order #${number}${ofOtherBranch(task)} was not saved:`,
        sentence(deadReason),
        wishes.length > 0 && `It was: ${wishes.join(", ")}.`,
        // what others had changed as well
        ...(payload.unsaved ?? []),
      ];
      const takeAway = showPanelWarningBanner(
        texts.filter(Boolean).join(" "),
        canOpen ? { action: { label: "Open order", work: open } } : {},
      );
    }
  };
  onUnsentWork(tell);
  tell();
}

const sentence = (reason = "") => reason.replace(/[^.!?]$/, "$&.");
