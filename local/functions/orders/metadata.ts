/*
 * Turns the loose data that a screen sends with an order into typed fields. Each field is read by
 * itself, and text or numbers that cannot be used become undefined or a plain default such as
 * walkin, main or NEW. The amount of a discount goes through readAmount instead, and the device's
 * totals are taken only when the screen prefers them.
 */
import { parseMoney } from "../../../src/base/money";
import { isRecord, recordOf, textOf } from "../../../src/base/text";
import { isOrderType } from "../../../src/services/orders/rules/customer-info";
import { readDiscountType } from "../../../src/services/orders/rules/discount";
import { passingFields } from "../../../src/services/orders/rules/metadata";
import type {
  GuestInfo,
  OrderDiscount,
  OrderMetadata,
  OrderTotals,
  SentMode,
} from "../../../src/services/orders/rules/order-document";
import { normalizePhone } from "../../../src/services/orders/rules/phones";
import { readAmount } from "./amounts";
import { readId } from "./store";

const SENT_MODES: SentMode[] = ["kitchen", "checkout", "back"];

/** What a screen says about its order. Anything unreadable counts as not said. */
export function readMetadata(sent: unknown): OrderMetadata & { viewId: string; taxExempt: boolean } {
  const given = recordOf(sent);
  // An empty text becomes undefined, so that the ?? chains below go on to the next name.
  const text = (name: keyof OrderMetadata) => textOf(given[name]) || undefined;
  const number = (name: keyof OrderMetadata) => parseMoney(given[name]);
  const phone = text("customerPhone");
  const guest = {
    orderType: isOrderType(given.orderType) ? given.orderType : "walkin",
    customerName: text("customerName"),
    customerPhone: phone,
    // customers are found by it, also those of screens that do not send it
    customerPhoneNormalized: text("customerPhoneNormalized") ?? (phone && normalizePhone(phone)),
    deliveryAddress: text("deliveryAddress"),
  } satisfies Record<keyof GuestInfo, unknown>;
  // The passing fields come first, so that a field which is read below wins over the same name in
  // them.
  return {
    ...passingFields(given),
    deviceId: text("deviceId"),
    viewId: readId(given.viewId) || "main",
    sentToKitchen: given.sentToKitchen === true,
    sentToKitchenAt: text("sentToKitchenAt"),
    // one that began as cancelled would keep its cash out of every report
    orderStatus: text("orderStatus")?.startsWith("AWAITING_") ? text("orderStatus") : "NEW",
    taxExempt: given.taxExempt === true,
    ...guest,
    orderDiscount: readDiscount(given.orderDiscount),
    displayNumber: text("localDisplayNumber") ?? text("displayNumber") ?? text("orderDisplayNumber"),
    localTotals: given.localTotalsPreferred === true ? readTotals(given.localTotals) : undefined,
    taxRate: number("taxRate"),
    sentMode: SENT_MODES.find((mode) => mode === given.sentMode),
    amountReceived: number("amountReceived"),
    changeDue: number("changeDue"),
    timeZone: text("timeZone") ?? text("timezone"),
  };
}

export function readDiscount(sent: unknown): OrderDiscount | undefined {
  const given = recordOf(sent);
  const type = readDiscountType(given.type);
  // The value is read only beside a known type. A value of 0 then gives no discount at all.
  const value = type && readAmount(given.value, "discount");
  return type && value ? { type, value } : undefined;
}

/** All three or none: a missing amount would make the order free. */
function readTotals(sent: unknown): OrderTotals | undefined {
  if (!isRecord(sent)) return undefined;
  const [subtotal, tax, total] = [sent.subtotal, sent.tax, sent.total].map(parseMoney);
  // Compared with undefined, because 0 is a real amount: an order of 0, 0 and 0 keeps its totals,
  // and one with a total below zero loses them.
  if (subtotal === undefined || tax === undefined || total === undefined || total < 0) return undefined;
  return { subtotal, tax, total };
}
