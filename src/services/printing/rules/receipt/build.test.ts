/*
 * Lays out sample orders and compares what ends up on the paper, not the steps in between. Most
 * cases go through `layOut`, then `toEscPos` and `toBytes`, and `readPaper` turns the bytes back
 * into lines; others go through `toDriverLines`, for printers that are driven by the system. The
 * orders at the top are shared and are varied by spreading them, so a change to `delivery` moves
 * the expected text of several cases. One last case pins the exact bytes.
 */
import { expect, test } from "vitest";
import type { PrintedOrder } from "../order";
import { readPaper } from "../paper/drawing/paper";
import { toDriverLines } from "../paper/driver-lines";
import { toBytes, toEscPos } from "../paper/escpos";
import { stripCashDrawerKick } from "../paper/guard";
import { builtInProfiles, type PrinterConfig, paperChars } from "../printer-config";
import { layOut } from "./build";

const restaurant = {
  restaurantName: "Harbour Grill",
  restaurantAddress: "12 Pier Road, Port",
  restaurantPhone: "555 0123",
};
/**
 * Later spreads win, so a case can replace the restaurant's details as well as the built-in
 * settings. The merge is shallow: a `content` or `contentFontSize` given here replaces the
 * profile's whole object, not single keys of it.
 */
const profile = (id: string, own: Partial<PrinterConfig> = {}): PrinterConfig => ({
  ...builtInProfiles().find((one) => one.id === id)!,
  ...restaurant,
  ...own,
});
/** A kitchen's own sizes, which differ less than the built-in ones. */
const kitchen = (own: Partial<PrinterConfig> = {}) =>
  profile("kitchen", {
    contentFontSize: { showRestaurantName: 100, showOrderNumber: 110, showOrderType: 200, showModifiers: 70 },
    contentFontWeight: { showRestaurantName: "normal" },
    ...own,
  });

/**
 * The paper shows the guest's own time, 03:07 PM, and not the later 03:17. The plate costs 2 ×
 * (14.59 + 0.50 + 0.90) = 31.98: the default garlic is paid but not printed, and 0.90 covers both
 * portions of cheese. Tea without an active quantity and soup with a negative one stay off the
 * paper. Payment p1 is there twice and tips 2.50 once. The balance is 62.70 − 20 + 4.50 = 47.20,
 * as only the pending addition is still owed.
 */
const delivery: PrintedOrder = {
  orderNumber: "20260118-012",
  createdAt: new Date(2026, 0, 18, 15, 17),
  createdAtClient: new Date(2026, 0, 18, 15, 7).getTime(),
  orderType: "delivery",
  customerName: "Maria Lopez (g)",
  customerPhone: "555 0100",
  deliveryAddress: "4 Elm Street, Apt 9, Springfield, IL 62701",
  deliveryNotes: "Ring twice",
  notes: "No cutlery",
  items: [
    {
      name: "Chicken Shawarma Plate with Garlic Sauce and Pickles",
      printToKitchen: "Shawarma",
      printToKitchenSecondLanguage: "Pollo",
      categoryTitle: "Plates",
      quantity: 2,
      basePrice: 14.59,
      path: [
        { id: "1", label: "Garlic", isDefault: true, price: 0.5 },
        {
          id: "2",
          label: "Extra Cheese (+$0.90)",
          price: 0.9,
          count: 2,
          printToKitchenSecondLanguage: "Queso",
        },
        { id: "3", label: "Napkins", printToKitchen: "//Napkins" },
        { id: "__note__", __src: "note", label: "Cut in half" },
      ],
    },
    {
      name: "Cola",
      categoryTitle: "Drinks",
      quantity: 12,
      totalPrice: 27,
      path: [{ id: "__discount__", __src: "discount", label: "Discount 10%", price: -0.25 }],
    },
    { name: "Tea", quantity: 1, activeQty: 0, cancelledQty: 1, totalPrice: 3 },
    { name: "Soup", quantity: -1, totalPrice: 3 },
  ],
  subtotal: 58.98,
  discountAmount: 4,
  tax: 4.72,
  serviceFees: [{ name: "Delivery", amount: 3 }],
  total: 62.7,
  cashPaid: 20,
  changeDue: 5,
  payments: [
    { paymentId: "p1", tipCents: 250 },
    { paymentId: "p1", tipCents: 250 },
  ],
  addons: [
    { total: 4.5, paymentStatus: "pending" },
    { total: 8, paymentStatus: "paid" },
  ],
  paymentType: "pay_later",
};
/**
 * The route's label reaches the paper only where `showPrinterName` is on; there it takes the place
 * of the printer's own name.
 */
