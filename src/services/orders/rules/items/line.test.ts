/*
 * Checks that a line costs and says the same wherever it is shown, and still does after being
 * written and read again. Most expectations come from a JSON file of cases; the tests below it
 * cover splitting and joining units, changing what is on a line, and the form sent to the cloud.
 */
import { expect, test } from "vitest";
import { moneyText, roundToCents, toCents } from "../../../../base/money";
import { addUnits, getCartItemLineTotal, isSameDish, readLine, takeUnits, withPath } from "./line";
import cases from "./line-cases.json";
import { lineTexts, type TextOptions } from "./line-texts";
import { toCloudItem, toOrderItem } from "./written-line";

type Language = NonNullable<TextOptions["language"]>;

/** As the order screen's cart shows them: a priced note ends in its price. */
const cart = (item: object) =>
  lineTexts(readLine(item)).map(({ kind, text, price }) =>
    kind === "note" && price > 0 ? `${text} ${moneyText(toCents(price))}` : text,
  );
const texts = (item: object, on: TextOptions["on"], language?: Language) =>
  lineTexts(readLine(item), { on, language }).map(({ text }) => text);

/** What a line costs and says, everywhere. */
function answersOf(item: object, answers: object) {
  // The second kitchen language is answered only where the case expects it, since an extra key
  // would fail the comparison.
  const line = readLine(item);
  return {
    quantity: line.quantity,
    unitPrice: roundToCents(line.unitPrice),
    total: getCartItemLineTotal(line) / 100,
    cart: cart(item),
    panel: texts(item, "screen"),
    paper: texts(item, "paper"),
    kitchen: texts(item, "kitchen"),
    ...("kitchenSecond" in answers && { kitchenSecond: texts(item, "kitchen", "second") }),
  };
}

test.each(cases.lines)("$name", ({ line: item, name, ...answers }) => {
  expect(answersOf(item, answers)).toEqual(answers);
  // written and read again it is the same line; only its total is kept to the cent
  const written = toOrderItem(readLine(item));
  // A total kept to the cent cannot give back a unit price such as 3.333 exactly, so a difference
  // below 0.05 passes. The total itself must still be equal.
  const unitPrice = expect.closeTo(answers.unitPrice, 1);
  expect(answersOf(written, answers)).toEqual({ ...answers, unitPrice });
  // Writing a second time must change nothing, or lines would drift with each save.
  expect(toOrderItem(readLine(written))).toEqual(written);
});

test.each(cases.pairs)("one dish: $name", ({ one, other, same }) => {
  const [a, b] = [readLine(one), readLine(other)];
  expect([isSameDish(a, b), isSameDish(b, a)]).toEqual([same, same]);
});

test("units that leave a line take along what it loses, and bring it back", () => {
  // One unit costs 3.333. Two left make 667 cents, so the one taken gets the remaining 333 rather
  // than a rounding of its own.
  const line = readLine({ itemId: "taco", name: "Taco", quantity: 3, totalPrice: 10 });
  const { taken, left } = takeUnits(line, 1);
  expect([taken, left, addUnits(left, taken)].map(getCartItemLineTotal)).toEqual([333, 667, 1000]);
  expect(isSameDish(taken, left)).toBe(true);
  // At 2.505 a unit, rounding both halves up would make 502 cents out of 501.
  const half = takeUnits(readLine({ quantity: 2, totalPrice: 5.01 }), 1);
  expect([half.taken, half.left].map(getCartItemLineTotal)).toEqual([250, 251]);
});

test("what stays on a line keeps its price there, and what comes brings its own", () => {
  const cheese = { id: "cheese", label: "Cheese", price: 2, count: 1 };
  // The stored total makes a unit 10, although dish and cheese add up to 12. Only the difference
  // between the parts is applied: bacon gives 11.5 a unit, and taking the cheese off gives 8.
  const line = readLine({ itemId: "burger", quantity: 2, basePrice: 10, totalPrice: 20, path: [cheese] });
  const bacon = { id: "bacon", label: "Bacon", price: 1.5, count: 1 };
  expect(getCartItemLineTotal(withPath(line, { path: [cheese, bacon] }))).toBe(2300);
  expect(getCartItemLineTotal(withPath(line, { path: [] }))).toBe(1600);
});

test("the cloud gets what the guest was told", () => {
  const size = { id: "choice:size:large", label: "Large", price: 1.25 };
  const line = readLine({
    lineId: "line_1",
    itemId: "tea",
    name: "Tea",
    basePrice: 3,
    path: [size],
    note: "hot",
  });
  // The price is that of the dish alone, with the choice beside it in pathPrices. The note is sent
  // twice, as a field and as the last path entry.
  expect(toCloudItem(line)).toMatchObject({
    lineId: "line_1",
    itemId: "tea",
    quantity: 1,
    price: 3,
    basePrice: 3,
    pathPrices: 1.25,
    note: "hot",
    path: [
      { id: "choice:size:large", price: 1.25 },
      { id: "__note__", label: "hot", fontScale: 90 },
    ],
  });
});
