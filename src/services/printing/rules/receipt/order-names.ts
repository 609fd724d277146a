/*
 * Derives the three names of an order from fields that different sources fill differently. The
 * provider is settled first, because it decides whether the label leads with the number or with
 * the guest's name. The number then comes from a chain of fallbacks that ends at the order's id,
 * and the type is reduced to a few known words. Nothing is stored, and fields that are absent
 * simply let the next candidate through.
 */
import { readNumber } from "../../../../base/money";
import { firstText, isRecord, textOf, wordOf } from "../../../../base/text";
import type { OrderDoc } from "../../../orders/rules/order-document";
import { originOf } from "../../../orders/rules/origin";
import { platformOnPaper } from "../../../orders/rules/platforms";
import type { PrintedOrder } from "../order";
import { firstPresent } from "../text";

/** What a ticket calls the order: its number as staff say it, its type, and who delivers it. */
interface OrderNames {
  /** "#12", or the guest's name on a delivery order without a number of its own. */
  label: string;
  /** "Pickup", "Walk In" */
  type: string;
  /** "DoorDash Pickup", "Uber Eats Delivery"; empty for the restaurant's own orders. */
  provider: string;
}

export function orderNames(
  order: PrintedOrder,
  options: { kitchenColumns: boolean; withType: boolean },
): OrderNames {
  const provider = providerName(order);
  const ownLabel = textOf(order.orderTypeLabel);
  const type = ownLabel || capitalised(orderType(order));
  const service = options.withType ? `${provider} ${type}`.trim() : provider;
  // The order's own type label replaces the whole provider text, not just its type: with a label
  // "Express", a DoorDash order reads "Express" in both places.
  return {
    label: numberLabel(order, provider !== "" || options.kitchenColumns, provider !== ""),
    type,
    provider: provider === "" ? "" : ownLabel || service,
  };
}

function numberLabel(order: PrintedOrder, byNumber: boolean, hasProvider: boolean): string {
  const guest = isDoorDash(order) ? guestOfDelivery(order) : "";
  const number = shownNumber(order);
  // Without a provider or kitchen columns the guest's name wins, and a number is used in its
  // stored form, not cut to three characters.
  if (!byNumber) return guest || hashed(storedNumber(order));
  if (guest !== "" && !hasProvider && number === "") return guest;
  return hashed(number || guest);
}

function hashed(number: string): string {
  return number === "" || number.startsWith("#") ? number : `#${number}`;
}

/** Delivery numbers are long; couriers are told the last three characters. */
function shownNumber(order: PrintedOrder): string {
  const number = firstText(order.displayNumber, order.orderDisplayNumber);
  const bare = number.replace(/^#/, "");
  // "A1B2C3D4" becomes "#3D4". A number that is not 6 to 12 hex digits, such as "A7-31", goes on
  // to storedNumber unchanged.
  if (isDoorDash(order) && /^[0-9a-f]{6,12}$/i.test(bare)) return `#${bare.slice(-3).toUpperCase()}`;
  return storedNumber(order);
}

/**
 * The order of the steps is the priority: display number, the day's counter, the order number,
 * then the last six characters of the id. A counter of 12.7 gives "12"; zero or less counts as
 * none.
 */
function storedNumber(order: PrintedOrder): string {
  const shown = firstText(order.displayNumber, order.orderDisplayNumber);
  if (shown !== "") return shown;
  const daily = readNumber(firstPresent(order.orderDaySeq, order.daySeq, order.dailySeq)) ?? 0;
  if (daily > 0) return String(Math.trunc(daily));
  const number = textOf(order.orderNumber);
  // "20260118-001-A" yields "001" and "A", and Number drops the zeros, giving "1-A". "001+002"
  // does not match and is kept whole.
  const [, counter, suffix = ""] = /^\d{8}-(\d+)(?:-(.*))?$/.exec(number) ?? [];
  if (counter !== undefined) return [Number(counter), suffix.trim()].filter((part) => part !== "").join("-");
  return number || textOf(order.id).slice(-6);
}

/**
 * Wider than its name: a providerOrderId or a display number of exactly eight hex digits is
 * enough, whatever the source says.
 */
function isDoorDash(order: PrintedOrder): boolean {
  const bare = firstText(order.displayNumber, order.orderDisplayNumber).replace(/^#/, "");
  return (
    firstText(order.source, order.provider, order.externalProvider).toLowerCase().includes("doordash") ||
    textOf(order.providerOrderId) !== "" ||
    /^[0-9a-f]{8}$/i.test(bare)
  );
}

function guestOfDelivery(order: PrintedOrder): string {
  const part = (record: unknown, field: string) => (isRecord(record) ? record[field] : undefined);
  return withoutGuestMark(
    firstText(
      order.customerName,
      order.name,
      part(order.customer, "name"),
      part(order.customer, "firstName"),
      part(order.dropoff, "contactGivenName"),
      part(order.recipient, "name"),
      part(order.recipient, "firstName"),
    ),
  );
}

/** Orders without an account carry "(g)" behind the name. */
export function withoutGuestMark(name: string): string {
  // Only a mark at the very end is removed, in either case: "Ann (G)" becomes "Ann".
  return name.replace(/\s*\(g\)\s*$/i, "").trim();
}

/**
 * The order of the tests matters. Pickup comes before the website test, so a website pickup stays
 * "pickup" while a website delivery becomes "online". Without a type the result is empty, even for
 * a website order.
 */
function orderType(order: PrintedOrder): string {
  const type = wordOf(firstText(order.orderType, order.type));
  if (type === "") return "";
  if (type.includes("pick")) return "pickup";
  if (originOf(order as OrderDoc) === "website") return "online";
  if (type.includes("deliv")) return "delivery";
  if (type.includes("walk")) return "walk in";
  return type.includes("dine") ? "dine in" : type;
}

function capitalised(words: string): string {
  // Raises a letter only where no letter, digit or underscore precedes it, so "walk in" becomes
  // "Walk In" and capitals inside a word stay.
  return words.replace(/(?<![A-Za-z0-9_])[a-z]/g, (letter) => letter.toUpperCase());
}

/**
 * An empty result is what orderNames takes as the restaurant's own order.
 */
function providerName(order: PrintedOrder): string {
  return platformOnPaper([
    order.orderoutDeliveryProvider,
    order.orderoutDeliveryProviderRaw,
    order.provider,
    order.externalProvider,
    order.deliveryProvider,
    order.fulfillmentProvider,
    order.source,
    order.orderSource,
    order.paymentProvider,
  ]);
}
