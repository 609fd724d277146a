/*
 * Moves dishes and money between bills by splitting and merging, and expects no unit or cent to be
 * lost or added. A seeded run starts from three orders, works each step on the results of the
 * last, and compares the sums with the first orders every time. The other tests fix single rules
 * on small orders: what a ticket or joint bill takes over, on which day it stands, which divisions
 * are refused, how tickets are lettered and when taxes are alike.
 */
import { expect, test } from "vitest";
import { createRandom, type Random } from "../../../../../local/demo/random";
import { toCents } from "../../../../base/money";
import { recalcOrderTotalsFromItems } from "../edits/item-total";
import { getCartItemLineTotal, linesOf, takeUnits } from "../items/line";
import { toOrderItem } from "../items/written-line";
import { moneyOfAll } from "../money/money";
import type { ClientOrderId, CloudOrderId, OrderDoc, OrderItem } from "../order-document";
import { getBoardDateMs } from "../order-list";
import type { BillSource } from "./bill";
import { areTaxedAlike, mergeOrders } from "./merge";
import { dividedLines, splitOrder, splittableLines, ticketLetter } from "./split";

/**
 * The id serves as itemId too: a merge may give a line a new lineId, so units can only be counted
 * by itemId. `totalPrice` is in dollars for all units together.
 */
const dish = (lineId: string, quantity: number, totalPrice: number, more: OrderItem = {}): OrderItem => ({
  lineId,
  itemId: lineId,
  name: lineId,
  quantity,
  totalPrice,
  path: [],
  kitchenQuantity: quantity,
  ...more,
});

/**
 * Line ids carry the order's number, so two first orders never share one, and lines with the same
 * id are parts of one line. The number is also the age, which decides whose bill a merge
 * continues.
 */
function makeOrder(number: number, random: Random): BillSource {
  const items = Array.from({ length: random.whole(2, 5) }, (_, at) =>
    dish(`line_${number}_${at}`, random.whole(1, 4), random.whole(0, 3000) / 100),
  );
  const terms: Omit<OrderDoc, "id"> = random.pick<Omit<OrderDoc, "id">>([
    {},
    { discountType: "percent", discountValue: 12.5 },
    { discountType: "cash", discountValue: 3.33 },
    { serviceFees: [{ id: "fee", name: "Fee", type: "fixed", value: 0.5, amount: 0.5 }] },
  ]);
  const totals = recalcOrderTotalsFromItems(items, { taxRate: 8.25, ...terms }, 0);
  const names = { orderNumber: `20260118-00${number}`, displayNumber: `${number}`, paymentType: "pay_later" };
  return {
    id: `order_${number}` as CloudOrderId,
    createdAtClient: number,
    ...names,
    items,
    ...terms,
    ...totals,
  };
}

