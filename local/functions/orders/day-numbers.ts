import { parseMoney } from "../../../src/base/money";
import {
  displaySequence,
  orderNumberOf,
  panelDisplayNumber,
} from "../../../src/services/orders/rules/numbers";
import type { Transaction } from "../../database/types";

interface Wanted {
  branch: string;
  /** YYYYMMDD */
  day: string;
  /** The number that the device already shows; empty when it shows none. */
  displayNumber: string;
  /** Numbered at the front counter, else among the kiosk and online orders. */
  panel: boolean;
}

interface Numbers {
  orderNumber: string;
  displayNumber: string;
  orderDaySeq: number;
  displaySlot: string;
  slotDaySeq: number;
}

/**
 * The next numbers of the day. A device's display number is kept unless another order of the day has it.
 * `orderDays/{day}` counts; one document below it for each display number says that it is taken.
 */
export function takeNumbers(
  transaction: Transaction,
  { branch, day, displayNumber, panel }: Wanted,
): Numbers {
  const path = `branches/${branch}/orderDays/${day}`;
  const counters = transaction.get(path)?.fields ?? {};
  const displaySlot = panel ? "panel" : "other";
  const last = parseMoney(counters[displaySlot]) ?? (panel ? 0 : 99);
  const isFree = (number: string) => !transaction.get(`${path}/displayNumbers/${number}`);

  let slotDaySeq = displaySequence(displayNumber);
  let given = displayNumber;
  if (slotDaySeq === 0 || !isFree(given)) {
    slotDaySeq = last;
    do {
      slotDaySeq += 1;
      given = panel ? panelDisplayNumber(slotDaySeq) : String(slotDaySeq);
    } while (!isFree(given));
  }

  const orderDaySeq = (parseMoney(counters.orders) ?? 0) + 1;
  transaction.merge(path, { orders: orderDaySeq, [displaySlot]: Math.max(last, slotDaySeq) });
  const orderNumber = orderNumberOf(day, orderDaySeq);
  transaction.set(`${path}/displayNumbers/${given}`, { orderNumber });
  return { orderNumber, displayNumber: given, orderDaySeq, displaySlot, slotDaySeq };
}
