/*
 * These tests draw carts into a real page with cartRows, click their buttons and compare the
 * lines, the rows and what is kept in localStorage. A cart writes later, through storeSoon, so
 * leavePage has to come before a look at localStorage or before a second Cart of the same name
 * that shall read it back. All tests share one document.body and one localStorage, so each has
 * cart names of its own.
 */
import { render } from "lit-html";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { openRecords } from "../../base/records";
import { recordOf } from "../../base/text";
import type { OrderItem } from "../orders/rules/order-document";
import { recoverUnsentWork } from "../outbox/journal";
import { Cart, forgetCarts } from "./cart";
import { addLine, noteLine, openLines, orderItemsOf, takeAway } from "./rules/lines";
import { cartRows, type RowOptions } from "./views/rows";

/**
 * Two units cost 9, so one is 4.50 with its bacon.
 */
const dish = (at: number): OrderItem => ({
  lineId: `line_${at}`,
  itemId: `dish_${at}`,
  name: `Dish ${at}`,
  quantity: 2,
  totalPrice: 9,
  path: [{ id: "a:b", label: "Bacon", price: 1, __src: "customization" }],
  note: "hot",
});

/** As before a reload. */
const leavePage = () => dispatchEvent(new PageTransitionEvent("pagehide"));

function show(cart: Cart, options: RowOptions = {}) {
  // Draws the whole list at each change and leaves it to lit-html to touch only what differs.
  const draw = () => render(cartRows(cart, { hasCross: true, ...options }), document.body);
  cart.changed.listen(draw);
  draw();
  // The text may stand anywhere in a row: "Dish 7" also finds Dish 70 to 79, hence first() in some
  // places.
  return (name: string) => page.getByRole("listitem").filter({ hasText: name });
}

test("one changed line redraws one row of a hundred, and a reload or a power cut brings all of them back", async () => {
  const cart = new Cart("test:cart");
  cart.set(
    openLines(
      Array.from({ length: 100 }, (_, at) => dish(at)),
      "remove",
    ),
  );
  const row = show(cart);
  const touched = new Set<Element | null>();
  const watch = new MutationObserver((changes) => {
    // A text node has no closest(), so the search starts at its parent. A change outside the rows
    // adds null, which shows up as undefined in the list below and fails the test.
    for (const { target } of changes) touched.add((target.parentElement ?? document.body).closest("li"));
  });
  watch.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
  // 3 units at 4.50 make the $13.50 awaited next.
  await row("Dish 41").getByTitle("One more").click();
  await expect.element(row("Dish 41")).toHaveTextContent("$13.50");
  expect([...touched].map((item) => item?.querySelector(".first-line")?.textContent)).toEqual(["Dish 41"]);
  watch.disconnect();

  leavePage();
  // The older state, with all 100 lines. The edits that follow are not in it.
  const onDisk = { ...localStorage };
  await row("Dish 7").first().getByTitle("Remove item").click();
  await row("Dish 8").first().getByTitle("Remove note").click();
  // "void" is passed here although the cart's mode is "remove": the line stays, voided and with
  // its reason, so that this has to survive as well.
  cart.set(takeAway(cart.lines, "line_9", 2, "void", { voidReason: "cold", voidedBy: "Ana" }));
  // else an order that is changed would come back as a new one
  cart.note({ changes: "K1" });
  leavePage();
  const stored = { ...localStorage };
  const journal = await openRecords("unsent");
  const unnoted = async () => {
    // Keys come from both sides. One that has gone from localStorage passes only if its note in
    // the journal has no text.
    const notes = await journal.read("zel:cart:");
    const keys = new Set([
      ...notes.keys(),
      ...Object.keys(stored).filter((key) => key.startsWith("zel:cart:")),
    ]);
    return [...keys].filter((key) => recordOf(notes.get(key)).text !== stored[key]);
  };
  // Nobody can await the journal's writes, and the power cut may come only after they are done.
  await expect.poll(unnoted).toEqual([]);
  // the browser had not written the last taps to the disk
  localStorage.clear();
  Object.assign(localStorage, onDisk);
  await recoverUnsentWork();
  const again = new Cart("test:cart");
  // Dish 7 is gone; the voided Dish 9 still counts.
  expect(again.lines).toHaveLength(99);
  expect(orderItemsOf(again.lines)).toEqual(orderItemsOf(cart.lines));
  expect(again.readNotes()).toEqual({ changes: "K1" });
  again.set([]);
  leavePage();
  // Each line has an entry of its own, which must go with it.
  expect(Object.keys(localStorage).filter((key) => key.includes("line_"))).toEqual([]);
});

test("taps on + count that come before the row is drawn anew", () => {
  const cart = new Cart("test:quick");
  cart.set(openLines([dish(1)], "remove"));
  // Drawn once, with no listener: both clicks meet the same row. If it counted from the quantity
  // it was drawn with, the result would be 3.
  render(cartRows(cart, {}), document.body);
  const more = document.querySelector<HTMLElement>("[title='One more']")!;
  more.click();
  more.click();
  expect(cart.lines[0]!.quantity).toBe(4);
  cart.set([]);
});

test("each window of a screen has an order of its own", async () => {
  const [one, other] = [new Cart("test:windows"), new Cart("test:windows")];
  for (const [at, cart] of [one, other].entries()) {
    // Both carts were made under one name; without this they would write to the same entries.
    await cart.takeOwn();
    cart.set(openLines([dish(at)], "remove"));
  }
  one.set([]);
  expect(other.lines).toHaveLength(1);
  leavePage();
  expect(new Cart("test:windows").lines).toEqual([]);
});

test("a paid order's own lines refuse every change, new ones take it", async () => {
  const cart = new Cart("test:paid");
  // openLines keeps `stored` in this mode, and by that the line is locked.
  cart.set(openLines([dish(1)], "addOnly"), "addOnly");
  const [tapped] = openLines([dish(2)], "remove");
  cart.set(addLine(cart.lines, { ...tapped!, picks: ["dish_2"] }).lines);
  const refused: string[] = [];
  const row = show(cart, {
    onLocked: ({ name }) => refused.push(name),
    onTakeOff: () => refused.push("option"),
  });
  // "Remove" needs the exact match, as it is also the beginning of two other titles. An option
  // taken off in spite of the lock would put "option" among the refused.
  for (const title of ["One less", "One more", "Remove item", "Remove", "Remove note"]) {
    await row("Dish 1").getByTitle(title, { exact: true }).click();
  }
  expect(refused).toEqual(Array(5).fill("Dish 1"));
  await row("Dish 2").getByTitle("One less").click();
  leavePage();
  const { lines, mode } = new Cart("test:paid");
  expect(mode).toBe("addOnly");
  expect(lines).toMatchObject([
    { quantity: 2, stored: dish(1) },
    { quantity: 1, picks: ["dish_2"] },
  ]);
  // the next account
  forgetCarts();
  expect(new Cart("test:paid").lines).toEqual([]);
});

test("where another screen changes the lines, a note is taken off by that one, or not offered to be", async () => {
  const cart = new Cart("test:elsewhere");
  cart.set([...openLines([dish(1)], "remove"), noteLine("Two forks", 0)]);
  const asked: unknown[] = [];
  const row = show(cart, { onStep: ({ name }, by) => asked.push([name, by]) });
  // A note by itself is one unit, so a step of −1 removes it. For a dish the same step would take
  // a unit, not its note.
  await row("Two forks").getByTitle("Remove note").click();
  expect(asked).toEqual([["Two forks", -1]]);
  expect(row("Dish 1").getByTitle("Remove note").elements()).toEqual([]);
  cart.set([]);
});