/** As somebody does it in a hurry: each unit somewhere. */
function divide(order: OrderDoc, random: Random) {
  const tickets = [0, 1, 2].map(() => [] as ReturnType<typeof linesOf>);
  for (const line of splittableLines(order)) {
    const { taken, left } = takeUnits(line, random.whole(1, line.quantity));
    // The two places always differ, so no ticket gets the same lineId twice, which `dividedLines`
    // would refuse.
    const [one, other] = random.pick([
      [0, 1],
      [1, 2],
      [2, 0],
    ] as const);
    tickets[one]!.push(taken);
    if (left.quantity > 0) tickets[other]!.push(left);
  }
  // When all lines land on one ticket, one is returned, and the caller then leaves the order
  // undivided.
  return tickets.filter((lines) => lines.length > 0);
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  "split and merged again and again, dishes and money are those of the first orders, seed %i",
  (seed) => {
    const random = createRandom(seed);
    const first = [1, 2, 3].map((number) => makeOrder(number, random));
    const sums = (orders: readonly OrderDoc[]) => {
      const { subtotal, discount, tax, fees, total, due } = moneyOfAll(orders);
      const lines = orders.flatMap(linesOf);
      const units = new Map<string, number>();
      // Sorted below, because merging changes the order of the lines and `toEqual` compares arrays
      // place by place.
      for (const { itemId, quantity } of lines) units.set(itemId, (units.get(itemId) ?? 0) + quantity);
      const dishes = lines.reduce((sum, line) => sum + getCartItemLineTotal(line), 0);
      return { subtotal, discount, tax, fees, total, due, dishes, units: [...units].sort() };
    };
    let orders = first;
    let count = 0;
    // `mergeOrders` and `splitOrder` give orders without ids; the running count keeps each new one
    // distinct.
    const withIds = (made: OrderDoc[]) =>
      made.map((order): BillSource => ({ ...order, id: `made_${count++}` as CloudOrderId }));
    for (let step = 0; step < 30; step++) {
      // The same order drawn twice is split, two different ones are merged. A last remaining order
      // can only be split, so the run never gets stuck.
      const [one, other] = [random.pick(orders), random.pick(orders)];
      const rest = orders.filter((order) => order !== one && order !== other);
      if (one !== other) orders = [...rest, ...withIds([mergeOrders([one, other])])];
      else {
        const tickets = divide(one, random);
        // also as the request brings them
        const sent = tickets.map((lines) => linesOf({ items: lines.map(toOrderItem) }));
        // Each line's units and cents must come down to exactly 0 here, so `takeUnits` may not
        // drop a cent: 10.00 for three can go as 3.33 and 6.67.
        const divided = dividedLines(one, sent);
        expect(divided).toBeDefined();
        if (tickets.length > 1) orders = [...rest, ...withIds(splitOrder(one, divided!))];
      }
      // Compared with the first orders and not with the step before, so small losses cannot add up
      // unseen.
      expect(sums(orders)).toEqual(sums(first));
      for (const order of orders) {
        // its next edit works the money out anew, and may differ by what was rounded apart
        const { totalCents } = recalcOrderTotalsFromItems(order.items!, order, 0);
        // The two cents hold for each bill after any number of steps: the difference must not grow
        // with them.
        expect(Math.abs(totalCents - toCents(order.total!))).toBeLessThanOrEqual(2);
      }
    }
  },
);

test("a ticket keeps the guest and the terms of its order, and the kitchen cooks nothing again", () => {
  const source: BillSource & { savedEdits: string[] } = {
    id: "order_1" as CloudOrderId,
    clientOrderId: "loc_1" as ClientOrderId,
    orderNumber: "20260118-012",
    displayNumber: "12",
    customerName: "Ann",
    notes: "No nuts",
    taxExempt: true,
    discountType: "cash",
    discountValue: 3,
    discountAmount: 3,
    subtotal: 20,
    tax: 0,
    total: 17,
    isVisibleToKitchen: true,
    mergedFrom: ["a" as CloudOrderId],
    addons: [{ total: 2 }],
    savedEdits: ["edit"],
    items: [dish("soup", 3, 10), dish("cake", 1, 10), dish("tea", 1, 2, { voided: true })],
  };
  // The voided tea is filtered out, so just these two lines are left, 10.00 each.
  const [soup, cake] = splittableLines(source);
  const tickets = splitOrder(source, [[soup!], [cake!]]);
  // Both tickets have half of the dishes, so the 17.00 become 8.50 each and the cash discount of
  // 3.00 becomes 1.50 each.
  expect(tickets).toMatchObject([
    { displayNumber: "12-A", orderNumber: "20260118-012-A", subId: "A", total: 8.5, discountValue: 1.5 },
    { displayNumber: "12-B", remainingDue: 8.5, paymentStatus: "pending", parentOrderId: "order_1" },
  ]);
  // Addons have a price of their own; on both tickets their 2.00 would be there twice.
  expect(tickets.map(({ addons }) => addons)).toEqual([source.addons, undefined]);
  for (const ticket of tickets) {
    expect(ticket).toMatchObject({ customerName: "Ann", notes: "No nuts", taxExempt: true });
    expect(ticket).toMatchObject({ isVisibleToKitchen: false });
    // The key itself has to be gone: one that holds undefined would fail as well.
    for (const own of ["clientOrderId", "mergedFrom", "savedEdits"]) expect(ticket).not.toHaveProperty(own);
  }
});

