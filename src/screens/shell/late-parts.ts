import { SECOND } from "../../base/time";
import { showToast } from "../../ui/overlays/toast";
import { showOrderDetails } from "./board/hooks";
import { openTodaysNet } from "./header/hooks";
import { checkCardPayments, discountOrder, mergeOrders, removeDiscount, splitOrder } from "./panel/hooks";

/** What is not needed at once loads when somebody opens it, so that the shell starts without it. */
const PARTS = {
  split: () => import("./panel/actions/split/split"),
  merge: () => import("./panel/actions/merge/merge"),
  discount: () => import("./panel/actions/discount"),
  check: () => import("./panel/actions/check"),
  details: () => import("./board/details/details"),
  net: () => import("./header/todays-net/todays-net"),
};

export function startLateParts(): void {
  splitOrder.fill(async (order) => (await PARTS.split()).openSplit(order));
  mergeOrders.fill(async () => (await PARTS.merge()).openMerge());
  discountOrder.fill(async (order) => (await PARTS.discount()).openDiscount(order));
  checkCardPayments.fill(async () => (await PARTS.check()).checkCardPayments());
  // the footer tells when one of these fails; nobody else waits for the others
  removeDiscount.fill((order) => tellFailure(PARTS.discount().then((part) => part.clearDiscount(order))));
  showOrderDetails.fill((order) => tellFailure(PARTS.details().then((part) => part.openOrderDetails(order))));
  openTodaysNet.fill(() => tellFailure(PARTS.net().then((part) => part.showTodaysNet())));
  // without the network they could not be loaded when somebody needs them
  setTimeout(() => {
    for (const load of Object.values(PARTS)) load().catch(console.warn);
  }, 10 * SECOND);
}

function tellFailure(work: Promise<unknown>): void {
  work.catch((error) => {
    console.error("[SHELL]", error);
    showToast("This could not be opened. Check the connection, then try again.", "error");
  });
}
