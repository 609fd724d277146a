import { currentTime } from "../../../base/clock";
import { readJson, writeJson } from "../../../base/store";
import { textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { showMessage } from "../../../ui/overlays/dialog";
import { isForGuests } from "../../devices/binding";
import { branchKey } from "../../identity/branch-key";
import { orderNamesOf } from "../../outbox/rules/task";
import type { TaskOf } from "../../outbox/rules/work";
import { listEverywhere, listUnsent, QUEUES } from "../../outbox/tasks";
import { findOrder, listOrders } from "../orders";
import { isAwaited, newNumber, unknownToKitchen, unrecordedPayments } from "./late-orders-text";
import { showPanelWarningBanner, type WarningOptions } from "./warning-banner";

/** What a counter without the cloud has to do for its guests by hand, and what has become of their orders since. */
export function tellOfLateOrders(): void {
  // a guest's own order may wait for its money alone
  const forKitchen = [QUEUES.checkout, QUEUES.orderEdits, QUEUES.payments, QUEUES.voids] as const;
  // guests who wait for their food come first
  keepTelling(
    () =>
      unknownToKitchen(forKitchen.flatMap(listUnsent), currentTime(), orderOf) ||
      unrecordedPayments(
        // also for orders of other branches
        listEverywhere(QUEUES.payments, ({ isRefused }) => !isRefused),
        currentTime(),
      ),
  );
  tellOfNewNumbers();
}

const orderOf = (task: TaskOf) =>
  orderNamesOf(task)
    .map((orderId) => findOrder({ orderId }))
    .find(Boolean);

const LOOK_EVERY = 5 * SECOND;

function keepTelling(textNow: () => string, optionsNow: (told: string) => WarningOptions = () => ({})): void {
  let told = "";
  let takeAway = () => {};
  const tell = () => {
    const text = textNow();
    // once dismissed, the warning comes back with the next order
    if (text === told) return;
    const before = takeAway;
    takeAway = showPanelWarningBanner(text, { ...optionsNow(told), persist: false });
    told = text;
    before();
  };
  setInterval(tell, LOOK_EVERY);
  tell();
}

/** So many more are never told within that time. */
const MOST_SEEN = 100;

/** Tells of orders that have got another number, as two guests wait for the same one: every counter says so. */
function tellOfNewNumbers(): void {
  const key = branchKey("ps:newNumbersTold:v1");
  const readSeen = () => readJson(key, (ids) => (Array.isArray(ids) ? ids.map(textOf) : undefined)) ?? [];
  const note = "Tell the guests, as two counters had given out the same number:";
  let changes: { id: string; text: string }[] = [];
  const textNow = () => {
    const [now, orders, seen] = [currentTime(), isForGuests() ? [] : listOrders(), readSeen()];
    changes = orders
      .filter((order) => isAwaited(order, now) && !seen.includes(order.id))
      .map((order) => ({ id: order.id, text: newNumber(order, orders) }))
      .filter(({ text }) => text !== "");
    return changes.length > 0 ? `${note} ${changes.map(({ text }) => text).join("; ")}.` : "";
  };
  let known: string[] = [];
  keepTelling(textNow, (before) => {
    const told = changes;
    // an order that is paid or changed has another amount, which is no news
    const isNews = told.some(({ id }) => !known.includes(id));
    known = told.map(({ id }) => id);
    // of a long line the end is cut off
    const work = () =>
      void showMessage([note, "", ...told.map(({ text }) => text)].join("\n"), "New numbers");
    return {
      renews: isNews ? undefined : before,
      // a ticket that did not come out has its button only on top
      isLast: true,
      action: told.length > 1 ? { label: "Show them", work } : undefined,
      dismissed: () => writeJson(key, [...readSeen(), ...told.map(({ id }) => id)].slice(-MOST_SEEN)),
    };
  });
}