const inTwoLanguages = { ...delivery, __printRouteLanguageMode: "both", __printRouteLabel: "GRILL" };
/**
 * Its time comes as an object with seconds instead of a `Date`, and five past midnight has to
 * print as 12:05 AM.
 */
const refund: PrintedOrder = {
  orderNumber: "20260118-012-R1",
  type: "refund",
  createdAt: { seconds: new Date(2026, 0, 18, 0, 5).getTime() / 1_000 },
  items: [{ name: "Cola", quantity: 1, totalPrice: -2.25 }],
  subtotal: -2.25,
  total: -2.25,
  paymentType: "cash",
};
/**
 * A delivery service's order goes by the end of its display number, so A1B2C3D4 prints as #3D4.
 * The scheduled time adds a "Due:" line below the time of the order.
 */
const reprint: PrintedOrder = {
  ...delivery,
  source: "doordash",
  displayNumber: "A1B2C3D4",
  orderType: "pickup",
  scheduledFor: new Date(2026, 0, 19, 12).getTime(),
  __kitchenReceiptCopy: true,
};
/**
 * Groups print in the order of their letters, so "Cut in half" of group A comes before the cheese
 * of group B although the guest chose the cheese first. Nothing in the orders belongs to group C,
 * so its text for "none" prints below each dish.
 */
const optionGroups = {
  byName: {
    cheese: { name: "Extra Cheese", group: "B", rank: 1 },
    cut: { name: "Cut in half", group: "A", rank: 1 },
  },
  noneTextByGroup: { C: "No sauce" },
};

/**
 * Leaves a case with the part of the paper it is about. Cases spread it first and switch single
 * entries on again after it, which works only in that order.
 */
const noHeader = {
  showRestaurantName: false,
  showRestaurantAddress: false,
  showRestaurantPhone: false,
  showDate: false,
  showOrderNumber: false,
  showOrderType: false,
  showCustomerName: false,
  showCustomerPhone: false,
};

