/*
 * Checks which order a list of operations makes, both when replay applies them one by one and when
 * foldOrder gets them out of order. Small builders make bare operations, asOps stamps them by
 * their position, and each row of the table names just the snapshot fields that matter to it. The
 * single tests after the table turn to repeated operations, stamps from clocks that disagree, and
 * openings that bring money along. Many expectations lean on positions, so moving an operation
 * within its list changes its id and its time.
 */
import { expect, test } from "vitest";
import { foldOrder } from "./fold";
import type { NewOp, OrderOp, OrderOpening } from "./operations";
import { reduce, replay } from "./reduce";
import type { OrderSnapshot } from "./snapshot";

/** A minute apart, in the order given. */
function asOps(ops: NewOp[]): OrderOp[] {
  const envelope = { orderId: "loc_1", branchCode: "MAIN", deviceId: "till" };
  return ops.map((op, index) => {
    const localSeq = index + 1;
    // Id, place and time come last in the spread, so they win over whatever the operation carries.
    // The third operation is op_3, made at 180000; rows that name "op_4" or 4 * 60_000 count on
    // this.
    return { ...envelope, ...op, opId: `op_${localSeq}`, localSeq, emittedAt: localSeq * 60_000 } as OrderOp;
  });
}

const line = (lineId: string, totalPriceCents: number, more = {}) => ({
  lineId,
  name: lineId,
  quantity: 1,
  totalPriceCents,
  ...more,
});
const create = (payload: OrderOpening): NewOp => ({ type: "CREATE_ORDER", payload });
const add = (lineId: string, cents: number): NewOp => ({ type: "ADD_ITEM", payload: line(lineId, cents) });
const remove = (lineId: string): NewOp => ({ type: "REMOVE_ITEM", payload: { lineId } });
/**
 * Receiving more than is applied means change: cash(5100, 5086) puts 5086 on the order and gives
 * 14 back. With one argument the whole sum is meant for the order, yet recordCash cuts it to the
 * balance while something is due.
 */
const cash = (received: number, apply = received): NewOp => ({
  type: "RECORD_CASH_PAYMENT",
  payload: { amountReceivedCents: received, applyAmountCents: apply },
});
const card = (paymentIntentId: string, amountCents: number, tipCents = 0): NewOp => ({
  type: "RECORD_CARD_PAYMENT",
  payload: { paymentIntentId, amountCents, tipCents },
});
/**
 * The value is a percentage for "percent" and currency units for "cash", so 25 stands for 2500
 * cents. An empty type clears the discount, and without a rate the order keeps its own.
 */
const discount = (type: "percent" | "cash" | "", value: number, taxRate?: number): NewOp => ({
  type: "APPLY_DISCOUNT",
  payload: { discountType: type, discountValue: value, taxRate },
});
const fee = (serviceFeeCents: number): NewOp => ({ type: "APPLY_SERVICE_FEE", payload: { serviceFeeCents } });
const state = (type: "MARK_READY" | "MARK_DONE" | "KITCHEN_SEEN" | "CANCEL_ORDER"): NewOp => ({
  type,
  payload: {},
});
const payLater: NewOp = { type: "PAY_LATER_MARKED", payload: {} };

/**
 * The total of 0 lets the line set the price, 2000.
 */
const soup = create({ totalCents: 0, items: [line("soup", 2000)] });
/**
 * The sums agree: 7% of 200 is 14, which makes 214. Adding a pie of 200 computes them anew: 7% of
 * 400 is 28, in all 428.
 */
const taxed = { totalCents: 214, subtotalCents: 200, taxCents: 14, taxRate: 7, items: [line("tea", 200)] };
/**
 * Has a price but no lines, so the balance in the payment rows is simply 1000 less what was paid.
 */
const plain = create({ totalCents: 1000 });

