/*
 * Checks how an edit is laid over an order that others may have changed since, with tables that
 * write lines as short texts. Such a text becomes lines, runs through `editOnTop`, alone or after
 * `joinEdits`, and is turned back into text for comparison. Later tests do the same for the ready
 * time, and settle what an order on which money was taken refuses. The keys in `savedEdits` decide
 * whether an equal line counts as this till's own work.
 */
import { expect, test } from "vitest";
import { namedLines } from "../items/line";
import type { OrderItem } from "../order-document";
import type { OrderRow } from "../order-row";
import { cancelUnits } from "./cancel";
import {
  beforeBoth,
  changedDetails,
  type DetailsBefore,
  detailsBefore,
  detailsOnTop,
  type OrderDetails,
  unsavedDetails,
} from "./details";
import { editOnTop, joinEdits, paidEditFault, unsavedOnPaid } from "./saved-edit";

/**
 * `totalPrice` follows the quantity, 10 for 2 and 15 for 3, so a change of units brings no new
 * price of one unit with it.
 */
const line = (lineId: string, quantity = 1, more: Partial<OrderItem> = {}): OrderItem => ({
  lineId,
  itemId: lineId,
  name: lineId,
  quantity,
  totalPrice: 5 * quantity,
  ...more,
});
/**
 * Edits in the tables start from 2 tea, so a wish for 3 is told as "1 more", whatever number the
 * order has by then.
 */
const [soup, tea] = [line("soup"), line("tea", 2)];

/** "2 tea hot, x1 of tea": two with a note, and one voided by itself. Soup is left out while nobody changes it. */
function linesOf(text: string, who = "till"): OrderItem[] {
  // "x1 of tea" becomes a voided line of its own, named after `who`, so that voids of two tills
  // never share an id. "no tea" does not match the pattern and gives no line, which is how a
  // removed line is written. A count has one digit.
  const lines = text.split(", ").flatMap((each) => {
    const [, x, count, of, name = "", note] = /^(x?)(\d) (of )?(\w+) ?(.*)$/.exec(each) ?? [];
    const more = { ...(x && { voided: true }), ...(of && { voidsLineId: name }), ...(note && { note }) };
    return name ? line(of ? `${who} ${name}` : name, Number(count), more) : [];
  });
  return lines.some(({ lineId }) => lineId === "soup") ? lines : [soup, ...lines];
}
/**
 * Soup is left out by reference: "1 soup hot" makes another object and is therefore printed.
 */
const said = (lines: readonly OrderItem[]) =>
  lines
    .filter((each) => each !== soup)
    .map(({ lineId, quantity, voided, note = "" }) =>
      `${voided ? "x" : ""}${quantity} ${lineId} ${note}`.trim(),
    )
    .join(", ");

test.each([
  // what is changed here, what others have changed first, the order then, and what this till is told
  ["3 tea", "4 tea", "4 tea", "it is 4 now. Not saved: 1 more."],
  ["3 tea", "3 tea", "3 tea", "it is 3 now. Not saved: 1 more."],
  ["4 tea", "1 tea, x1 of tea", "1 tea, x1 their tea", "it is 1 now. Not saved: 2 more."],
  ["1 tea, x1 of tea", "1 tea, x1 of tea", "1 tea, x1 their tea", "it is 1 now. Not saved: 1 fewer."],
  ["3 tea", "x2 tea", "x2 tea", "cancelled meanwhile. Not saved: 1 more."],
  ["x2 tea", "5 tea", "5 tea", "it is 5 now. Not saved: 2 fewer."],
  ["x2 tea", "x2 tea", "x2 tea", ""],
  ["2 tea hot", "3 tea", "3 tea", "it is 3 now. Not saved: hot."],
  ["2 tea hot", "x2 tea", "x2 tea", "cancelled meanwhile. Not saved: hot."],
  ["2 tea hot", "2 tea, x1 of tea", "2 tea hot, x1 their tea", ""],
  ["3 tea", "1 tea", "1 tea", "it is 1 now. Not saved: 1 more."],
  ["1 soup hot, 2 tea, 1 cake", "3 tea", "1 soup hot, 3 tea, 1 cake", ""],
  ["no tea", "5 tea", "5 tea", "it is 5 now. Not saved: 2 fewer."],
  ["3 tea", "no tea", "", "cancelled meanwhile. Not saved: 1 more."],
  ["2 tea hot", "2 tea hot", "2 tea hot", ""],
  ["1 tea, x1 of tea", "x2 tea", "x2 tea", ""],
])("here %s, there %s: %s", (here, there, result, told) => {
  // When both sides void one tea, the tea line is disputed and stays at 1. Our own void line is
  // then dropped with it, or two units would show as voided.
  const edit = { idempotencyKey: "ours", startItems: [soup, tea], items: linesOf(here, "our") };
  // `savedEdits` is present without our key, so equal looks prove nothing: 3 tea here and 3 tea
  // there is still one more that was not saved.
  const { items, unsaved } = editOnTop(edit, { items: linesOf(there, "their"), savedEdits: ["theirs"] });
  expect(said(items)).toBe(result);
  expect(unsaved.join()).toContain(told);
  // An empty `told` is contained in any text, so only the length proves that nothing was reported.
  expect(unsaved).toHaveLength(told ? 1 : 0);
  // until the board knows that it was saved, it lays the edit over the saved order too
  expect(said(editOnTop(edit, { items, savedEdits: ["theirs"] }).items)).toBe(result);
  // Once the order lists our key its lines are taken as they are, even with soup gone.
  expect(editOnTop(edit, { items: [tea], savedEdits: ["theirs", "ours"] })).toEqual({
    items: [tea],
    unsaved: [],
  });
});