// Rules show how many characters fit: 48 on the usual paper, 32 at a width of 58, 42 where
// `paperColumns` says so, and 24 when letters are twice as wide. In two languages a dish prints
// its second name with all options and then its first name with all of them; "Cut in half" has no
// second text and so appears in both halves. A cancelled or replaced order has no "Balance Due"
// and no "UNPAID", even where its payment type says that it is paid later.
test.each([
  [
    "a receipt: options with counts and prices, a part payment, an unpaid add-on ticket",
    { ...delivery, localDisplayNumber: "12" },
    profile("customer", { restaurantAddress: "12 Pier Road\nPort" }),
    `
Harbour Grill
12 Pier Road
Port
Tel: 555 0123
================================================
01/18/2026    03:07 PM
#12     Delivery
================================================
Maria Lopez
555 0100
4 Elm Street, Apt 9
Springfield, IL 62701
Notes: Ring twice
------------------------------------------------
No cutlery
------------------------------------------------
2 Chicken Shawarma Plate with Garlic      $31.98
  Sauce and Pickles
  2x Extra Cheese ($0.90)
  Napkins
  Cut in half
12 Cola                                   $27.00
   Discount 10% ($0.25)
------------------------------------------------
Subtotal: $58.98
Discount: -$4.00
Tax: $4.72
Delivery: $3.00
Tips: $2.50
Cash: $20.00
Change: $5.00
Balance Due: $47.20
Payment: UNPAID`,
  ],
  [
    "a kitchen ticket on narrow paper: two languages, drinks first",
    { ...inTwoLanguages, localDisplayNumber: "11" },
    profile("kitchen", { paperWidth: 58, kitchenItemCategorySortConfig: { order: ["Drinks", "Plates"] } }),
    `
Harbour Grill
================================
01/18/2026    03:07 PM
#12     Delivery
(was #11)
================================
Maria Lopez
555 0100
4 Elm Street, Apt 9
Springfield, IL 62701
Notes: Ring twice
--------------------------------
No cutlery
--------------------------------
12 Cola                   $27.00
   Discount 10%
2  Pollo                  $31.98
   2x Queso
   Cut in half
   Shawarma
   2x Extra Cheese
   Cut in half`,
  ],
  [
    "a reprint for a delivery service, options in groups",
    reprint,
    profile("kitchen", { kitchenOptionalSortConfig: optionGroups }),
    `
*** COPY ***
================================================
Harbour Grill
================================================
01/18/2026    03:07 PM
Due: 01/19/2026    12:00 PM
#3D4
DoorDash Pickup
================================================
Maria Lopez
555 0100
4 Elm Street, Apt 9
Springfield, IL 62701
Notes: Ring twice
------------------------------------------------
No cutlery
------------------------------------------------
2  Shawarma                               $31.98
   Cut in half
------------------------------------------------
   2x Extra Cheese
------------------------------------------------
   No sauce
12 Cola                                   $27.00
   Discount 10%
   No sauce`,
  ],
  [
    "only an option has a second text, and a sauce that nobody has to print is a sauce",
    {
      items: [
        {
          name: "Burger",
          quantity: 1,
          path: [
            { id: "g:onion", label: "No onion", printToKitchenSecondLanguage: "Sin cebolla" },
            { id: "g:house", label: "House sauce", printToKitchen: "//House sauce" },
          ],
        },
      ],
      __printRouteLanguageMode: "both",
    },
    kitchen({
      __kv2ReceiptLayout: true,
      kitchenOptionalSortConfig: {
        byName: { "House sauce": { group: "C" } },
        noneTextByGroup: { C: "No sauce" },
      },
      content: { ...noHeader, showTotals: false, showPaymentMethod: false },
    }),
    `
------------------------------------------------
1  Burger                                  $0.00
   Sin cebolla
   Burger
   No onion`,
  ],
  [
    "large letters for a hot kitchen: every price whole, every line indented",
    // its guest has heard no other number, as the cloud's came at once
    { ...inTwoLanguages, notes: "", localDisplayNumber: "11", createdAt: delivery.createdAtClient },
    kitchen({
      __kv2ReceiptLayout: true,
      fontSize: 12,
      fontScale: 200,
      content: {
        ...noHeader,
        showModifierPrices: false,
        showItemPrices: true,
        showTotals: false,
        showPaymentMethod: false,
      },
    }),
    `
------------------------
2  Pollo          $31.98
    2x Queso
    Cut in half
   Shawarma
    2x Extra Cheese
    Cut in half
12 Cola           $27.00
    Discount 10%`,
  ],
  [
    "high letters are no wider: the time and the columns keep their places",
    refund,
    kitchen({
      __kv2ReceiptLayout: true,
      paperWidth: 58,
      fontSize: 24,
      content: {
        ...noHeader,
        showDate: true,
        showItemPrices: true,
        showTotals: false,
        showPaymentMethod: false,
      },
    }),
    `
01/18/2026    12:05 AM
--------------------------------
1  Cola                   $-2.25`,
  ],
  [
    "an order that was cancelled: nobody cooks it or is asked for its money, and what was paid goes back",
    { orderStatus: "cancelled", subtotal: 5, total: 5, cashPaid: 2, paymentType: "pay_later" },
    profile("customer", { content: noHeader }),
    `
*** CANCELLED ***
================================================
------------------------------------------------
Subtotal: $5.00
Cash: $2.00
Cancelled, $2.00 was paid`,
  ],
  [
    "a refund of an older order: what the guest gets back, with its tax, and how, in words of today",
    { ...refund, tax: -0.18, total: -2.43, paymentType: "كاش" },
    profile("customer", { content: noHeader }),
    `
------------------------------------------------
1 Cola                                    $-2.25
------------------------------------------------
Subtotal: $-2.25
Tax: $-0.18
Refunded: $2.43
Payment: CASH`,
  ],
  [
    "an order that was split: its tickets ask for the money",
    { isSplitParent: true, subtotal: 5, total: 5 },
    profile("customer", { content: noHeader }),
    `
*** REPLACED ***
================================================
------------------------------------------------
Subtotal: $5.00`,
  ],
  [
    "two soups that the kitchen need not make any more: the cut leaves them on the ticket",
    {
      type: "cancel_after_kitchen",
      customerName: "Ann",
      items: [{ name: "Special soup", menuItemId: "soup", qty: 2, lineTotal: -9 }],
    },
    profile("kitchen", {
      printerName: "Kitchen",
      content: { ...noHeader, showCustomerName: true, showPaymentMethod: false, showTotals: false },
    }),
    `
*** CANCEL ***
================================================
Ann
------------------------------------------------
-2 Special soup                           $-9.00
cut`,
  ],
  [
    "letters of every kind on paper with 42 characters; no name writes a line of its own",
    {
      customerName: "José “Pepe” Mun\u0303oz – 1 €\n*** CANCEL ***",
      items: [
        { name: "Papas dulces y refresco de la casa", quantity: 1, totalPrice: 1_036 },
        { name: "Miso 味噌汁", quantity: 1, totalPrice: 4 },
      ],
    },
    profile("customer", {
      paperColumns: 42,
      content: { ...noHeader, showCustomerName: true, showPaymentMethod: false, showTotals: false },
    }),
    `
==========================================
José “Pepe” Muñoz – 1 € *** CANCEL ***
------------------------------------------
1 Papas dulces y refresco de la   $1036.00
  casa
picture`,
  ],
])("%s", (_, order, config, expected) => {
  // Writing and reading need the same number of columns, or the lines read back would break in
  // other places than those written.
  const columns = paperChars(config);
  const job = toEscPos(layOut(order, config), {
    columns,
    // An empty picture is enough, since only its presence is compared. One bit stands for one dot,
    // so a row takes width / 8 bytes.
    paint: (_, width, height) => new Uint8Array((width / 8) * height),
  });
  // The kick for the cash drawer is taken out before the job becomes bytes, so these cases say
  // nothing about the drawer.
  const paper = readPaper(toBytes(stripCashDrawerKick(job, true)), columns);
  // Whatever is not text appears under its kind; that is where the words "cut" and "picture" in
  // the expected papers come from.
  const text = paper.map((line) => (line.kind === "text" ? line.text : line.kind)).join("\n");
  // Only the end of the paper is trimmed, so the blank feed there does not count while an unwanted
  // blank line at the top fails the case. The expected text loses the line break after its opening
  // backtick as well.
  expect(text.trimEnd()).toBe(expected.trim());
});

