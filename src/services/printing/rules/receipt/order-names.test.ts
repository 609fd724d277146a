/*
 * Runs orderNames over a table of orders and compares label, type and provider at once, so a
 * change to one fallback also shows up in the other two names.
 */
import { expect, test } from "vitest";
import type { PrintedOrder } from "../order";
import { orderNames } from "./order-names";

// The columns are title, order, label, type and provider; a row without the last expects an empty
// provider.
test.each<[string, PrintedOrder, string, string, string?]>([
  ["the daily number alone", { orderNumber: "20260118-001", orderType: "walkin" }, "#1", "Walk In"],
  ["with its suffix", { orderNumber: "20260118-001-A", orderType: "dine-in" }, "#1-A", "Dine In"],
  ["merged orders keep both", { orderNumber: "001+002", type: "catering" }, "#001+002", "Catering"],
  ["the number that staff call out wins", { displayNumber: "A7", orderDaySeq: 12 }, "#A7", ""],
  ["a local order has the day's counter", { orderDaySeq: 12.7, id: "loc_1" }, "#12", ""],
  ["or the end of its id", { id: "loc_1768_ab12cd" }, "#ab12cd", ""],
  ["from the website", { orderDaySeq: 3, source: "website", orderType: "delivery" }, "#3", "Online"],
  ["picked up all the same", { orderDaySeq: 3, source: "website", orderType: "pickup" }, "#3", "Pickup"],
  [
    "from a delivery service",
    { displayNumber: "A1B2C3D4", source: "DoorDash", orderType: "delivery", customerName: "Ann" },
    "#3D4",
    "Delivery",
    "DoorDash Delivery",
  ],
  [
    "a courier asks for the guest by name when only the service's id is known",
    { displayNumber: "31", providerOrderId: "x", customerName: "Ann (G)" },
    "Ann",
    "",
  ],
])("%s", (_, order, label, type, provider = "") => {
  // With kitchenColumns off, only a provider makes the number lead. That is why the last row,
  // which has a providerOrderId but no provider name, expects "Ann" and not "#31".
  expect(orderNames(order, { kitchenColumns: false, withType: true })).toEqual({ label, type, provider });
});
