import { SECOND } from "../../../base/time";
import { NO_ANSWER } from "../../../services/cloud/client";
import { followDays } from "../../../services/counter/days";
import { tellOfDeadDatabase } from "../../../services/counter/notices/dead-database";
import { tellOfLateOrders } from "../../../services/counter/notices/late-orders";
import { tellOfPriceMismatches } from "../../../services/counter/notices/price-mismatch";
import { tellOfRefusedEdits } from "../../../services/counter/notices/refused-edits";
import { tellOfRefusedVoids } from "../../../services/counter/notices/refused-voids";
import { tellOfRefusedWork } from "../../../services/counter/notices/refused-work";
import { tellOfWaitingPayouts } from "../../../services/counter/notices/waiting-payouts";
import {
  getOrdersState,
  loadOrdersAgain,
  noteCloudState,
  showOrders,
} from "../../../services/counter/orders";
import type { RestaurantContext } from "../../../services/identity/context";
import { updateLocalDisplayCounterFromCloud } from "../../../services/orders/display-counter";
import { retireDrafts } from "../../../services/orders/draft-retirement";
import { TodayOrdersStore } from "../../../services/orders/today";
import { TodayOrdersSync } from "../../../services/orders/today-sync";
import { recoverUnsentWork } from "../../../services/outbox/journal";
import { sendQueuedWork } from "../../../services/sign-in/queues";
import { editOrder } from "../panel/hooks";
import { getSelectedOrder, selectionChanged } from "../selection";
import { keepSelection } from "./first-selection";
import { publishHandles } from "./handles";
import { ShellLedger } from "./ledger";
import { hearScreens } from "./messages";

/** Joins what the device, its screens and the cloud know of today's orders. It needs no page around it. */
export async function startOrders(context: RestaurantContext): Promise<void> {
  await recoverUnsentWork().catch((error) =>
    console.error("[BOOT] What was taken right before a power cut cannot be found:", error),
  );
  const store = await TodayOrdersStore.open(context);
  // the counter may have been lost with the power, and no two guests get one number
  updateLocalDisplayCounterFromCloud(store.listForRender());
  keepSelection();
  showOrders(store);
  const ledger = ShellLedger.open(store).catch((error) => {
    console.error("[BOOT] The ledger cannot be kept on this device:", error);
    return undefined;
  });
  hearScreens(store, ledger);
  sendQueuedWork();
  tellOfPriceMismatches();
  tellOfRefusedVoids();
  const page = { selection: { getOrder: getSelectedOrder, changed: selectionChanged }, editOrder };
  tellOfRefusedEdits(page);
  tellOfRefusedWork(page);
  tellOfWaitingPayouts();
  tellOfLateOrders();
  tellOfDeadDatabase();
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
