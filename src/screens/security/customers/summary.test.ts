/*
 * Checks that tickets are gathered into orders and orders into customers, and that the customers
 * are then searched and sorted. Both tests start from the same `ORDERS`, of which three customers
 * remain. Their sequence matters, as the first name found for a phone number is kept.
 */
import { expect, test } from "vitest";
import { findCustomers, summarizeCustomers } from "./summary";

const order = (id: string, fields: Record<string, unknown>) => ({ id, fields });

const ORDERS = [
  order("a", {
    customerPhone: "(207) 555-01 42",
    orderNumber: "20260301-007",
    total: 10.1,
    paymentStatus: "Paid",
  }),
  order("b", {
    parentOrderNumber: "#20260301-007",
    phone: "2075550142",
    name: "Amira",
    total: 5,
    status: "paid",
  }),
  order("c", {
    customerPhoneNormalized: "2075550142",
    orderNumber: "20260301-007-A",
    total: 0.2,
    paymentStatus: "paid",
  }),
  order("d", {
    customerPhone: "207-555-0142",
    displayNumber: 12,
    total: 4,
    paymentStatus: "paid",
    cancelledAt: 1,
  }),
  order("e", { customerPhone: "ask Zoë", customerName: "Zoë", noshow: true }),
  order("f", { customerPhone: " ", customerName: "Nobody" }),
  order("g", { customerPhone: "+1 555", orderStatus: "Voided", total: -3, paymentStatus: "paid" }),
  // it was split into a and c
  order("i", { customerPhone: "2075550142", orderNumber: "20260301-007", isSplitParent: true }),
  order("h", { customerPhone: "+1555", orderId: "g", customerName: "amir" }),
];

test("tickets become orders, and orders customers", () => {
  const figures = summarizeCustomers(ORDERS).map(
    ({ phone, name, ordersCount, ticketsCount, cancelOrdersCount, totalPaid }) => [
      phone,
      name,
      ordersCount,
      ticketsCount,
      cancelOrdersCount,
      totalPaid,
    ],
  );
  // The first row has a, b, c and d: the first three share a number, so 4 tickets are 2 orders.
  // Its 1430 cents are 1010 + 20 + 400, without b, which has no `paymentStatus`. The -3 of g
  // counts as 0.
  expect(figures).toEqual([
    ["(207) 555-01 42", "Amira", 2, 4, 1, 1430],
    ["ask Zoë", "Zoë", 1, 1, 1, 0],
    ["+1 555", "amir", 1, 2, 1, 0],
  ]);
});

// Zoë and amir tie at 0 paid and one order, so they keep their sequence.
test.each([
  ["", "paid", "desc", "Amira Zoë amir"],
  ["", "name", "asc", "amir Amira Zoë"],
  ["", "tickets", "asc", "Zoë amir Amira"],
  [" AMI ", "name", "desc", "Amira amir"],
  ["555", "orders", "desc", "Amira amir"],
] as const)("search %o by %s %s", (search, key, direction, names) => {
  const found = findCustomers(summarizeCustomers(ORDERS), search, { key, direction });
  expect(found.map(({ name }) => name).join(" ")).toBe(names);
});
