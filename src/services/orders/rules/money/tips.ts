import { type Cents, centsOf, readCents, readNumber } from "../../../../base/money";
import type { OrderDoc, PaymentEntry } from "../order-document";
import { chargedTip, idsOf, paymentsOf, recordsOf } from "./taken";

/** Money that passes the counter with a payment and is none of the order's. */

const TIP_FIELDS = ["tipAmount", "tip", "gratuityAmount", "gratuity", "serviceCharge"] as const;
type Tipped = { [Field in (typeof TIP_FIELDS)[number] | "tipCents"]?: unknown };

/** The tips of an order: as it says itself, else as its payments do. */
export function tipsOf(order: OrderDoc): Cents {
  const tips = tipField(order) || tipCents(order) || sumTips(order.payments) || sumTips(order.paymentsV2);
  return Math.max(0, tips);
}

/** The first field that is there decides, also when it says 0. */
function tipField(record: Tipped): Cents {
  return centsOf(TIP_FIELDS.map((field) => record[field]).find((tip) => tip !== undefined && tip !== null));
}

const tipCents = (record: Tipped) => Math.trunc(readNumber(record.tipCents) ?? 0);

/** What came with one payment beside its amount for the order. */
export function tipOf(entry: PaymentEntry): Cents {
  return tipCents(entry) || tipField(entry) || chargedTip(entry);
}

function sumTips(payments: PaymentEntry[] | undefined): Cents {
  const seen = new Set<string>();
  let tips = 0;
  for (const entry of recordsOf(payments)) {
    const ids = idsOf(entry);
    if (!ids.some((id) => seen.has(id))) tips += tipOf(entry);
    for (const id of ids) seen.add(id);
  }
  return tips;
}

/** The change that a guest got back: as the order says, else as its last cash payment does. */
export function changeOf(order: OrderDoc): Cents {
  const stated = centsOf(order.changeDue);
  if (stated > 0) return stated;
  const last = paymentsOf(order).findLast(({ way = "cash" }) => way === "cash");
  if (!last) return 0;
  const { changeDue, amountReceived } = last.entry;
  return Math.max(0, readCents(changeDue) ?? centsOf(amountReceived) - last.cents);
}
