/*
 * Checks by worked numbers that hand-placed cards and typed sizes are rounded to even percents,
 * kept inside the page and stored once.
 */
import { expect, test } from "vitest";
import { parseCardSize, placeCard, withSize } from "./card-places";

test("a card that is put somewhere keeps its place in one form only, on even percents inside the page", () => {
  const old = { positionPct: { left: 5 }, widthPct: 20, style: { titleColor: "red", width: "20%" } };
  // 33 / 2 is 16.5, which rounds to 17 and gives 34; -3 and 101 are rounded first and then clamped
  // to 0 and 100.
  const card = placeCard({ id: "tea", ...old }, { left: 33, right: 33.4, top: -3, bottom: 101 });
  const position = { left: 34, right: 34, top: 0, bottom: 100 };
  expect(card).toEqual({ id: "tea", position, style: { titleColor: "red" } });
});

test.each([
  ["20%*35%", 20, 36],
  ["21 x 35.4", 22, 36],
  ["1×99", 2, 98],
  ["", undefined, undefined],
  ["twenty", undefined, undefined],
  ["20*35*2", undefined, undefined],
])('a size typed as "%s"', (text, widthPct, heightPct) => {
  // Without a width `&&` yields undefined, so those rows expect no size at all.
  expect(parseCardSize(text)).toEqual(widthPct && { widthPct, heightPct });
});

test("a card at the edge moves in when it gets larger", () => {
  const place = withSize({ left: 90, right: 0, top: 10, bottom: 80 }, { widthPct: 20, heightPct: 30 });
  expect(place).toEqual({ left: 80, right: 0, top: 10, bottom: 60 });
});
