/*
 * Checks the rules for cart lines without a screen or storage. Lines are made from two small order
 * items, either by openLines, as those of an order, or by `dish`, as fresh taps; the rules then
 * turn them into new arrays, which are mostly compared as short texts. The amounts are chosen so
 * that a lost cent would be seen.
 */
import { expect, test } from "vitest";
import { DAY } from "../../../base/time";
import { getCartItemLineTotal, readLine } from "../../orders/rules/items/line";
import type { OrderItem } from "../../orders/rules/order-document";
import {
  addLine,
  type CartLine,
  type CartMode,
  isLocked,
  modeOfOrder,
  noteLine,
  openLines,
  orderItemsOf,
  replaceLine,
  separateUnits,
  setNote,
  takeAway,
} from "./lines";

/**
 * 10 does not divide by 3, so units differ by a cent: one taken off is 3.33 and 6.67 is left.
 */
const soup: OrderItem = { lineId: "1", itemId: "soup", name: "Soup", quantity: 3, totalPrice: 10 };
const tea: OrderItem = { lineId: "2", itemId: "tea", name: "Tea", quantity: 1, totalPrice: 2 };

/** As tapped on the menu. */
function dish(item: OrderItem): CartLine {
  // Without `stored` the line counts as new: addLine joins equal dishes only on such lines.
  const { stored, ...line } = readLine(item);
  return line;
}

/**
 * Quantity, name and total in cents, in brackets if voided: "2 Soup 667" is two soups for 6.67.
 */
const shown = (lines: readonly CartLine[]) =>
  lines.map((line) => {
    const text = `${line.quantity} ${line.name} ${getCartItemLineTotal(line)}`;
    return line.voided ? `(${text})` : text;
  });

type Step = [what: "less" | "all", lineId: string];

// Units voided one after the other gather on one line at the end. With the last unit the soup's
// own line becomes the voided one and takes them in, so "(3 Soup 0)" stands in the first place
// again.
test.each<[string, CartMode, Step[], string[]]>([
  [
    "a new order loses them",
    "remove",
    [
      ["less", "1"],
      ["all", "2"],
    ],
    ["2 Soup 667"],
  ],
  [
    "units of an order in the cloud",
    "void",
    [
      ["less", "1"],
      ["less", "1"],
    ],
    ["1 Soup 333", "1 Tea 200", "(2 Soup 0)"],
  ],
  [
    "all of a line, one by one",
    "void",
    [
      ["less", "1"],
      ["less", "1"],
      ["less", "1"],
    ],
    ["(3 Soup 0)", "1 Tea 200"],
  ],
  [
    "all of a line at once, and again",
    "void",
    [
      ["all", "1"],
      ["less", "1"],
    ],
    ["(3 Soup 0)", "1 Tea 200"],
  ],
  ["what was added after a payment", "changeAdded", [["all", "2"]], ["3 Soup 1000", "(1 Tea 0)"]],
])("taken away: %s", (_, mode, steps, lines) => {
  let cart = openLines([soup, tea], mode);
  // 99 is more than a line here has, and takes all of it. Taking from a line that is already
  // voided changes nothing.
  for (const [what, lineId] of steps) cart = takeAway(cart, lineId, what === "less" ? 1 : 99, mode);
  expect(shown(cart)).toEqual(lines);
  const ids = cart.map(({ lineId }) => lineId);
  expect(new Set(ids).size).toBe(ids.length);
});

test("an order's lines are voided while nothing is paid or the kitchen has not begun, and locked afterwards", () => {
  const items = [soup, { ...tea, addedAfterPayment: true }];
  const later = { scheduledFor: Date.now() + DAY };
  // The items cost 12 together. With 5 paid, 7 is due and the tea added later can still be
  // changed; with 12 paid nothing is due and both are locked. A time tomorrow keeps the order open
  // in spite of a payment.
  const orders = [
    {},
    { amountPaid: 5, ...later },
    { amountPaid: 5 },
    { amountPaid: 12, paymentStatus: "paid" },
    // cooked before it got that time, or paid at a service that hears of no change
    { amountPaid: 12, ...later, hadBegun: true },
    { amountPaid: 12, ...later, source: "OrderOut" },
  ];
  const found = orders.map((paid) => {
    // The time is passed on purpose: without it the first payment would lock the order scheduled
    // for tomorrow too.
    const mode = modeOfOrder({ items, total: 12, ...paid }, Date.now());
    return [mode, ...openLines(items, mode).map((line) => isLocked(line, mode))];
  });
  expect(found).toEqual([
    ["void", false, false],
    ["void", false, false],
    ["changeAdded", true, false],
    ["addOnly", true, true],
    ["addOnly", true, true],
    ["addOnly", true, true],
  ]);
});