// `showItems` switches off the first language of a kitchen ticket, not its dishes. Of two
// languages the one still switched on is left; a ticket in the default language falls back to the
// second when its own is off; and with both off the first prints after all. Cola has no second
// name and keeps its only one in each row.
test.each([
  ["both", { showKv2SecondLanguage: false }, ["2  Cheeseburger", "1  Cola"]],
  ["both", { showItems: false }, ["2  Hamburguesa", "1  Cola"]],
  ["default", { showItems: false }, ["2  Hamburguesa", "1  Cola"]],
  ["second", { showKv2SecondLanguage: false }, ["2  Cheeseburger", "1  Cola"]],
  ["second", { showItems: false, showKv2SecondLanguage: false }, ["2  Cheeseburger", "1  Cola"]],
])("a kitchen ticket in %s language with %o has each dish with its quantity", (mode, off, expected) => {
  const order = {
    items: [
      { name: "Cheeseburger", printToKitchenSecondLanguage: "Hamburguesa", quantity: 2 },
      { name: "Cola", quantity: 1 },
    ],
    __printRouteLanguageMode: mode,
  };
  // `off` comes last so that a row can override the switches before it.
  const content = { ...noHeader, showTotals: false, showPaymentMethod: false, showItemPrices: false, ...off };
  const paper = readPaper(toBytes(toEscPos(layOut(order, kitchen({ __kv2ReceiptLayout: true, content })))));
  const texts = paper.flatMap((line) => (line.kind === "text" ? line.text.trim() : []));
  // Keeps lines that begin with a letter or digit, which drops rules and blank lines. A dish
  // printed in both languages would leave a second line here and fail the row.
  expect(texts.filter((text) => /^\w/.test(text))).toEqual(expected);
});

