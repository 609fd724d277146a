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

export type GuestText = Exclude<keyof CustomerInfo, "orderType">;

interface OrderTypeTerms {
  /** What screens call it. */
  word: string;
  /** Whether staff choose it on the order screen. */
  isOffered: boolean;
  /** What has to be known of the guest before the order can be taken. */
  needs: readonly GuestText[];
}

export const ORDER_TYPES: Record<OrderType, OrderTypeTerms> = {
  walkin: { word: "Walk-in", isOffered: true, needs: [] },
  pickup: { word: "Pickup", isOffered: true, needs: ["phone"] },
  delivery: { word: "Delivery", isOffered: true, needs: ["name", "phone", "deliveryAddress"] },
  online: { word: "Online", isOffered: false, needs: [] },
  kiosk: { word: "Kiosk", isOffered: false, needs: [] },
};

const GUEST_TEXTS: Record<GuestText, string> = {
  name: "customer name",
  phone: "phone number",
  deliveryAddress: "address",
};

export const isOrderType = (word: unknown): word is OrderType =>
  typeof word === "string" && Object.hasOwn(ORDER_TYPES, word);

/** As other programs and older screens spell it. */
const SPELLINGS: Record<string, OrderType> = {
  "pick-up": "pickup",
  deliver: "delivery",
  delevery: "delivery",
};

function normalizeOrderType(type: unknown): OrderType {
  const word = wordOf(type);
  if (isOrderType(word)) return word;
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
export function validateCustomerOrderInfo(guest: CustomerInfo): string | undefined {
  const { word, needs } = ORDER_TYPES[guest.orderType];
  const missing = needs.find((text) => textOf(guest[text]) === "");
  return missing && `${word} requires ${GUEST_TEXTS[missing]}.`;
}
