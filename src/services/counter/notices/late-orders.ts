import { currentTime } from "../../../base/clock";
import { recordOf, textOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { startOfCooking } from "../../kitchen-print/rules/to-cook";
import { orderNamesOf } from "../../outbox/rules/task";
import type { TaskOf } from "../../outbox/rules/work";
import { listUnsent, QUEUES } from "../../outbox/tasks";
import { findOrder } from "../orders";
import { isLate, unknownToKitchen, unrecordedPayments } from "./late-orders-text";
import { showPanelWarningBanner } from "./warning-banner";

/** What a counter without the cloud has to do for its guests by hand, and what has become of their orders since. */
export function tellOfLateOrders(): void {
  const forKitchen = [QUEUES.checkout, QUEUES.orderEdits, QUEUES.voids] as const;
  // guests who wait for their food come first
  keepTelling(
    () =>
      unknownToKitchen(forKitchen.flatMap(listUnsent), currentTime(), isForLater) ||
      unrecordedPayments(listUnsent(QUEUES.payments), currentTime()),
  );
  tellOfNewNumbers();
}

function isForLater(task: TaskOf): boolean {
  const order = orderNamesOf(task)
    .map((orderId) => findOrder({ orderId }))
    .find(Boolean);
  return order !== undefined && startOfCooking(order) > currentTime();
}

const LOOK_EVERY = 5 * SECOND;

function keepTelling(textNow: () => string): void {
  let told = "";
  let takeAway = () => {};
  const tell = () => {
    const text = textNow();
    // once dismissed it comes back with the next order
    if (text === told) return;
    told = text;
    const before = takeAway;
    takeAway = showPanelWarningBanner(text, { persist: false });
    before();
  };
  setInterval(tell, LOOK_EVERY);
  tell();
}

/**
 * Two counters that do not hear of each other give out the same numbers, and the cloud gives the later order another one.
 * By then its guest waits for the first.
 */
function tellOfNewNumbers(): void {
  let changes: { text: string; at: number }[] = [];
  let takeAway = () => {};
  addEventListener("zel:outbox", ({ detail }) => {
    if (detail.event !== "task_success" || detail.task.type !== "m2_placeOrder") return;
    const now = currentTime();
    const told = textOf(detail.task.payload.localDisplayNumber);
    const given = textOf(recordOf(detail.result).displayNumber);
    if (told === "" || given === "" || told === given || !isLate(detail.task, now)) return;
    const guest = textOf(detail.task.payload.customerInfo?.name);
    const text = `#${told}${guest && ` (${guest})`} is now #${given}`;
    // after an hour without the cloud they come by the dozen, and a late answer can tell one twice
    const others = changes.filter((change) => now - change.at < MINUTE && change.text !== text);
    changes = [...others, { text, at: now }];
    const before = takeAway;
    takeAway = showPanelWarningBanner(
      `${changes.map(({ text }) => text).join(", ")}. Another counter had given out the same: tell the guests.`,
    );
    before();
  });
}
