/*
 * Checks the numbers by which staff and guests know an order. Sequences are turned into counter
 * numbers and back, then rows of sample orders show which of them count among a day's numbers and
 * what each is called. The last test turns one moment into day keys.
 */
import { expect, test } from "vitest";
import {
  dayKeyIn,
  getDisplayNumber,
  panelDisplayNumber,
  panelSequenceOf,
  psIsPanelDisplaySlotOrder,
  psParsePanelDisplaySequence,
} from "./numbers";
import type { OrderDoc } from "./order-document";
import type { OrderRow } from "./order-row";

test("the counter's numbers go on with letters, and are read back", () => {
  // Each stands at an edge: 99 is the last plain number, 100 starts A, and 2673 is 27 × 99, the
  // last with a letter.
  const sequences = [1, 99, 100, 106, 198, 199, 2673];
  const numbers = sequences.map(panelDisplayNumber);
  expect(numbers).toEqual(["1", "99", "A1", "A7", "A99", "B1", "Z99"]);
  expect(numbers.map(psParsePanelDisplaySequence)).toEqual(sequences);
  // "100" fits the pattern but is over 99; "AB1" has two letters.
  expect(["#a7", "100", "0", "AB1", ""].map(psParsePanelDisplaySequence)).toEqual([106, 0, 0, 0, 0]);
});

test.each([
  [{ displaySlot: "other", source: "register" }, false],
  [{ source: "new_panel" }, true],
  [{ source: "zel-kiosk" }, false],
  [{ source: "online" }, false],
  [{ displayNumber: "104" }, false],
  [{ displayNumber: "007" }, true],
  [{}, true],
])("numbered at the front counter: %o is %s", (order, isPanel) => {
  expect(psIsPanelDisplaySlotOrder(order)).toBe(isPanel);
});

test.each<[string, OrderRow, number]>([
  ["an unsent order past 99", { id: "loc_1", displayNumber: "116" }, 116],
  ["its copy from the cloud", { id: "K1", displayNumber: "116", slotDaySeq: 116, displaySlot: "panel" }, 116],
  ["a kiosk's order", { id: "K2", displayNumber: "116", source: "kiosk" }, 0],
  ["yesterday's", { id: "loc_2", displayNumber: "116", createdAtClient: new Date(2026, 0, 17).getTime() }, 0],
  [
    "yesterday's, sent this morning",
    { id: "K3", displayNumber: "52", createdAtClient: new Date(2026, 0, 17).getTime() },
    0,
  ],
])("%s counts among the day's numbers", (_, order, sequence) => {
  const createdAtClient = new Date(2026, 0, 18, 12).getTime();
  // The order is spread last, so yesterday's rows keep their own time.
  expect(panelSequenceOf({ createdAtClient, ...order }, "20260118")).toBe(sequence);
});

// A day sequence of 0 counts as missing, and an `orderId` equal to `id` is passed over for the
// id's last six characters.
test.each<[OrderDoc, string]>([
  [{ displayNumber: " 12 ", orderDaySeq: 7 }, "12"],
  [{ orderDaySeq: 7, subId: "main" }, "7-main"],
  [{ orderDaySeq: 0, orderNumber: "20260118-045" }, "45"],
  [{ orderNumber: "20260118-001+20260118-002-A" }, "1+2-A"],
  [{ orderNumber: "1059-R069" }, "1059-R069"],
  [{ id: "loc_1768_ab12cd", orderId: "loc_1768_ab12cd" as OrderDoc["orderId"] }, "ab12cd"],
])("%o is called %s", (order, number) => {
  expect(getDisplayNumber(order)).toBe(number);
});

test("the day is the branch's own", () => {
  // 22:30 the evening before in New York, 12:30 in Tokyo.
  const time = Date.UTC(2026, 0, 18, 3, 30);
  expect(["America/New_York", "Asia/Tokyo"].map((zone) => dayKeyIn(time, zone))).toEqual([
    "20260117",
    "20260118",
  ]);
  // `Intl` throws for an unknown zone, so the machine's own decides between the two days.
  expect(dayKeyIn(time, "Nowhere/Land")).toMatch(/^2026011[78]$/);
});
