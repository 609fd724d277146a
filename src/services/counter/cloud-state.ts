/*
 * Keeps the state of today's orders in step with what their sync reports. Each wait notes that the
 * cloud was asked and gives it ten seconds; events of the sync then replace this by up to date or
 * by a message. A new day begins another wait, until a `local_only` event ends that.
 */
import { SECOND } from "../../base/time";
import { NO_ANSWER } from "../cloud/client";
import { updateLocalDisplayCounterFromCloud } from "../orders/display-counter";
import type { TodayOrdersStore } from "../orders/today";
import { getTodaysState, noteCloudState } from "./orders";

const ANSWER_LIMIT = 10 * SECOND;
const UNREADABLE =
  "Today's orders cannot be read from the cloud. It is tried again by itself. If this stays, call support.";

/** Tells everything that shows today's orders whether these are all there are. */
export function followCloudState(store: TodayOrdersStore): void {
  const wait = () => {
    noteCloudState("asked");
    setTimeout(() => {
      // The timer is not cancelled by an answer, so it must look again before it complains.
      if (getTodaysState() === "loading") noteCloudState({ message: NO_ANSWER });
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
      // Without a link in the message, `indexUrl` stays undefined.
      const [indexUrl] = /https:\/\/[^\s"]+/.exec(detail.message) ?? [];
      console.error("[ORDERS] Today's orders cannot be read:", detail.message);
      noteCloudState({ message: UNREADABLE, indexUrl });
    }
  });
  wait();
}
