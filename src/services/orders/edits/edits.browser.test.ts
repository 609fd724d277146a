import { type DocumentData, getDoc, getDocs, setDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { branchCollection } from "../../cloud/branch";
import { signInForTest } from "../../cloud/test-cloud";
import { getDisplayNumber } from "../rules/numbers";
import type { OrderItem } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";
import { removeOrderItemInline, voidOrderItemInline } from "./items";
import { cancelItemAfterKitchen, createCancelAfterKitchenTicket, deleteOrderGroup } from "./tickets";
import { getOrderRef } from "./writer";

let bossPin: string;

beforeAll(async () => {
  const restaurant = await signInForTest();
  bossPin = restaurant.bossPin;
  Object.assign(localStorage, { restaurantUid: restaurant.uid, restaurantBranch: restaurant.branch });
});

const soup: OrderItem = {
  lineId: "1",
  itemId: "soup",
  name: "Soup",
  quantity: 3,
  totalPrice: 9,
  sentToKitchen: true,
};
const tea: OrderItem = { lineId: "2", itemId: "tea", name: "Tea", quantity: 1, totalPrice: 2 };

async function order(id: string, fields: object = {}): Promise<OrderRow> {
  const stored = { orderNumber: `20260118-${id}`, items: [soup, tea], taxRate: 10, total: 12.1, ...fields };
  await setDoc(getOrderRef(id), stored);
  return { id, ...stored };
}
const read = async (id: string) => (await getDoc(getOrderRef(id))).data()!;
const ticketsOf = async (id: string): Promise<DocumentData[]> =>
  (await getDocs(branchCollection("orders"))).docs
    .map((document) => document.data())
    .filter(({ orderId }) => orderId === id);

test("a voided line leaves the order its discount and its fee", async () => {
  const fee = { id: "fee_1", name: "Service", type: "fixed", value: 0.5, amount: 0.5 };
  const before = await order("void", { discountType: "percent", discountValue: 50, serviceFees: [fee] });
  // the screen has not heard yet that the other line has grown
  await order("void", { ...before, items: [soup, { ...tea, quantity: 2, totalPrice: 4 }] });
  const voidSoup = async (answer: () => Promise<void>) => {
    const voiding = voidOrderItemInline(before, 0);
    await expect.element(page.getByRole("dialog")).toBeVisible();
    await answer();
    return voiding;
  };
  const enterPin = () => userEvent.keyboard(`${bossPin}{Enter}`);
  expect(await voidSoup(() => page.getByRole("button", { name: "Cancel" }).click())).toBeUndefined();
  expect((await read("void")).items[0]).toEqual(soup);
  expect(await voidSoup(enterPin)).toHaveLength(2);
  const after = await read("void");
  // somebody else was quicker
  expect(await voidSoup(enterPin)).toEqual(after.items);
  expect(after).toMatchObject({ subtotal: 4, tax: 0.2, total: 2.7, balanceDueCents: 270, hasVoids: true });
  expect(after.items[0]).toMatchObject({ voided: true, quantity: 0, cancelledQty: 3, voidedBy: "Boss" });
  await removeOrderItemInline(before, 0);
  expect(await read("void")).not.toHaveProperty("voidStatus");
});

test("what the kitchen takes back is never more than it had", async () => {
  const row = await order("cancel", { displayNumber: "A7" });
  const two = () => createCancelAfterKitchenTicket(row, soup, 2, "other");
  await Promise.all([two(), two()]);
  await expect(createCancelAfterKitchenTicket(row, soup, 1, "other")).rejects.toThrow("already");
  for (const item of [soup, tea]) expect(await cancelItemAfterKitchen("cancel", "main", item)).toBe(false);
  const tickets = (await ticketsOf("cancel")).map((ticket) => [
    ticket.subId,
    ticket.total,
    getDisplayNumber(ticket),
  ]);
  expect(tickets.sort()).toEqual([
    ["C1", -6, "A7"],
    ["C2", -3, "A7"],
  ]);
  // the guest does not pay for them either
  expect(await read("cancel")).toMatchObject({ total: 2.2, items: [{ voided: true }, { quantity: 1 }] });
});

test("a guest who never came takes along what was added, unless money was taken", async () => {
  await order("gone");
  await order("paid", { amountPaid: 1 });
  await setDoc(getOrderRef("added"), { type: "add_after_kitchen", parentOrderNumber: "20260118-gone" });
  await deleteOrderGroup("gone");
  for (const id of ["gone", "added"]) {
    expect(await read(id)).toMatchObject({
      orderStatus: "cancelled",
      hiddenInRegister: true,
      hiddenInKitchen: false,
    });
  }
  await expect(deleteOrderGroup("paid")).rejects.toThrow("already paid");
});