// Three rows worth tracing. Half a cent: 2000 less 150 is 1850, 7% of that is 129.5, so the tax is
// 130. Without lines: 10% off 2000 leaves 1800, and as no rate is known the tax of 140 stays,
// which makes 1940; removing a line that is not there changes nothing. Voids: op_2 and op_3 are
// cash of 100 and 300, op_4 is the card; the second void of op_4 is ignored, voiding op_2 leaves
// 300 in cash, and the card told again stays out because its voided entry is still listed.
test.each<[string, NewOp[], Partial<OrderSnapshot>]>([
  ["lines make the total of an order that has none", [soup], { subtotalCents: 2000, totalCents: 2000 }],
  [
    "a given total stands, whatever the lines make",
    [create({ totalCents: 1890, subtotalCents: 1800, taxCents: 90, items: [line("soup", 2000)] })],
    { totalCents: 1890, taxCents: 90, balanceDueCents: 1890, paymentStatus: "unpaid" },
  ],
  [
    "the discount comes off before the tax",
    [soup, discount("percent", 10, 7)],
    { discountAmountCents: 200, subtotalCents: 1800, taxCents: 126, totalCents: 1926 },
  ],
  [
    "a cleared discount leaves nothing behind",
    [soup, discount("percent", 10, 7), discount("", 0, 7)],
    { discountAmountCents: 0, taxCents: 140, totalCents: 2140 },
  ],
  ["no discount is larger than the order", [soup, discount("cash", 25)], { subtotalCents: 0 }],
  ["without a rate the tax stays", [soup, discount("cash", 5, 0)], { totalCents: 1500 }],
  ["half a cent of tax goes up", [soup, discount("cash", 1.5, 7)], { subtotalCents: 1850, taxCents: 130 }],
  ["a new line is taxed", [create(taxed), add("pie", 200)], { taxCents: 28, totalCents: 428 }],
  [
    "an order without tax stays so",
    [create({ ...taxed, taxCents: 0, totalCents: 200, taxExempt: true }), add("pie", 200)],
    { taxCents: 0, totalCents: 400 },
  ],
  [
    "a discount that the order came with holds for new lines",
    [create({ ...taxed, totalCents: 193, discountType: "percent", discountValue: 10 }), add("pie", 200)],
    { subtotalCents: 360, taxCents: 25, totalCents: 385 },
  ],
  [
    "an order that came without its lines keeps its price",
    [
      create({ totalCents: 2140, subtotalCents: 2000, taxCents: 140 }),
      discount("percent", 10),
      remove("soup"),
    ],
    { subtotalCents: 1800, totalCents: 1940 },
  ],
  [
    "a line goes, the others and the fee stay",
    [soup, fee(100), add("pie", 300), remove("soup")],
    { totalCents: 400 },
  ],
  [
    "an order whose lines are gone costs nothing",
    [soup, remove("soup"), state("KITCHEN_SEEN")],
    { totalCents: 0 },
  ],
  [
    "a changed quantity alone keeps the line's total, a changed detail is replaced whole",
    [
      create({ totalCents: 0, items: [line("soup", 500, { detail: { note: "hot", path: [1] } })] }),
      { type: "EDIT_ITEM", payload: { lineId: "soup", changes: { quantity: 2, detail: { note: "cold" } } } },
    ],
    {
      totalCents: 500,
      itemLines: [
        {
          lineId: "soup",
          itemId: "",
          name: "soup",
          quantity: 2,
          unitPriceCents: 0,
          totalPriceCents: 500,
          detail: { note: "cold" },
          meta: {},
        },
      ],
    },
  ],
  ["a fee replaces the one before", [plain, fee(300), fee(100)], { totalCents: 1100, serviceFeeCents: 100 }],
  [
    "a fee that the total contains is not added to it",
    [create({ totalCents: 1150, serviceFeeCents: 150 }), fee(150)],
    { totalCents: 1150 },
  ],
  [
    "card and cash, the card told twice, the cash with change",
    [create({ totalCents: 15_086 }), card("pi_1", 10_000), card("pi_1", 10_000), cash(5100, 5086)],
    {
      cardCents: 10_000,
      cashCents: 5086,
      balanceDueCents: 0,
      paymentStatus: "paid",
      paymentType: "mixed",
      paidAt: 4 * 60_000,
    },
  ],
  ["cash covers what is due", [plain, cash(700), cash(6000)], { cashCents: 1000, overpaidCents: 0 }],
  ["cash on a paid order shows", [plain, cash(1000), cash(500)], { paidCents: 1500, overpaidCents: 500 }],
  [
    "payments from before the ledger count once",
    [
      create({
        totalCents: 1000,
        cashCents: 300,
        cardPayments: [{ paymentIntentId: "pi_1", amountCents: 400 }],
      }),
      card("pi_1", 400),
    ],
    { cashCents: 300, cardCents: 400, balanceDueCents: 300 },
  ],
  [
    "a void takes a payment back once and leaves the tip",
    [
      plain,
      cash(100),
      cash(300),
      card("pi_1", 600, 150),
      ...["op_4", "op_4", "op_2"].map(
        (paymentOpId): NewOp => ({ type: "VOID_PAYMENT", payload: { paymentOpId } }),
      ),
      card("pi_1", 600, 150),
    ],
    { cashCents: 300, cardCents: 0, paidCents: 300, tipCents: 150, paymentStatus: "partial", paidAt: 0 },
  ],
  ["a paid order that grows is due again", [soup, cash(2000), add("pie", 1)], { paymentStatus: "partial" }],
  ["pay later stands until something is paid", [soup, payLater, add("pie", 1)], { paymentType: "pay_later" }],
  ["a payment ends pay later", [plain, payLater, cash(500), payLater], { paymentType: "cash", paid: false }],
  [
    "a cancelled order keeps its money",
    [plain, state("CANCEL_ORDER")],
    { status: "CANCELLED", totalCents: 1000 },
  ],
])("%s", (_, ops, expected) => {
  // Compares only the fields that the row names; the rest of the snapshot may change without
  // failing here.
  expect(replay(asOps(ops))).toMatchObject(expected);
  // Reversed, the opening comes last, so foldOrder has to find the right order from the
  // operations' own stamps.
  expect(foldOrder(asOps(ops).reverse())).toMatchObject(expected);
});

