import { messageOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { NO_ANSWER } from "../../../services/cloud/client";
import type { RestaurantContext } from "../../../services/identity/context";
import { brainEvents } from "../../../services/menu/events";
import { startAutoSync } from "../../../services/menu/sync";
import { updateLocalDisplayCounterFromCloud } from "../../../services/orders/display-counter";
import { retireDrafts } from "../../../services/orders/draft-retirement";
import { followTaxRate } from "../../../services/orders/tax-rate";
import { TodayOrdersStore } from "../../../services/orders/today";
import { TodayOrdersSync } from "../../../services/orders/today-sync";
import { subscribeBranchSettingsFromCloud } from "../../../services/printing/branch-settings";
import { startPrinting } from "../../../services/printing/thermal-printer";
import { getOrdersState, loadOrdersAgain, noteCloudState, showOrders } from "../orders";
import { runSteps } from "../start/steps";
import { followDays } from "./days";
import { keepSelection } from "./first-selection";
import { prewarmFrames, refreshM2IfBranchChanged } from "./frames";
import { publishHandles } from "./handles";
import { ShellLedger } from "./ledger";
import { hearScreens } from "./messages";

/**
 * Brings the shell to life for the branch that the device works for. Called once: for another account or branch the
 * page starts anew. The board shows what the device knows; nothing here waits for the cloud.
 */
export async function startBoot(context: RestaurantContext): Promise<void> {
  runSteps([
    startPrinting,
    () => subscribeBranchSettingsFromCloud(context.branch),
    () => followTaxRate(context.branch),
    startAutoSync,
    prewarmFrames,
    () => brainEvents.listen(({ event }) => event === "device_config_updated" && refreshM2IfBranchChanged()),
  ]);
  try {
    await startOrders(context);
  } catch (error) {
    console.error("[BOOT]", error);
    noteCloudState({ message: `Initialization error: ${messageOf(error)}. Please reload and retry.` });
  }
}

export async function startOrders(context: RestaurantContext): Promise<void> {
  const store = await TodayOrdersStore.open(context);
  keepSelection();
  showOrders(store);
  const ledger = ShellLedger.open(store).catch((error) => {
    console.error("[BOOT] The ledger cannot be kept on this device:", error);
    return undefined;
  });
  hearScreens(store, ledger);
  const sync = new TodayOrdersSync(store);
  followCloudState(store);
  loadOrdersAgain.fill(() => sync.follow());
  sync.start();
  followDays({ store, sync });
  setInterval(() => retireDrafts(store), 10 * SECOND);
  publishHandles({ store, sync }, await ledger);
}

const ANSWER_LIMIT = 10 * SECOND;

function followCloudState(store: TodayOrdersStore): void {
  const wait = () => {
    noteCloudState("asked");
    setTimeout(() => {
      if (getOrdersState() === "loading") noteCloudState({ message: NO_ANSWER });
    }, ANSWER_LIMIT);
  };
  const waitForNewDay = ({ detail }: WindowEventMap["ps:v2:today-store"]) => {
    if (detail.event === "day_rollover") wait();
  };
  addEventListener("ps:v2:today-store", waitForNewDay);
  addEventListener("ps:v2:today-sync", ({ detail }) => {
    if (detail.event === "up_to_date" || detail.event === "local_only") noteCloudState("upToDate");
    if (detail.event === "local_only") removeEventListener("ps:v2:today-store", waitForNewDay);
    if (detail.event === "cloud_applied") updateLocalDisplayCounterFromCloud(store.listForRender());
    if (detail.event === "snapshot_failed") {
      const [indexUrl] = /https:\/\/[^\s"]+/.exec(detail.message) ?? [];
      noteCloudState({ message: `Error loading orders: ${detail.message}`, indexUrl });
    }
  });
  wait();
}
