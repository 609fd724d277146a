import { expect, test } from "vitest";
import type { OrderItem } from "../order-document";
import { changedDetails, unsavedDetails } from "./details";
import { editOnTop, joinEdits, paidEditFault } from "./saved-edit";

const line = (lineId: string, quantity = 1, more: Partial<OrderItem> = {}): OrderItem => ({
  lineId,
  itemId: lineId,
  name: lineId,
  quantity,
  totalPrice: 5 * quantity,
  ...more,
});
const said = (lines: OrderItem[]) =>
  lines.map(({ lineId, quantity, voided }) => `${quantity} ${lineId}${voided ? " voided" : ""}`);

const [soup, tea] = [line("soup"), line("tea", 2)];
const cup = (lineId: string) => line(lineId, 1, { voided: true, voidsLineId: "tea" });
test.each([
  ["nobody else did anything", [line("soup", 3), tea], [soup, tea], ["3 soup", "2 tea"]],
  [
    "another till voided what was not touched",
    [line("soup", 3), tea],
    [soup, line("tea", 2, { voided: true })],
    ["3 soup", "2 tea voided"],
  ],
  [
    "another till added a dish",
    [soup, tea, line("cake")],
    [soup, tea, line("pie")],
    ["1 soup", "2 tea", "1 cake", "1 pie"],
  ],
  ["taken off here, changed there", [soup], [soup, line("tea", 5)], ["1 soup"]],
  ["taken off there, not touched here", [soup, tea], [soup], ["1 soup"]],
  [
    "two more here, one voided there",
    [soup, line("tea", 4)],
    [soup, line("tea"), cup("theirs")],
    ["1 soup", "3 tea", "1 theirs voided"],
  ],
  [
    "one voided here, the other there",
    [soup, line("tea"), cup("ours")],
    [soup, line("tea"), cup("theirs")],
    ["1 soup", "1 tea voided", "1 theirs voided"],
  ],
  [
    "two more and one voided here, all voided there",
    [soup, line("tea", 3), cup("ours")],
    [soup, line("tea", 2, { voided: true })],
    ["1 soup", "4 tea voided"],
  ],
  [
    "a note here, voided there",
    [soup, line("tea", 2, { note: "hot" })],
    [soup, line("tea", 2, { voided: true })],
    ["1 soup", "2 tea voided"],
  ],
])("an edit lies on top of the order as it is by then: %s", (_, edited, now, result) => {
  const saved = editOnTop([soup, tea], edited, now);
  expect(said(saved)).toEqual(result);
  // until the board knows that it was saved, it lays the edit over the saved order too
  expect(said(editOnTop([soup, tea], edited, saved))).toEqual(result);
});

test("two edits that wait become one, also when the later began without the earlier, which may have arrived", () => {
  const three = line("soup", 3);
  const added = { startItems: [soup, tea], items: [three, tea, line("cake")] };
  const theirs = [soup, tea, line("pie")];
  const blind = joinEdits(added, { startItems: theirs, items: [...theirs, line("jam")] });
  expect(said(blind.items)).toEqual(["3 soup", "2 tea", "1 pie", "1 jam", "1 cake"]);
  const back = joinEdits(added, { startItems: added.items, items: [soup, tea, line("cake")] });
  const now = [three, line("tea", 2, { voided: true })];
  expect(said(editOnTop(back.startItems, back.items, now))).toEqual(["1 soup", "2 tea voided", "1 cake"]);
});

test("an order that was paid meanwhile lacks what was said of its guest and time", () => {
  const at = 1_700_000_000_000;
  const said = { customerName: "Ann", scheduledFor: at, taxExempt: true };
  const edit = { ...said, discountType: null, discountValue: 0 };
  expect(changedDetails(edit, { ...edit, discountValue: 5 })).toEqual({
    discountType: null,
    discountValue: 5,
  });
  expect(unsavedDetails(edit, said)).toEqual([]);
  expect(unsavedDetails(edit, { customerName: "Bo" })).toEqual(["name", "ready time", "exemption"]);
});

const late = line("late", 2, { addedAfterPayment: true });
test.each([
  ["a new dish", [soup, tea, late, line("cake")], undefined],
  ["the same lines", [soup, tea, late], "nothingNew"],
  ["a dish less", [soup, late, line("cake")], "removed"],
  ["a dish voided", [soup, line("tea", 2, { voided: true }), late, line("cake")], "removed"],
  ["more of a paid dish", [line("soup", 2), tea, late, line("cake")], "changed"],
  ["a dish voided that was added since", [soup, tea, { ...late, voided: true }], undefined],
  ["one of two", [soup, tea, line("late", 1, { addedAfterPayment: true })], undefined],
  ["a note on one of them alone", [{ ...soup, note: "hot" }, tea, late], "nothingNew"],
  ["one that was added and has gone without a trace", [soup, tea], "removed"],
])("a paid order keeps the dishes that were paid: %s", (_, edited, fault) => {
  expect(paidEditFault([soup, tea, late], edited)).toBe(fault);
});
