import { MINUTE, SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import type { RestaurantContext } from "../identity/context";
import { updateLocalDisplayCounterFromCloud } from "../orders/display-counter";
import { takeOverDrafts } from "../orders/older-drafts";
import { readResolvedOrder } from "../orders/resolves";
import { followTaxRate } from "../orders/tax-rate";
import { TodayOrdersStore } from "../orders/today";
import { TodayOrdersSync } from "../orders/today-sync";
import { journalRead, recoverUnsentWork } from "../outbox/journal";
import { takeOverOlderWork } from "../outbox/older-program";
import { forgetOutdatedPins } from "../permissions/outdated-pins";
import { sendQueuedWork } from "../sign-in/queues";
import { followCloudState } from "./cloud-state";
import { type DayWork, followDays } from "./days";
import { startNotices } from "./notices/start";
import { initPanelWarningBanner } from "./notices/warning-banner";
import { warnOfWrongClock } from "./notices/wrong-clock";
import { loadOrdersAgain, showOrders } from "./orders";
import type { CounterPage } from "./page";

/**
 * Makes a page a counter, once it is known for whom it works: it has today's orders, sends what any screen of the device
 * has left for the cloud, and tells whoever stands there what has become of it. Nothing here waits for the cloud.
 */
export async function startCounter(context: RestaurantContext, page: CounterPage): Promise<DayWork> {
  initPanelWarningBanner(page.notices);
  warnOfWrongClock();
  // for technicians: nobody at the counter waits for it
  import("./dead-tasks").then(({ followDeadTasks }) => followDeadTasks(), console.error);
  if (!page.isLocalOnly) followTaxRate(context.branch);
  await recoverUnsentWork().catch((error) =>
    console.error("[COUNTER] What was taken right before a power cut cannot be found:", error),
  );
  takeOverOlderWork((id) => readResolvedOrder(id) !== undefined);
  const store = await TodayOrdersStore.open(context);
  // the counter may have been lost with the power, and no two guests get one number
  updateLocalDisplayCounterFromCloud(store.listForRender());
  showOrders(store);
  // else an order could set out as it was before its last change, which the device has still to find
  withLimit(journalRead, 20 * SECOND).then(sendQueuedWork, sendQueuedWork);
  startNotices(page);
  if (!page.isLocalOnly) {
    forgetOutdatedPins();
    // who was dismissed today may stand here in the next outage
    setInterval(() => forgetOutdatedPins(), MINUTE);
  }
  const sync = new TodayOrdersSync(store);
  followCloudState(store);
  loadOrdersAgain.fill(() => sync.follow());
  sync.start();
  followDays({ store, sync });
  takeOverDrafts(store);
  return { store, sync };
}