test("an operation counts once, and one that is invalid changes nothing", () => {
  const [opening, payment] = asOps([plain, cash(400)]);
  const order = replay([opening, payment]);
  // The id alone decides what is a repeat, not the device or the time. toBe asks for the very same
  // object, so callers can tell by identity that nothing changed.
  expect(reduce(order, { ...payment, deviceId: "other", emittedAt: 1 })).toBe(order);
  expect(() => reduce(order, { ...payment, opId: "" })).toThrow("opId is required");
});

// The opening's tea of 200 and the soup of 1000 make 1200, with 7% tax 1284. The second opening
// still states 214 and lists the soup too, and the last operation adds that line under a new id.
// Since reduce appends a line without looking for its lineId, it is foldOrder that must keep the
// soup from counting twice.
test("a payment that seems older than its order, a second opening and a line added twice change no total", () => {
  const [opening, soupOp, payment, again, soupAgain] = asOps([
    create(taxed),
    add("soup", 1000),
    card("pi_1", 500),
    create({ ...taxed, items: [line("tea", 200), line("soup", 1000)], meta: { orderNumber: "12" } }),
    add("soup", 1000),
  ]);
  // Stamped before the opening at 60000, as if by a clock that is behind; the 500 must still
  // count.
  const early = { ...payment!, emittedAt: 1 };
  const expected = { totalCents: 1284, paidCents: 500, orderMeta: { orderNumber: "12" } };
  expect(foldOrder([early, opening!, soupOp!, again!, soupAgain!])).toMatchObject(expected);
  // Without an opening there is no order to show, whereas reduce would start an empty one.
  expect(foldOrder([early])).toBeUndefined();
});

// The payment of 300 is older than the opening that already includes it. Counting both would make
// 600 and leave 400 due in place of 700.
test("cash that an order had before it was opened again counts once", () => {
  const [payment, opening] = asOps([cash(300), create({ totalCents: 1000, cashCents: 300 })]);
  expect(foldOrder([payment!, opening!])).toMatchObject({ cashCents: 300, balanceDueCents: 700 });
});

// The cash is stamped 120000 but the copy 60000, so by time alone it would go on top of the copy's
// 300 and make 600. The changed device name shows that the match cannot rest on deviceId either.
test("cash that a counter took by a fast clock counts once, also after the counter got another name", () => {
  const copy = create({ totalCents: 1000, cashCents: 300, copiedAt: 60_000 });
  const [opening, payment, again] = asOps([plain, cash(300), copy]);
  const ops = [opening!, { ...payment!, deviceId: "former name" }, again!];
  expect(foldOrder(ops)).toMatchObject({ cashCents: 300, balanceDueCents: 700 });
});

// The border is copiedAt, 180000, not the time of the opening that carries the copy, 240000. The
// cash of 500 and the card stamped exactly 180000 fall away; the cash of 400 at 300000 is added to
// the copy's 200.
test("the cloud's copy stands over what was recorded before it, and what came after it on top", () => {
  const copy = { totalCents: 1200, cashCents: 200, copiedAt: 3 * 60_000 };
  const ops = asOps([plain, cash(500), card("pi_refunded", 300), create(copy), cash(400)]);
  // Made at 200000, after the copy but before its opening, so it counts. It needs an id of its
  // own, since asOps would call it op_1 like the first opening.
  const cardNews = {
    ...asOps([card("pi_new", 100)])[0]!,
    opId: "new",
    deviceId: "cloud",
    emittedAt: 200_000,
  };
  // Paid are 600 in cash and 100 by card, which leaves 500 of 1200.
  expect(foldOrder([...ops, cardNews])).toMatchObject({
    totalCents: 1200,
    cashCents: 600,
    cardCents: 100,
    balanceDueCents: 500,
  });
});