test("an order gets back what it had of a voided line, to the cent", () => {
  const why = { voidReason: "cold", voidedBy: "Ann" };
  // The voided unit is listed last, after the tea that is skipped here. 6.67 and 3.33 make the 10
  // of before.
  const [left, , voided] = orderItemsOf(takeAway(openLines([soup, tea], "void"), "1", 1, "void", why)).items;
  expect(left).toMatchObject({ lineId: "1", quantity: 2, totalPrice: 6.67 });
  expect(voided).toMatchObject({ voidsLineId: "1", voided: true, cancelledQty: 1, totalPrice: 3.33, ...why });
  // what was voided before this edit stays apart
  const again = openLines([left!, voided!], "void");
  // 667 cents do not halve: the unit taken now has 333, the one that stays 334.
  expect(shown(takeAway(again, "1", 1, "void"))).toEqual(["1 Soup 334", "(1 Soup 0)", "(1 Soup 0)"]);
});

test.each<[string, CartLine[], string[]]>([
  ["the same again", [dish(tea)], ["2 Tea 400"]],
  ["with something on it", [dish({ ...tea, path: ["Milk"] })], ["1 Tea 200", "1 Tea 200"]],
  ["beside one that the order has", openLines([tea], "void"), ["1 Tea 200", "1 Tea 200"]],
  ["beside a voided one", [{ ...dish(tea), voided: true }], ["(1 Tea 0)", "1 Tea 200"]],
])("a tap on tea: %s", (_, lines, after) => {
  // An id of its own shows which line took the tap: "2" if it joined the tea, "new" if it was put
  // at the end.
  const tapped = { ...dish(tea), lineId: "new" };
  const { lines: cart, lineId } = addLine(lines, tapped);
  expect(shown(cart)).toEqual(after);
  expect(cart.at(-1)?.lineId).toBe(lineId);
});

test("what is chosen after a second tap belongs to that unit alone", () => {
  // One of three units moves to a line right behind the others, and the id returned is that of the
  // new line. Renaming it therefore leaves the other two alone.
  const { lines, lineId } = separateUnits([dish(soup)], "1", 1);
  const chosen = lines.find((line) => line.lineId === lineId)!;
  expect(shown(replaceLine(lines, { ...chosen, name: "Hot soup" }))).toEqual([
    "2 Soup 667",
    "1 Hot soup 333",
  ]);
});

test("notes: on a line, by themselves, and those of the order that no line says", () => {
  // 0.50 for each of 3 soups adds 1.50, which makes 1150.
  const noted = setNote([dish(soup), noteLine("candle", 2)], "1", "Note: hot", 0.5);
  expect(shown(noted)).toEqual(["3 Soup 1150", "1 candle 200"]);
  // The order's note repeats the candle, with another capital; only what no line says is left.
  expect(orderItemsOf(noted, "Candle\nhurry").notes).toBe("hurry");
  // With an empty text the price passed along does not count.
  expect(shown(setNote(noted, "1", "", 0.5))).toEqual(["3 Soup 1000", "1 candle 200"]);
  const candle = noted[1]!.lineId;
  expect(shown(setNote(noted, candle, "2 candles", 3))).toEqual(["3 Soup 1150", "1 2 candles 300"]);
  // A note by itself has nothing left without its text, so the line goes; a dish would stay.
  expect(shown(setNote(noted, candle, " ", 0))).toEqual(["3 Soup 1150"]);
});