test.each([
  ["left out", []],
  ["doubled", ["1", "1"]],
  ["left out where a line is named by that place", ["line_1_tea"]],
])("lines whose names another program has %s stay apart", (_, names) => {
  // Lines are matched in maps by `lineId`, where two under one key would collapse into one. The
  // last row names only soup and leaves tea without an id.
  const items = [soup, tea].map((each, at): OrderItem => ({ ...each, lineId: names[at]! }));
  // a change of the discount alone
  const edit = { idempotencyKey: "ours", items, startItems: items };
  for (const each of [edit, joinEdits(edit, edit)])
    expect(editOnTop(each, { items, savedEdits: [] }).items.map(({ name }) => name)).toEqual(["soup", "tea"]);
  const details = { reason: "other", by: "Ana", at: 1 };
  expect(cancelUnits(items, namedLines(items)[1]!, 1, details)?.cancelled.name).toBe("tea");
  // Giving names to lines must not count as a change, or a paid order would seem to have new
  // items.
  expect(paidEditFault(items, namedLines(items))).toBe("nothingNew");
});

test.each([
  // the save that a second one takes up, whether it has arrived, the order by now, and what the second began with
  ["3 tea", true, "5 tea", "3 tea", "3 tea, 1 cake", "5 tea, 1 cake", ""],
  ["3 tea", true, "3 tea", "3 tea", "4 tea", "4 tea", ""],
  ["3 tea", "nobody knows", "3 tea", "3 tea", "4 tea", "4 tea", ""],
  ["3 tea", false, "3 tea", "3 tea", "4 tea", "3 tea", "later: Not saved: 2 more."],
  ["3 tea", true, "3 tea", "3 tea", "2 tea", "2 tea", ""],
  ["3 tea", false, "5 tea", "5 tea", "6 tea", "6 tea", "at once: Not saved: 1 more."],
  ["2 tea, 2 cake", true, "2 tea, 3 cake", "2 tea, 2 cake", "3 tea, 2 cake", "3 tea, 3 cake", ""],
  ["3 tea", false, "4 tea", "3 tea", "2 tea", "4 tea", ""],
  ["3 tea", false, "2 tea", "2 tea", "4 tea, 1 cake", "3 tea, 1 cake", "at once: Not saved: 2 more."],
])(
  "%s, arrived: %s, the order by now %s; from %s to %s: %s",
  (first, isThere, now, seen, second, result, told) => {
    // The first save always starts from 2 tea, while the second starts from `seen`, which may lack
    // the first or hold the work of others.
    const earlier = { idempotencyKey: "first", startItems: [soup, tea], items: linesOf(first) };
    const joined = joinEdits(earlier, { startItems: linesOf(seen), items: linesOf(second) });
    // "nobody knows" finds no entry, so `savedEdits` is undefined and the merge goes by look: 3
    // tea in the order passes for the first save, and the wish for 4 goes through. With "theirs"
    // alone the same 3 tea belongs to others and stays.
    const order = { items: linesOf(now), savedEdits: { true: ["first"], false: ["theirs"] }[`${isThere}`] };
    const { items, unsaved } = editOnTop(joined, order);
    expect(said(items)).toBe(result);
    const all = [
      ...joined.unsaved.map((text) => `at once: ${text}`),
      ...unsaved.map((text) => `later: ${text}`),
    ];
    // Name and fate are cut away, which leaves when the loss was found and what was lost.
    expect(all.join().replace(/Tea.*now\. /i, "")).toBe(told);
    expect(said(editOnTop(joined, { ...order, items }).items)).toBe(result);
  },
);

