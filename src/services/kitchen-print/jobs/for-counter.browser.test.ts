import { doc, getDoc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { MINUTE } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { signInForTest } from "../../cloud/test-cloud";
import { startPanelPrintJobs, type TicketTrouble, ticketTroubles } from "./for-counter";

test("a ticket that failed before the till was loaded anew can still be printed again", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch, deviceId: "till" });
  const job = doc(branchCollection("printJobs"), "failed");
  await setDoc(job, {
    kind: "kitchen_ticket",
    status: "error",
    error: "Out of paper",
    profileId: "kv2_grill",
    targetDeviceId: "till",
    orderId: "1",
    orderNumber: "20260118-012",
    orderPayload: { items: [{ name: "Burger" }] },
    requestedAt: new Date(Date.now() - 2 * MINUTE),
  });
  let told: TicketTrouble | undefined;
  const end = ticketTroubles.listen((trouble) => {
    if (trouble.sentence !== undefined) told = trouble;
  });
  const stop = startPanelPrintJobs(branch);
  await expect.poll(() => told?.printAgain, { timeout: 25_000 }).toBeDefined();
  expect(told!.order).toBe("12");
  await told!.printAgain!();
  await expect.poll(async () => (await getDoc(job)).get("attempts"), { timeout: 10_000 }).toBe(1);
  stop();
  end();
}, 40_000);
