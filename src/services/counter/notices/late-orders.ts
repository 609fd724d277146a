import { currentTime } from "../../../base/clock";
import { readJson, writeJson } from "../../../base/store";
import { textOf } from "../../../base/text";
import { MINUTE, readTime, SECOND } from "../../../base/time";
import { showMessage } from "../../../ui/overlays/dialog";
import { isForGuests } from "../../devices/binding";
import { branchKey } from "../../identity/branch-key";
import { startOfCooking } from "../../kitchen-print/rules/to-cook";
import { orderNamesOf } from "../../outbox/rules/task";
import type { TaskOf } from "../../outbox/rules/work";
import { listEverywhere, listUnsent, QUEUES } from "../../outbox/tasks";
import { findOrder, listOrders } from "../orders";
import { newNumber, unknownToKitchen, unrecordedPayments } from "./late-orders-text";
import { showPanelWarningBanner } from "./warning-banner";

/** What a counter without the cloud has to do for its guests by hand, and what has become of their orders since. */
export function tellOfLateOrders(): void {
  const forKitchen = [QUEUES.checkout, QUEUES.orderEdits, QUEUES.voids] as const;
  // guests who wait for their food come first
  keepTelling(
    () =>
      unknownToKitchen(forKitchen.flatMap(listUnsent), currentTime(), isForLater) ||
      unrecordedPayments(
        // also for orders of other branches
        listEverywhere(QUEUES.payments, ({ isRefused }) => !isRefused),
        currentTime(),
      ),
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

/** Only those of the last minutes are asked for again. */
const MOST_TOLD = 100;

/** By then both guests wait for the same number, at whichever counter: each of them says so. */
function tellOfNewNumbers(): void {
  const key = branchKey("ps:newNumbersTold:v1");
  // whoever has dismissed it does not look for those guests again after a reload
  const known = new Set(readJson(key, (ids) => (Array.isArray(ids) ? ids.map(textOf) : undefined)));
  let changes: { text: string; at: number }[] = [];
  let takeAway = () => {};
  addEventListener("ps:v2:today-sync", ({ detail }) => {
    if (detail.event !== "cloud_applied" || isForGuests()) return;
    const now = currentTime();
    const orders = listOrders();
    const texts = orders
      .filter(({ id, createdAt }) => !known.has(id) && now - (readTime(createdAt) ?? 0) < 10 * MINUTE)
      .flatMap((order) => {
        const text = newNumber(order, orders);
        if (text !== "") known.add(order.id);
        return text || [];
      });
    if (texts.length === 0) return;
    writeJson(key, [...known].slice(-MOST_TOLD));
    // after an hour without the cloud they come by the dozen
    const others = changes.filter(({ at }) => now - at < MINUTE);
    changes = [...others, ...texts.map((text) => ({ text, at: now }))];
    const note = "Two counters had given out the same number: tell the guests.";
    const all = changes.map(({ text }) => text);
    // of a long line the end is cut off
    const work = () => void showMessage([note, "", ...all].join("\n"), "New numbers");
    const action = all.length > 1 ? { label: "Show them", work } : undefined;
    const before = takeAway;
    takeAway = showPanelWarningBanner(`${all.join("; ")}. ${note}`, { action });
    before();
  });
}