test.each([
  // how this till saw the ready time, what it has wanted of it in turn, how the order says it by then, and what holds
  ["none", ["6 PM"], "none", "6 PM"],
  ["none", ["6 PM"], "7 PM", "7 PM"],
  ["6 PM", ["none"], "6 PM", "none"],
  ["6 PM", ["none"], "7 PM", "7 PM"],
  // an earlier change may have arrived without an answer
  ["none", ["6 PM", "5 PM"], "6 PM", "5 PM"],
  ["none", ["6 PM", "5 PM"], "none", "5 PM"],
  ["none", ["6 PM", "5 PM"], "7 PM", "7 PM"],
])("at %s, %s late over %s: %s", (start, wishes, now, result) => {
  // Only the first character is read, so "6 PM" is hour 18 in UTC and hours of two digits do not
  // work here.
  const at = (text: string) => ({
    scheduledFor: text === "none" ? null : Date.UTC(2026, 0, 1, 12 + Number(text[0])),
  });
  // nobody else has changed the name, which the order has in an older form
  const ann = { customerName: "Ann" };
  let edit: OrderDetails & { detailsBefore?: DetailsBefore } = {};
  let seen = at(start);
  for (const wish of wishes) {
    const said = { ...at(wish), ...ann };
    // What stood before the earlier change is carried along, since the order may still say that or
    // already the first wish: after 6 PM and then 5 PM, both "none" and 6 PM give way to 5 PM.
    edit = {
      ...said,
      detailsBefore: beforeBoth(edit, detailsBefore({ ...seen, name: "Bo" } as OrderRow, said)),
    };
    // The next wish starts from what this till wanted last, not from the order.
    seen = at(wish);
  }
  const onTop = detailsOnTop(edit, edit.detailsBefore, { ...at(now), name: "Bo" } as OrderRow);
  // The order's time lies underneath, so a field that the edit gives up shows as the order has it.
  expect({ ...at(now), ...onTop.edit }).toMatchObject({ ...at(result), ...ann });
  expect(onTop.disputed).toEqual(result === now ? ["ready time"] : []);
  // as an older version has left it
  expect(detailsOnTop(edit, undefined, at(now) as OrderRow).disputed).toEqual([]);
});

test("an order that was paid meanwhile lacks what was said of it", () => {
  const at = 1_700_000_000_000;
  const said = { customerName: "Ann", scheduledFor: at, taxExempt: true };
  const edit = { ...said, discountType: null, discountValue: 0 };
  // The type comes along although only the value differs.
  expect(changedDetails(edit, { ...edit, discountValue: 5 })).toEqual({
    discountType: null,
    discountValue: 5,
  });
  // No discount in the edit and no discount fields in the order count as equal.
  expect(unsavedDetails(edit, said)).toEqual([]);
  expect(unsavedDetails(edit, { customerName: "Bo" })).toEqual(["name", "ready time", "exemption"]);
  const items = [line("soup", 1, { note: "no nuts" }), tea, line("cake", 1, { note: "hot" })];
  // Cake is not mentioned, because only lines that the order has are compared.
  expect(unsavedOnPaid({ items: [soup, tea] }, items, { discountType: "percent", discountValue: 5 })).toEqual(
    ["Not saved, as the order was paid: no nuts on soup, discount."],
  );
});

const late = line("late", 2, { addedAfterPayment: true });
// The mark on `late` decides: it may shrink from 2 to 1 or be voided, but not vanish, while soup
// and tea must keep their units. A note on soup is no fault in itself, yet it adds nothing, hence
// "nothingNew".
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
