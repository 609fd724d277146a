import type { OrderDoc } from "../../orders/rules/order-document";

/**
 * What can be printed: an order document, a local order, an order inside a print job, a report
 * that looks like an order. Each writer has its own names and types for some fields, so nothing is taken for
 * granted: fields are read by `textOf`, `firstText` and `parseMoney`.
 */
export type PrintedOrder = { [Field in keyof OrderDoc | OrderSpelling | PrintMark]?: unknown };

/** Fields that tell how one print differs from a plain receipt. They ride on the order and are never stored. */
type PrintMark =
  /** The route that is printed: prices and labels of a kitchen ticket follow from "kitchen". */
  | "__printRouteContext"
  /** The name on top of the ticket, before the two of an extra kitchen route. */
  | "__printRouteLabel"
  | "__extraRouteLabel"
  | "__extraRouteId"
  /** "default", "second" or "both": the languages that print; the forced one wins over the route's. */
  | "__printRouteLanguageMode"
  | "__forcedRouteLanguageMode"
  | "__forceShowItemPrices"
  /** The ticket of a kitchen printer with its own columns. */
  | "__kv2ReceiptLayout"
  | "__kv2Advance"
  /** True on a reprint. */
  | "__kitchenReceiptCopy"
  | "__kitchenAddition";

/** What a caller's own items say about their print. */
export interface ItemMarks {
  /** Prints without a quantity, as the lines of a report do. */
  hideQty?: unknown;
  /** A finished second-language line that a kitchen app supplies, with its indent. */
  __kv2SecondLanguageLine?: unknown;
  __kv2NameIndent?: unknown;
}

type OrderSpelling =
  | "daySeq"
  | "dailySeq"
  | "created_at"
  | "paid_at"
  | "updated_at"
  | "orderTypeLabel"
  | "provider"
  | "externalProvider"
  | "providerOrderId"
  | "orderoutDeliveryProvider"
  | "orderoutDeliveryProviderRaw"
  | "deliveryProvider"
  | "fulfillmentProvider"
  | "paymentProvider"
  | "name"
  | "customer"
  | "dropoff"
  | "recipient"
  | "phone"
  | "delivery_address"
  | "customerAddress"
  | "deliveryAddressDetails"
  | "delivery_address_details"
  | "deliveryNotes"
  | "delivery_notes"
  | "deliveryNotesZh"
  | "delivery_notes_zh"
  | "note"
  | "orderNotes"
  | "kitchenOptionalSortConfig"
  | "kitchenItemCategorySortConfig"
  | "payload"
  | "orderItems"
  | "receiptItems"
  | "displayItems"
  | "lineItems"
  | "cart"
  | "cartItems"
  | "subTotal"
  | "sub_total"
  | "taxAmount"
  | "tax_total"
  | "totalAmount"
  | "service_fee_amount"
  | "serviceFeeRate"
  | "serviceFeePercent"
  | "tip"
  | "gratuityAmount"
  | "gratuity"
  | "serviceCharge"
  | "change";
