/*
 * Sends one refused edit through queue, cloud and banner. The order is paid in full in the cloud
 * and in the till's store before an edit that began from older items is queued and flushed. The
 * warning has to name what was not saved, and nothing twice.
 */
import { doc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { branchCollection } from "../../cloud/branch";
import { signInForTest } from "../../cloud/test-cloud";
import { getEditOutbox, queueEdit } from "../../orders/edits/send-edit";
import type { CloudOrderId, OrderItem } from "../../orders/rules/order-document";
import { TodayOrdersStore } from "../../orders/today";
import { showOrders } from "../orders";
import { tellOfRefusedEdits } from "./refused-edits";

test("two tills raise one dish and the order is paid: whoever was refused hears of that dish and the notes, too", async () => {
  const context = await signInForTest();
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const line = (name: string, quantity: number, note = ""): OrderItem => {
    return { lineId: name, name, quantity, note, totalPrice: 5 * quantity };
  };
  const id = "K1" as CloudOrderId;
  // The edit began at 2 Tea and wants 3, but the other till has already made it 3. Equal numbers
  // must not pass for a saved change.
  const startItems = [line("Soup", 1), line("Pie", 1), line("Tea", 2), line("Cake", 3)];
  const items = [line("Soup", 1), line("Pie", 1), line("Tea", 3), line("Cake", 3)];
  const order = {
    id,
    orderNumber: "44",
    total: 25,
    amountPaid: 25,
    items,
    savedEdits: [],
    createdAt: Date.now(),
  };
  await setDoc(doc(branchCollection("orders"), id), order);
  const store = await TodayOrdersStore.open(context);
  store.upsertFromCloudList([order]);
  showOrders(store);
  tellOfRefusedEdits({ notices: document.body });
  const said = { editedReason: "items_updated", editedSource: "m2_edit" };
  // Cake goes from 3 to 1, and the 2 taken off travel as a voided line that the order does not
  // have. The notice leaves that line out, as "1 Cake" tells it already.
  const off = { ...line("Cake", 2), lineId: "off", voided: true };
  const wanted = [line("Soup", 2), line("Pie", 1, "hot"), line("Tea", 3), line("Cake", 1), off];
  queueEdit({ orderId: id, startItems, items: wanted, ...said });
  await getEditOutbox().flush();
  // and of nothing twice
  await expect
    .poll(() => document.querySelector(".warning-banner")?.textContent)
    .toMatch(
      /It was: 2 Soup, hot on Pie, 1 Cake\. Tea was changed meanwhile: it is 3 now\. Not saved: 1 more\.(?! Not saved)/,
    );
});
