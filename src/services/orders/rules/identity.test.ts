/*
 * Checks when two rows count as one order, and how the order numbers and ids behind that decision
 * are read. The cases pair partial rows, built from a few shared fragments, with the expected
 * answer. A small lookup plays the part of what the device knows about local ids that have become
 * cloud orders.
 */
import { expect, test } from "vitest";
import { isSameOrder } from "./identity";
import { isLikelyLocalId, normalizeOrderNumber } from "./ids";

const at = (clock: string) => new Date(`2026-01-18T${clock}:00`).getTime();
/**
 * Both references lead to K7, so draft_3 and loc_9 match although neither row names the other.
 * Other references give undefined and leave the decision to later rules.
 */
const resolve = (reference: string) => ({ draft_3: "K7", loc_9: "K7" })[reference];

const taken = { id: "loc_1", clientOrderId: "loc_1" };
const early = { createdAt: at("08:00") };
const yesterday = { createdAt: at("08:00") - 86_400_000 };
/**
 * Both tickets carry the client id loc_1, which alone would make them one order. That is why split
 * siblings must be ruled out first.
 */
const ticket = { parentOrderNumber: "20260118-007", clientOrderId: "loc_1" };
const burger = { name: "Burger", quantity: 2, totalPrice: 17 };
const fries = { name: "Fries", quantity: 1, totalPrice: 1.5 };
/**
 * The dishes stand in the opposite order to the paid row, and 30 minutes lie between the two,
 * within the 90 that are allowed. At 08:30 the gap is 120 minutes and the match fails.
 */
const unpaid = { total: 18.5, items: [fries, burger], createdAt: at("10:00") };
const paid = { id: "K2", total: 18.5, items: [burger, fries], createdAt: at("10:30"), paymentStatus: "paid" };

// A client id on the local row stops the comparison of meals as soon as the other row has a cloud
// id or client id. Only the row reduced to its id gets as far as being matched with a paid one.
test.each<[string, object, object, boolean]>([
  ["taken here, back from the cloud", taken, { id: "K1", clientOrderId: "loc_1" }, true],
  ["an old row that has only its id", { id: "loc_1" }, { id: "K1", clientOrderId: "loc_1" }, true],
  ["the local order became it", { id: "draft_3" }, { id: "K7", clientOrderId: "client_3" }, true],
  ["two local ids became the same", { id: "draft_3" }, { id: "loc_9" }, true],
  ["one intent", { id: "loc_1", orderIntentKey: "i" }, { id: "K1", meta: { idempotencyKey: "i" } }, true],
  ["two in the cloud under one client id", { ...taken, id: "K1" }, { ...taken, id: "K2" }, false],
  [
    "two tickets of a split order",
    { ...ticket, id: "loc_1", subId: "A" },
    { ...ticket, id: "K1", suffix: "B" },
    false,
  ],
  [
    "one ticket, here and in the cloud",
    { ...ticket, id: "loc_1", subId: "A" },
    { ...ticket, id: "K1", suffix: "A" },
    true,
  ],
  [
    "two tills, both at number 12",
    { ...taken, ...early, displayNumber: "12" },
    { id: "K2", clientOrderId: "loc_2", ...early, displayNumber: "12" },
    false,
  ],
  ["two guests with one meal", { ...unpaid, ...taken }, { ...paid, clientOrderId: "loc_2" }, false],
  ["a guest here and one online with one meal", { ...unpaid, ...taken }, paid, false],
  ["an old row without links, paid since", { ...unpaid, id: "loc_1" }, paid, true],
  ["the same, both paid", { ...unpaid, id: "loc_1", paymentStatus: "paid" }, paid, false],
  ["the same, neither paid", { ...unpaid, id: "loc_1" }, { ...paid, paymentStatus: "pending" }, false],
  ["other dishes for the same money", { ...unpaid, id: "loc_1" }, { ...paid, items: [burger] }, false],
  [
    "another meal of one guest",
    { ...unpaid, id: "loc_1", customerPhone: "555" },
    { ...paid, total: 9, customerPhone: "555" },
    false,
  ],
  ["the same, two hours apart", { ...unpaid, id: "loc_1", createdAt: at("08:30") }, paid, false],
  [
    "only a number is known",
    { orderNumber: "#0012", ...early },
    { id: "K1", orderNumber: "20260118-012" },
    true,
  ],
  [
    "another one is called out by it",
    { orderNumber: "12", ...early },
    { id: "K1", orderNumber: "20260118-012", displayNumber: "9" },
    false,
  ],
  [
    "yesterday's number 12",
    { orderNumber: "12", ...yesterday },
    { id: "K1", displayNumber: "12", ...early },
    false,
  ],
])("%s", (_, one, other, same) => {
  // Some rules look from one row to the other, so the answer must not depend on which comes first.
  const answers = [isSameOrder(one, other, resolve), isSameOrder(other, one, resolve)];
  expect(answers).toEqual([same, same]);
});

test("numbers and ids in all the forms that orders carry", () => {
  // Only one suffix is understood after the counter, so "20260118-007-A-B" stays whole, date
  // included.
  const numbers = ["#20260118-007-b", "0042", "42-a", "000", "A-17", "20260118-007-A-B", "", undefined];
  expect(numbers.map(normalizeOrderNumber)).toEqual([
    "7-B",
    "42",
    "42-A",
    "0",
    "A-17",
    "20260118-007-A-B",
    "",
    "",
  ]);
  // The underscore belongs to the prefix, so "location1" is not local.
  const ids = ["loc_1", " Draft_2", "KV2_3", "client_4", "ord_5", "location1"];
  expect(ids.map(isLikelyLocalId)).toEqual([true, true, true, true, false, false]);
});