test("a bill for several guests has what each of them said, and the phone of one who can be called", () => {
  // Ann is listed first but Bo's order is older: names and notes follow the list, while
  // `createdAtClient` comes from the oldest.
  const ann = { customerName: "Ann", notes: "No nuts", createdAtClient: 2, addons: [{ total: 2 }] };
  const bo = { customerName: "Bo", notes: "Hurry\nNo nuts", createdAtClient: 1, customerPhone: "555 0100" };
  const sources = [ann, bo].map((order, at): BillSource => ({ ...order, id: `order_${at}` as CloudOrderId }));
  expect(mergeOrders(sources)).toMatchObject({
    ...{ customerName: "Ann, Bo", notes: "No nuts\nHurry", customerPhone: "555 0100" },
    ...{ createdAtClient: 1, addons: [{ total: 2 }] },
  });
});

const day = (date: number) => new Date(2026, 0, date).getTime();

// In the first row the newer order moves the bill from the 5th to the 9th. In the second both
// stand on the 9th, so the merge writes no `newestAt`, and the later change to the 8th decides.
test.each<[what: string, one: OrderDoc, other: OrderDoc, change: OrderDoc, date: number]>([
  ["for an office's week", {}, { createdAtClient: day(9) }, {}, 9],
  [
    "for a party that comes a day early",
    { scheduledFor: day(9) },
    { scheduledFor: day(9) },
    { scheduledFor: day(8) },
    8,
  ],
])("a bill %s stands on the board of its last day", (_, one, other, change, date) => {
  const sources = [one, other].map(
    (order, at): BillSource => ({ createdAtClient: day(5), ...order, id: `order_${at}` as CloudOrderId }),
  );
  expect(getBoardDateMs({ ...mergeOrders(sources), ...change })).toBe(day(date));
});

// Units and cents are settled line by line. Soup for 14.00 and cake for 0.00 make the right sum,
// yet leave soup 400 cents over and cake 400 short. A line with a negative price is dropped, so
// 14.00 and -4.00 do not pass as 10.00.
test.each<[what: string, items: OrderItem[][], isWhole: boolean]>([
  ["by units", [[dish("soup", 1, 3.33)], [dish("soup", 2, 6.67), dish("cake", 1, 4)]], true],
  ["a unit is missing", [[dish("soup", 1, 3.33)], [dish("soup", 1, 3.33), dish("cake", 1, 4)]], false],
  ["a cent is missing", [[dish("soup", 3, 9.99)], [dish("cake", 1, 4)]], false],
  ["a dish that is gone", [[dish("soup", 3, 10)], [dish("cake", 1, 4), dish("tea", 1, 0)]], false],
  ["one pays for the other", [[dish("soup", 3, 14)], [dish("cake", 1, 0)]], false],
  ["money for eating", [[dish("soup", 2, 14)], [dish("soup", 1, -4), dish("cake", 1, 4)]], false],
])("lines of another state of the order are not split: %s", (_, items, isWhole) => {
  const order = { items: [dish("soup", 3, 10), dish("cake", 1, 4)] };
  const sent = items.map((each) => linesOf({ items: each }));
  expect(dividedLines(order, sent) !== undefined).toBe(isWhole);
});

test("no ticket is named like a refund, and orders under different taxes stay apart", () => {
  // Without R there are 25 letters: index 17 is S, 25 starts again at AA, and 50 is BA.
  expect([0, 16, 17, 24, 25, 50].map(ticketLetter)).toEqual(["A", "Q", "S", "Z", "AA", "BA"]);
  expect(areTaxedAlike([{ taxRate: 8 }, {}], 8)).toBe(true);
  expect(areTaxedAlike([{ taxRate: 8 }, { taxRate: 8, taxExempt: true }], 8)).toBe(false);
  // A rate of 0 is a rate and is not replaced by the branch's 8; only a missing one is.
  expect(areTaxedAlike([{ taxRate: 0 }, {}], 8)).toBe(false);
});
