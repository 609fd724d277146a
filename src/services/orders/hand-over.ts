import { currentTime } from "../../base/clock";
import { taskKey } from "../outbox/entries";
import { notedAt, openJournal } from "../outbox/journal";
import { enqueue, onUnsentWork, QUEUES, readTask } from "../outbox/tasks";
import { takeLocalDisplayNumber } from "./display-counter";
import { readResolvedOrder } from "./resolves";
import { type CustomerInfo, customerFields } from "./rules/customer-info";
import type { OrderLine } from "./rules/items/line";
import { noteLines } from "./rules/items/notes";
import { toOrderItem } from "./rules/items/written-line";
import { type PassingFields, passingFields } from "./rules/metadata";
import type { ClientOrderId } from "./rules/order-document";
import type { OrderRow } from "./rules/order-row";
import { HELD_BACK } from "./rules/state";
import { orderOfTask } from "./rules/today/queued-work";
import { calculateCartTotalsFromCart, type OrderTerms, storedTotals } from "./rules/totals";

/** An order as a screen has taken it down. */
export interface TakenOrder extends Omit<PassingFields, "notes" | "scheduledFor" | "createdAtClient"> {
  /** Names the order for good: handed over again under the same key, it is still one order. */
  key: string;
  lines: readonly OrderLine[];
  /** The order's own note, beyond those among its lines. */
  note: string;
  customer: CustomerInfo;
  terms: OrderTerms;
  /** Milliseconds; nothing for an order that is made at once. */
  readyAt?: number | undefined;
  viewId: string;
  /** Where the screen's unpaid orders are not called as those of the order screen are. */
  paymentType?: "pay_later" | "pending";
  /** The kitchen begins once the money is there: nobody was there to see who has ordered. */
  isPaidFirst?: boolean;
  /** The number from `claimDisplayNumber`, where somebody has just tapped. */
  claimed?: number;
  /** When the order was taken, and which number the guest was told, where that was before now. */
  before?: { takenAt: number | undefined; displayNumber: string | undefined };
}

interface HandedOver {
  /** The order as the board shows it from now on. */
  order: OrderRow;
}

/** Whether the order of this key has been handed over here, also if a screen has forgotten that. */
function isHandedOver(key: string): boolean {
  return (readTask(QUEUES.checkout, key) ?? readResolvedOrder(key)) !== undefined;
}

/** The same after a power cut: then only the journal still knows of an order that had been sent by then. */
export async function wasHandedOver(key: string): Promise<boolean> {
  const noted = notedAt(taskKey(QUEUES.checkout, key)).catch(() => undefined);
  return isHandedOver(key) || (await noted) !== undefined;
}

/**
 * A browser that ends at the wrong moment can forget that a cart was cleared. The queue and its journal know better, though
 * perhaps only after a while: the cart is cleared as soon as they say that its order was taken.
 */
export function clearWhenTaken(
  key: string,
  cart: { isOpen(): boolean; isEmpty: boolean; clear(): void },
): void {
  // the order that is taken next is to reach the disk as soon as it is tapped
  openJournal();
  const end = onUnsentWork(() => check());
  check();
  if (!cart.isEmpty) wasHandedOver(key).then(check);

  function check(isKnown = isHandedOver(key)): void {
    const isOpen = cart.isOpen();
    if (isOpen && isKnown) cart.clear();
    if (!isOpen || isKnown) end();
  }
}

/**
 * Makes an order safe on the device, from where it finds its way to the cloud. `checkout` is paid next, `kitchen` goes
 * to the kitchen unpaid. Fails with a sentence for the cashier when the device could not store it: then it is not taken.
 */
export function handOver(taken: TakenOrder, way: "checkout" | "kitchen"): HandedOver {
  const { key, lines, note, customer, terms, readyAt, paymentType, isPaidFirst, claimed, before } = taken;
  const now = currentTime();
  const isForKitchen = way === "kitchen";
  // the kitchen reads a note as a line of its own; on a bill a free one is no line
  const sold = isForKitchen ? lines : lines.filter((line) => !line.isNote || line.unitPrice > 0);
  if (sold.length === 0) throw new Error("Cart is empty.");
  const notes = noteLines(...lines.filter((line) => !sold.includes(line)).map((line) => line.note), note);
  // the order keeps the number that the guest was told, also when somebody taps again
  const known = readTask(QUEUES.checkout, key)?.payload;
  const number =
    (known && "localDisplayNumber" in known && known.localDisplayNumber) || before?.displayNumber;
  const { discount, taxExempt, taxRate } = terms;
  const { subtotal, tax, total } = storedTotals(calculateCartTotalsFromCart([...sold], terms));
  const task = enqueue(
    QUEUES.checkout,
    {
      id: key,
      type: "m2_placeOrder",
      payload: {
        clientOrderId: key,
        ...passingFields({
          ...taken,
          notes: notes.join("\n"),
          scheduledFor: readyAt,
          // the order, its number and its day belong together
          createdAtClient: before?.takenAt ?? now,
        }),
        cartItems: sold.map(toOrderItem),
        paymentType: paymentType ?? (isForKitchen ? "pending" : "pay_later"),
        taxExempt,
        taxRate,
        customerInfo: customerFields(customer),
        ...(discount?.type &&
          discount.value > 0 && { orderDiscount: { type: discount.type, value: discount.value } }),
        localDisplayNumber: number ?? takeLocalDisplayNumber(now, claimed),
        localTotals: { subtotal, tax, total },
        localTotalsPreferred: true,
        sentMode: way,
        ...(isPaidFirst && HELD_BACK),
      },
    },
    now,
  );
  const order = orderOfTask(task as Parameters<typeof orderOfTask>[0], taxRate)!;
  const marks = {
    clientOrderId: key as ClientOrderId,
    taxRate,
    ...(isPaidFirst ? HELD_BACK : { sentToKitchen: isForKitchen }),
  };
  return { order: { ...order, ...marks, ...(paymentType && { paymentType }) } };
}
