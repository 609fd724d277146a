/*
 * Builds three invented orders for the receipt preview: a paid delivery, a partly paid pickup and
 * a refund. Names, lines and amounts are fixed; only the creation time is worked out, at each
 * call. The orders differ on purpose in which optional fields they fill, so leaving a field out
 * matters as much as setting one.
 */
import { currentTime } from "../../../../base/clock";
import { MINUTE } from "../../../../base/time";
import type { PrintedOrder } from "../../../../services/printing/rules/order";

/** Orders that together show every kind of line that a receipt can have. */
export function sampleOrders(): { name: string; order: PrintedOrder }[] {
  // One time for all three, five minutes before the call. A caller that wants the same receipt
  // twice has to keep the result, as a later call gives a later time.
  const createdAt = currentTime() - 5 * MINUTE;
  // The amounts agree with each other and should be changed together. The delivery is 35.98 + 2.88
  // tax + 3 fee = 41.86, all paid by card. The pickup is 29.50 - 2.95 discount + 2.12 tax + 1 fee
  // = 29.67, of which 20 is paid and 9.67 open. The refund has negative amounts: -4 - 0.32 =
  // -4.32.
  return [
    {
      name: "DoorDash",
      order: {
        createdAt,
        displayNumber: "A1B2C3D4",
        source: "doordash",
        orderType: "delivery",
        customerName: "Maria Lopez",
        customerPhone: "(207) 555-0150",
        deliveryAddress: "4 Elm Street, Apt 9, Springfield, IL 62701",
        deliveryNotes: "Ring twice",
        items: [
          {
            name: "Chicken Shawarma Plate with Pickles and Garlic Sauce",
            printToKitchenSecondLanguage: "Plato de shawarma de pollo",
            quantity: 2,
            totalPrice: 31.98,
            path: [
              {
                id: "cheese",
                label: "Extra Cheese (+$0.90)",
                price: 0.9,
                count: 2,
                printToKitchenSecondLanguage: "Más queso",
              },
              { id: "__note__", __src: "note", label: "Cut in half" },
            ],
          },
          { name: "Lemonade", printToKitchenSecondLanguage: "Limonada", quantity: 1, totalPrice: 4 },
        ],
        subtotal: 35.98,
        tax: 2.88,
        serviceFees: [{ name: "Delivery", amount: 3 }],
        total: 41.86,
        cardPaid: 41.86,
        amountPaid: 41.86,
        paymentStatus: "paid",
      },
    },
    {
      name: "Partly paid",
      order: {
        createdAt,
        orderNumber: "28",
        orderType: "pickup",
        customerName: "Table 6",
        notes: "No cutlery",
        items: [
          { name: "Miso Soup 味噌汁", quantity: 2, totalPrice: 11 },
          {
            name: "Grilled Salmon",
            quantity: 1,
            totalPrice: 18.5,
            path: [{ id: "rice", label: "Brown Rice" }],
          },
        ],
        subtotal: 29.5,
        discountAmount: 2.95,
        tax: 2.12,
        total: 29.67,
        serviceFees: [{ name: "Service", amount: 1 }],
        cashPaid: 20,
        amountPaid: 20,
      },
    },
    {
      name: "Refund",
      order: {
        createdAt,
        orderNumber: "28-R1",
        type: "refund",
        paymentType: "cash",
        items: [{ name: "Lemonade", quantity: 1, totalPrice: -4 }],
        subtotal: -4,
        tax: -0.32,
        total: -4.32,
      },
    },
  ];
}
