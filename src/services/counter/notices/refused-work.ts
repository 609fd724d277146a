import { moneyText, readCents } from "../../../base/money";
import { recordOf, textOf } from "../../../base/text";
import { findRestaurantContext } from "../../identity/context";
import { editRefusalOf } from "../../orders/rules/edits/saved-edit";
import { getDisplayNumber } from "../../orders/rules/numbers";
import { isRefusedCard } from "../../orders/rules/today/queued-work";
import { namesOf } from "../../orders/rules/today/today-order";
import { isOfOrder, orderNamesOf } from "../../outbox/rules/task";
import {
  listDeadLetters,
  onUnsentWork,
  QUEUES,
  removeTask,
  requeueDeadLetters,
  type TaskOf,
} from "../../outbox/tasks";
import { findOrder } from "../orders";
import type { CounterPage } from "../page";
import { centsTaken } from "./late-orders-text";
import { showPanelWarningBanner } from "./warning-banner";

/** The queues whose refused work stays until somebody decides. A refused void is over, and no guest waits for a report. */
const ASKED = [
  QUEUES.orders,
  QUEUES.checkout,
  QUEUES.menuEditorCheckout,
  QUEUES.orderEdits,
  QUEUES.payments,
] as const;

/**
 * An order or a payment that the cloud will not take is on this device alone. Whoever has taken it hears why, and can
 * have it tried again once the reason is gone.
 */
export function tellOfRefusedWork({ selection }: CounterPage): void {
  let told = "";
  let takeAway = () => {};
  let isAsked = false;
  const tell = () => {
    isAsked = false;
    const selected = selection?.getOrder();
    const isSelected = (task: TaskOf) => Number(selected ? isOfOrder(task, namesOf(selected)) : 0);
    const [first, ...others] = ASKED.flatMap((queue) => listDeadLetters(queue) as TaskOf[])
      .filter(
        ({ isRefused, payload, deadReason = "" }) =>
          isRefused && !("items" in payload && editRefusalOf(deadReason)),
      )
      .sort((one, other) => isSelected(other) - isSelected(one));
    const more = others.length > 0 ? ` (${others.length} more on their cards)` : "";
    const text = first ? sentenceOf(first) + more : "";
    // once dismissed, the warning comes back with other news, or when its order is selected
    if (text === told) return;
    told = text;
    takeAway();
    const work = () => {
      for (const queue of ASKED) requeueDeadLetters(queue);
    };
    // a refused card has paid nothing, so whoever has read that is done with it
    const dismissed = () => first && isRefusedCard(first) && removeTask(QUEUES.payments, first.id);
    takeAway = showPanelWarningBanner(text, {
      persist: false,
      action: { label: "Try again", work },
      dismissed,
    });
  };
  onUnsentWork(() => {
    // each order on its way changes its entry several times
    if (!isAsked) setTimeout(tell);
    isAsked = true;
  });
  selection?.changed.listen(() => {
    if (selection.getOrder()?.__v2LocalMeta.refusal) told = "";
    tell();
  });
  tell();
}

function sentenceOf(task: TaskOf): string {
  const order = orderNamesOf(task)
    .map((orderId) => findOrder({ orderId }))
    .find(Boolean);
  const name = order ? `order #${getDisplayNumber(order)}` : nameOfUnknown(task);
  return `${whatOf(task, name)}: ${task.deadReason}`;
}

function nameOfUnknown(task: TaskOf): string {
  const where = ofOtherBranch(task);
  const number = textOf(recordOf(task.payload).orderNumber).replace(/^#/, "");
  return where === "" || number === "" ? `an order${where}` : `order #${number}${where}`;
}

/** Names the order's branch behind its number, where that is not this one: here another guest's order has the same number. */
export function ofOtherBranch({ branch }: Pick<TaskOf, "branch">): string {
  return branch === findRestaurantContext()?.branch ? "" : ` of ${branch}`;
}

function whatOf({ type, payload }: TaskOf, order: string): string {
  if (type === "updateOrderPayment") {
    return `A payment of ${moneyText(centsTaken(payload))} for ${order} was not recorded`;
  }
  if (type === "createPayout")
    return `A payout of ${moneyText(readCents(payload.amount) ?? 0)} was not recorded`;
  if ("items" in payload) return `A change of ${order} was not saved`;
  return `${order[0]!.toUpperCase()}${order.slice(1)} was not sent`;
}
