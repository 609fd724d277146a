import { firstText, recordOf, textOf, wordOf } from "../../../base/text";
import type { GuestInfo, OrderType } from "./order-document";
import { normalizePhone } from "./phones";

/** For whom an order is, and how it reaches them. */
export interface CustomerInfo {
  orderType: OrderType;
  name: string;
  phone: string;
  /** Stays when the order is no delivery any more: it may become one again. */
  deliveryAddress: string;
}

export const WALK_IN: CustomerInfo = { orderType: "walkin", name: "", phone: "", deliveryAddress: "" };

/** All that was said of the guest, beside the way in which he gets his order. */
export const guestTexts = ({ orderType, ...texts }: CustomerInfo): string[] => Object.values(texts);

export const ORDER_TYPES = {
  walkin: "Walk-in",
  pickup: "Pickup",
  delivery: "Delivery",
  online: "Online",
  kiosk: "Kiosk",
} satisfies Record<OrderType, string>;

/** As other programs and older screens spell it. */
const SPELLINGS: Record<string, OrderType> = {
  "pick-up": "pickup",
  deliver: "delivery",
  delevery: "delivery",
};

function normalizeOrderType(type: unknown): OrderType {
  const word = wordOf(type);
  if (Object.hasOwn(ORDER_TYPES, word)) return word as OrderType;
  return Object.hasOwn(SPELLINGS, word) ? SPELLINGS[word]! : "walkin";
}

/** From an order, or what the device has kept. What it does not say is empty. */
export function readCustomerInfo(stored: unknown): CustomerInfo {
  const { orderType, customerName, name, customerPhone, phone, deliveryAddress, address } = recordOf(stored);
  return {
    orderType: normalizeOrderType(orderType),
    name: firstText(customerName, name),
    phone: firstText(customerPhone, phone),
    deliveryAddress: firstText(deliveryAddress, address),
  };
}

/** The same as orders keep it. */
export function customerFields({
  orderType,
  name,
  phone,
  deliveryAddress,
}: CustomerInfo): Required<GuestInfo> {
  return {
    orderType,
    customerName: name,
    customerPhone: phone,
    customerPhoneNormalized: normalizePhone(phone),
    deliveryAddress,
  };
}

/** What has to be known before the order can be taken; nothing when that is all there. */
export function validateCustomerOrderInfo({
  orderType,
  name,
  phone,
  deliveryAddress,
}: CustomerInfo): string | undefined {
  if (orderType === "pickup" && textOf(phone) === "") return "Pickup requires phone number.";
  if (orderType !== "delivery") return undefined;
  if (textOf(name) === "") return "Delivery requires customer name.";
  if (textOf(phone) === "") return "Delivery requires phone number.";
  return textOf(deliveryAddress) === "" ? "Delivery requires address." : undefined;
}