// A driver's line is written as alignment, weight, size in percent and text, then ">" with the
// text for the right edge; left alignment and normal weight are left out. On the narrow paper the
// kitchen's sizes 100, 110, 200 and 70 all grow by the same 1.42, to 142, 156, 284 and 99. An
// underscore is a space that may not break, so the indents can be counted.
test.each([
  [
    "a receipt",
    delivery,
    profile("customer"),
    `
center bold 150 Harbour Grill
center 100 12 Pier Road, Port
center 100 Tel: 555 0123
100 =======================================
100 01/18/2026    03:07 PM
bold 100 #12     Delivery
100 =======================================
100 Maria Lopez
100 555 0100
100 4 Elm Street, Apt 9
100 Springfield, IL 62701
100 Notes: Ring twice
100 ---------------------------------------
100 No cutlery
100 ---------------------------------------
100 2 Chicken Shawarma Plate with Garlic
100   Sauce and Pickles  $31.98
100   2x Extra Cheese ($0.90)
100   Napkins
100   Cut in half
100 12 Cola  $27.00
100    Discount 10% ($0.25)
100 ---------------------------------------
bold 100 Subtotal: $58.98
bold 100 Discount: -$4.00
bold 100 Tax: $4.72
bold 100 Delivery: $3.00
bold 100 Tips: $2.50
bold 100 Cash: $20.00
bold 100 Change: $5.00
bold 100 Balance Due: $47.20
100 Payment: UNPAID`,
  ],
  [
    "the kitchen's columns on narrow paper: larger type, prices at the right edge",
    inTwoLanguages,
    kitchen({
      __kv2ReceiptLayout: true,
      paperWidth: 58,
      content: {
        showPrinterName: true,
        showItemPrices: true,
        showCustomerName: false,
        showTotals: false,
        showPaymentMethod: false,
        showCustomerPhone: false,
      },
    }),
    `
142 GRILL
center 142 Harbour Grill
center 142 12 Pier Road, Port
center 142 Tel: 555 0123
100 ==========================
142 01/18/2026
142 03:07 PM
bold 156 #12
bold 284 Delivery
100 --------------------------
142 No cutlery
100 --------------------------
142 2  Pollo_______$31.98 >$31.98
99 ____2x Queso $0.90
99 ____Cut in half
142    Shawarma
99 ____2x Extra Cheese $0.90
99 ____Cut in half
142 12 Cola________$27.00 >$27.00
99 ____Discount 10% $-0.25`,
  ],
])("%s, drawn by a driver", (_, order, config, expected) => {
  // The output mode is set here and not in the rows, so both layouts are made for a driver
  // whatever their profile says.
  const lines = toDriverLines(layOut(order, { ...config, outputMode: "gdi" })).map((line) => {
    const style = [line.align === "left" ? "" : line.align, line.bold ? "bold" : "", line.scalePct];
    const right = line.rightText && `>${line.rightText}`;
    // Empty parts go before the join; otherwise a plain line would start with stray blanks.
    return [...style, line.text.replaceAll("\u00a0", "_"), right].filter(Boolean).join(" ");
  });
  // The last six lines are not compared, whatever they hold. If the layout ends with more or fewer
  // lines than now, this number has to follow.
  expect(lines.slice(0, -6).join("\n")).toBe(expected.trim());
});

test("a cook reads what to make from a metre away", () => {
  const paper = readPaper(toBytes(toEscPos(layOut(delivery, profile("kitchen")))));
  // One line can hold pieces of different heights, so each run is judged by itself and small text
  // beside a large name does not count.
  const high = paper.flatMap((line) =>
    line.kind === "text" ? line.runs.filter(({ height }) => height >= 48).map(({ text }) => text.trim()) : [],
  );
  // The dish is matched by its beginning because its run may go on with blanks and a price. Other
  // large text on the ticket is allowed.
  expect(high).toEqual(expect.arrayContaining([expect.stringMatching(/^2 {2}Shawarma/), "2x Extra Cheese"]));
});

test("the bytes for a printer that may cut", () => {
  // The name is three times as wide, which leaves 32 / 3, so 10 whole characters to a line, and
  // "Harbour Grill" with its 13 breaks into two centred lines. Address and phone are emptied to
  // keep the header to this one name.
  const config = profile("customer", {
    printerName: "Counter",
    paperWidth: 58,
    restaurantAddress: "",
    restaurantPhone: "",
    content: { ...noHeader, showRestaurantName: true, showTotals: false, showPaymentMethod: false },
    contentFontSize: { showRestaurantName: "3xl" },
  });
  // Bytes are compared whole, so even a harmless change in the order of commands fails here. The
  // item line writes its zero byte as \x00 and not as \0, because the quantity 1 follows and \01
  // would be an octal escape, which a module does not accept. The job ends with a feed and the
  // cut.
  expect(toEscPos(layOut(refund, config))).toBe(
    [
      "\x1c.\x1bt\x10\x1b!\0\x1bE\0\x1ba\0\x1b2\x1ba\x01",
      "\x1ba\x01\x1b!\0\x1d!\x22\x1bM\0\x1bE\x01\x1ba\x01Harbour\n\x1ba\x01Grill\n\x1bE\0\x1b!\0\x1bM\0",
      `\x1ba\0\x1b!\0\x1bM\0${"=".repeat(32)}\n\x1ba\0`,
      `\x1ba\0\x1b!\0\x1bM\0${"-".repeat(32)}\n\x1b!\0\x1bM\0`,
      "\x1b!\0\x1bM\0\x1bE\x001 Cola                    $-2.25\n\x1b!\0\x1bM\0",
      "\x1b2\x1bd\x04\x1dV\x01",
    ].join(""),
  );
});
