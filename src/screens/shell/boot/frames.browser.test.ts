/*
 * Checks the addresses that the shell gives its two frames, then follows real frames from loading
 * ahead to a change of view. The view and branch come from localStorage, which is set anew before
 * each test.
 */
import { beforeEach, expect, test } from "vitest";
import { recoverUnsentWork } from "../../../services/outbox/journal";
import { orderScreenAddress, paymentScreenAddress, prewarmFrames, refreshM2IfBranchChanged } from "./frames";

beforeEach(() => {
  localStorage.clear();
  Object.assign(localStorage, {
    restaurantUid: "owner",
    restaurantBranch: "MAIN",
    "m2CurrentView:MAIN": "lunch",
  });
});

const SHELL = "shell=v2&local=1";
// A parameter that is already there keeps its place and is overwritten, so local=0 turns into
// local=1 ahead of shell; a view, branch or order named in the address wins over the shell's own.
test.each([
  [
    orderScreenAddress,
    "/m2.html?embedded=1",
    `/m2.html?embedded=1&${SHELL}&viewId=lunch&branchId=MAIN&window=shell`,
  ],
  [orderScreenAddress, "/m2.html?view=bar&branchId=B", `/m2.html?view=bar&branchId=B&${SHELL}&window=shell`],
  [paymentScreenAddress, "/payment.html?local=0", `/payment.html?local=1&shell=v2&orderId=K1`],
  [paymentScreenAddress, "/payment.html?orderId=K2", `/payment.html?orderId=K2&${SHELL}`],
])("%o opens %s for the shell", (addressFor, asked, address) => {
  expect(addressFor(asked, { id: "K1" })).toBe(address);
});

test("a frame is loaded ahead, and follows the view unless somebody works in it", async () => {
  localStorage.setItem("ps:v2:m2Prewarm", "1");
  document.body.innerHTML = `<div><iframe id="m2Frame"></iframe></div><iframe id="paymentFrame"></iframe>`;
  const [order, payment] = document.querySelectorAll("iframe") as unknown as [
    HTMLIFrameElement,
    HTMLIFrameElement,
  ];
  prewarmFrames();
  await expect.poll(() => payment.src).toContain("prewarm=1");
  // the order screen would read a cart that a power cut has taken back
  expect(order.src).toBe("");
  await recoverUnsentWork();
  // Read from the loaded document, since refreshM2IfBranchChanged also goes by that and does
  // nothing while the frame is blank.
  const placeOf = () => order.contentWindow!.location.search;
  await expect.poll(placeOf).toContain("viewId=lunch");
  localStorage.setItem("m2CurrentView:MAIN", "bar");
  order.parentElement!.className = "open";
  refreshM2IfBranchChanged();
  expect(order.src).toContain("viewId=lunch");
  // Nobody calls for a refresh here: the observer set while the overlay was open sees its class
  // change and makes up for it.
  order.parentElement!.className = "";
  await expect.poll(placeOf).toContain("viewId=bar");
});
