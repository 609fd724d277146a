/*
 * Checks the warning shown before payment, from stock marks in localStorage to the finished
 * sentence. The account is prepared first because the marks are read for its branch, MAIN.
 */
import { expect, test } from "vitest";
import { prepareAccount } from "../identity/context";
import { HELD_BACK } from "../orders/rules/state";
import { soldOutSinceText } from "./sold-out-since";

test("who takes a guest's money hears what has run out of an order that nobody cooks yet", () => {
  prepareAccount({ uid: "owner", branch: "MAIN", branchCodes: ["MAIN"], record: {}, restaurant: "" });
  const mark = (label: string) => ({ [label]: { label, active: true } });
  const marks = {
    outOfStockByItem: { ...mark("Brownie"), ...mark("slaw"), ...mark("Soup"), ...mark("Tea") },
    prepOutOfStockByPrep: mark("wings"),
  };
  localStorage.setItem("ps:oos:all:v1:MAIN", JSON.stringify(marks));
  // The brownie is found by name, the box by the slaw in its choice id, though it is reported by
  // its label without "(x2)", and the basket by its wings. The voided soup is skipped, and the
  // marked tea belongs to a ticket that is not held back.
  const items = [
    { itemId: "brownie_of_this_menu", name: "Brownie" },
    { itemId: "box", name: "Box", path: [{ id: "choice:sides:slaw", label: "Coleslaw (x2)", count: 2 }] },
    { itemId: "basket", name: "Basket", prep: "6 wings, 1 fries" },
    { itemId: "soup", name: "Soup", voided: true },
    { itemId: "cola", name: "Cola" },
  ];
  const order = { ...HELD_BACK, items };
  expect(soldOutSinceText([order, { items: [{ itemId: "tea", name: "Tea" }] }])).toBe(
    "Sold out since it was ordered: Brownie, Coleslaw and Basket. Edit the order before it is paid.",
  );
  expect(soldOutSinceText([{ ...order, sentToKitchen: true }])).toBe("");
});
