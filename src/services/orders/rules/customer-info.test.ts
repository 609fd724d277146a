/*
 * Reads stored guest fields in their various spellings and checks which missing detail is
 * reported, or that none is.
 */
import { expect, test } from "vitest";
import { readCustomerInfo, validateCustomerOrderInfo } from "./customer-info";

// Only the first gap is named, in the order name, phone, address: the empty "delevery" lacks all
// three and reports the name. An address of blanks counts as missing.
test.each([
  ["a walk-in without a name", {}, undefined],
  ["somebody who fetches the order", { orderType: "Pick-Up", name: "Ann" }, "Pickup requires phone number."],
  ["a delivery to nobody", { orderType: "delevery" }, "Delivery requires customer name."],
  ["a delivery without a number", { orderType: "delivery", name: "Ann" }, "Delivery requires phone number."],
  [
    "a delivery to nowhere",
    { orderType: "delivery", customerName: "Ann", customerPhone: "1", deliveryAddress: " " },
    "Delivery requires address.",
  ],
  [
    "a delivery, as an older screen has kept it",
    { orderType: "delivery", name: "Ann", phone: "1", address: "9 Pearl Street" },
    undefined,
  ],
  ["an order from the web", { orderType: "online" }, undefined],
])("what is missing for %s", (_, stored, missing) => {
  expect(validateCustomerOrderInfo(readCustomerInfo(stored))).toBe(missing);
});
