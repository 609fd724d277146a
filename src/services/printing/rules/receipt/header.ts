/*
 * Writes the top of the paper as sections that the printer's settings switch on or off: banners,
 * the printer, the restaurant, times, the order's number and type, then the guest. Every writer
 * appends to the same sheet, so the calls in `writeHeader` fix the order on paper. Type and
 * alignment are state that stays on the sheet between calls, which is why writers set the
 * alignment they need and return to normal size. Sections without content also leave out their
 * rule.
 */
import { firstText, isRecord, textOf, wordOf } from "../../../../base/text";
import { getDisplayNumber, numberTold } from "../../../orders/rules/numbers";
import type { GuestInfo, OrderDoc } from "../../../orders/rules/order-document";
import { getOrderScheduledMs, type OrderRow } from "../../../orders/rules/order-row";
import { stateOf } from "../../../orders/rules/state";
import type { PrintedOrder } from "../order";
import { write, writeLine } from "../paper/steps";
import type { SectionKey } from "../printer-config";
import { firstPresent, widthOf } from "../text";
import { orderNames, withoutGuestMark } from "./order-names";
import { dateAndTime, orderTime } from "./order-time";
import {
  charsAcross,
  fragment,
  inWeight,
  rule,
  type Sheet,
  sectionLine,
  setAlign,
  setBold,
  setNormalSize,
  setSize,
} from "./sheet";
import { sizeOf } from "./type-size";

/** Everything above the items: who prints, which restaurant, which order, which guest. */
export function writeHeader(sheet: Sheet, order: PrintedOrder, now: number): void {
  const { content } = sheet.config;
  // Both banners can appear on one paper: a copy of a cancelled order says COPY first and
  // CANCELLED below it.
  if (order.__kitchenReceiptCopy === true) writeBanner(sheet, "*** COPY ***");
  const state = stateOf(order as OrderDoc);
  if (state === "cancelled" || state === "replaced") writeBanner(sheet, `*** ${state.toUpperCase()} ***`);
  if (content.showPrinterName) sectionLine(sheet, "showPrinterName", ticketName(sheet, order));
  writeRestaurant(sheet);
  setAlign(sheet, "left");
  if (content.showDate) {
    writeTime(sheet, orderTime(order, now));
    // it may have been taken days before: without this a cook takes its ticket for an old one
    const dueAt = getOrderScheduledMs(order as OrderRow);
    // Zero or less means that no time was set, and then no "Due:" line prints.
    if (dueAt > 0) writeTime(sheet, dueAt, "Due: ");
  }
  writeOrder(sheet, order);
  // the number was on a ticket before: a cook may take this one for the same
  if (order.type === "cancel_after_kitchen" && state !== "cancelled")
    sectionLine(sheet, "showOrderNumber", "*** CANCEL ***");
  else if (order.__kitchenAddition === true) sectionLine(sheet, "showOrderNumber", "*** ADDED ***");
  writeCustomer(sheet, order);
}

/** A reprint must not be cooked twice, and what was cancelled or has other tickets by now neither cooked nor paid. */
function writeBanner(sheet: Sheet, text: string): void {
  setAlign(sheet, "center");
  setSize(sheet, sizeOf(sheet.config, "showOrderNumber", "xlarge"));
  inWeight(sheet, "showOrderNumber", () => writeLine(sheet.steps, text));
  // The heading may be bold by its setting, so the weight is cleared before the rule and the
  // sections below.
  setBold(sheet, false);
  setNormalSize(sheet);
  setAlign(sheet, "left");
  rule(sheet, "=");
}

function ticketName({ config }: Sheet, order: PrintedOrder): string {
  // The route's names come before the printer's, as one printer may serve several routes: with the
  // label GRILL its own name stays off the ticket.
  return firstText(
    order.__printRouteLabel,
    order.__extraRouteLabel,
    order.__extraRouteId,
    order.__printRouteContext,
    config.printerName,
    config.name,
  );
}

function writeRestaurant(sheet: Sheet): void {
  const { content, restaurantName, restaurantAddress, restaurantPhone } = sheet.config;
  const [address, phone] = [textOf(restaurantAddress), textOf(restaurantPhone)];
  // A switch alone is not enough: an empty address or phone counts as not shown, and so cannot
  // cause the closing rule below.
  const showAddress = Boolean(content.showRestaurantAddress) && address !== "";
  const showPhone = Boolean(content.showRestaurantPhone) && phone !== "";
  setAlign(sheet, "center");
  if (content.showRestaurantName) {
    // An empty name still prints a word here, unlike address and phone, which are left out.
    sectionLine(sheet, "showRestaurantName", textOf(restaurantName) || "Restaurant", "center");
  }
  if (showAddress) {
    // Line breaks in the setting are kept, so "12 Pier Road\nPort" takes two centred lines.
    for (const text of address.split("\n"))
      sectionLine(sheet, "showRestaurantAddress", text.trim(), "center");
  }
  if (showPhone) sectionLine(sheet, "showRestaurantPhone", `Tel: ${phone}`, "center");
  if (content.showRestaurantName || showAddress || showPhone) rule(sheet, "=");
}

function writeTime(sheet: Sheet, time: number, label = ""): void {
  const [date, hour] = dateAndTime(time);
  const parts = [label + date, hour];
  const whole = parts.join("    ");
  // The date and hour take 22 characters. At 142 percent they need about 31, so on paper with 26
  // columns they go on two lines, while 32 columns of normal type hold them on one.
  const lines = fitsOneLine(sheet, [["showDate", whole]]) ? [whole] : parts;
  for (const text of lines) sectionLine(sheet, "showDate", text);
}

function fitsOneLine(sheet: Sheet, parts: [SectionKey, string][]): boolean {
  // Each part is measured as a share of the line in its own type, because characters of different
  // sizes cannot simply be added up. The left pad takes its share too, counted in normal
  // characters; the parts fit while the sum is at most 1.
  const shares = parts.map(([key, text]) => widthOf(text) / charsAcross(sheet, sizeOf(sheet.config, key)));
  return shares.reduce((sum, share) => sum + share, sheet.leftPad.length / sheet.paperChars) <= 1;
}

function writeOrder(sheet: Sheet, order: PrintedOrder): void {
  const { content, __kv2ReceiptLayout: kitchenColumns = false } = sheet.config;
  const names = orderNames(order, { kitchenColumns, withType: Boolean(content.showOrderType) });
  const label = content.showOrderNumber ? names.label : "";
  const type = content.showOrderType ? names.type : "";
  // A delivery service's name is enough to go on, even with number and type both switched off.
  if (names.provider === "" && label === "" && type === "") return;
  // The gap is measured together with the number, in the number's type.
  const parts: [SectionKey, string][] = [
    ["showOrderNumber", label + GAP],
    ["showOrderType", type],
  ];
  setAlign(sheet, "left");
  if (names.provider !== "") {
    sectionLine(sheet, "showOrderNumber", label);
    // The service's name follows the type's setting when types are shown and otherwise takes the
    // look of the number.
    sectionLine(sheet, content.showOrderType ? "showOrderType" : "showOrderNumber", names.provider);
  } else if (kitchenColumns || !fitsOneLine(sheet, parts)) {
    sectionLine(sheet, "showOrderNumber", label);
    sectionLine(sheet, "showOrderType", type);
  } else writeOrderLine(sheet, label, type);
  // guest and kitchen may hold a receipt of before, and the dishes are made once
  const before = numberTold(order as OrderRow);
  const isOther = before !== getDisplayNumber(order as OrderRow);
  // Example: an order first known as 11 and now as 12 prints "#12" and below it "(was #11)".
  // Without a number on the paper there is nothing to correct, so the line is left out.
  if (label !== "" && isOther) sectionLine(sheet, "showOrderNumber", `(was #${before})`);
  setBold(sheet, false);
  setNormalSize(sheet);
}

/**
 * Used for measuring and for writing alike; two different gaps would let a line overflow that was
 * found to fit.
 */
const GAP = "     ";

/** "#12     Walk In", each in its own size. */
function writeOrderLine(sheet: Sheet, label: string, type: string): void {
  // The pad is written once, before the first piece, and a single line end closes the line after
  // the last.
  write(sheet.steps, sheet.leftPad);
  if (label !== "") fragment(sheet, "showOrderNumber", label);
  if (label !== "" && type !== "") write(sheet.steps, GAP);
  if (type !== "") fragment(sheet, "showOrderType", type);
  sheet.steps.push({ step: "lineEnd" });
}

/** Lines about the guest, and the setting of the printer that shows them. */
interface GuestLines {
  /**
   * Address and delivery notes have no switch of their own: they go with the phone, so hiding the
   * phone hides them too.
   */
  section: "showCustomerName" | "showCustomerPhone";
  linesOf(order: PrintedOrder): string[];
}

/** What paper says of the guest, from top to bottom. The order's type stands beside its number, and a phone is there once. */
const GUEST: Record<keyof GuestInfo, GuestLines | "elsewhere"> = {
  orderType: "elsewhere",
  customerName: {
    section: "showCustomerName",
    linesOf: ({ customerName, name }) => [withoutGuestMark(firstText(customerName, name))],
  },
  customerPhone: {
    section: "showCustomerPhone",
    linesOf: ({ customerPhone, phone }) => [firstText(customerPhone, phone)],
  },
  customerPhoneNormalized: "elsewhere",
  deliveryAddress: { section: "showCustomerPhone", linesOf: addressLines },
};

function writeCustomer(sheet: Sheet, order: PrintedOrder): void {
  const { content, template } = sheet.config;
  const notes: GuestLines = { section: "showCustomerPhone", linesOf: deliveryNotes };
  // The keys of `GUEST` keep the order in which they are written, so moving an entry there moves
  // its line on paper. Delivery notes come last.
  const lines = [...Object.values(GUEST), notes]
    .flatMap((each) => (each === "elsewhere" ? [] : each))
    .filter(({ section }) => content[section])
    .flatMap(({ section, linesOf }) => linesOf(order).map((text) => ({ section, text })))
    .filter(({ text }) => text !== "");
  if (lines.length === 0) return;
  rule(sheet, "=");
  if (isKitchenTicket(template, content.kitchenStyle)) sheet.steps.push({ step: "lineSpacing", dots: 18 });
  for (const { section, text } of lines) sectionLine(sheet, section, text);
}

export function isKitchenTicket(template: unknown, kitchenStyle: unknown): boolean {
  // Either sign is enough; the items' layout asks the same question through this function, so
  // header and dishes agree.
  return wordOf(template) === "kitchen_ticket" || Boolean(kitchenStyle);
}

function deliveryNotes(order: PrintedOrder): string[] {
  const notes = firstText(order.deliveryNotes, order.delivery_notes);
  const secondLanguage = firstText(order.deliveryNotesZh, order.delivery_notes_zh);
  // The second language stands above the notes but never prints without them. Only the first line
  // of the notes carries the label.
  return notes === "" ? [] : [secondLanguage, ...`Notes: ${notes}`.split("\n")];
}

/** Street and town on a line each. */
function addressLines(order: PrintedOrder): string[] {
  const details = firstPresent(order.deliveryAddressDetails, order.delivery_address_details);
  if (isRecord(details)) {
    const unit = textOf(details.unit);
    const street = textOf(details.street);
    const zip = firstText(details.zipCode, details.zipcode, details.zip);
    const state = joined(" ", textOf(details.state), zip);
    // A unit prints only beside a street. With city, state and zip the second line reads
    // "Springfield, IL 62701".
    const lines = [
      street && joined(", ", street, unit && `Unit ${unit}`),
      joined(", ", textOf(details.city), state),
    ].filter((text) => text !== "");
    // Details without any usable field fall through to the address written as text.
    if (lines.length > 0) return lines;
  }
  const address = firstText(order.deliveryAddress, order.delivery_address, order.customerAddress);
  const parts = address
    .split(",")
    .map((part) => part.trim())
    .filter((part) => part !== "");
  // With fewer than three parts there is no telling street from town, so the text stays as it was
  // written.
  if (parts.length < 3) return address === "" ? [] : [address];
  // The last two parts are taken for the town: "4 Elm Street, Apt 9, Springfield, IL 62701" has
  // four and breaks after "Apt 9".
  return [parts.slice(0, -2).join(", "), parts.slice(-2).join(", ")];
}

function joined(separator: string, ...parts: string[]): string {
  // Empty parts go first, so a missing state or city leaves no separator behind.
  return parts.filter((part) => part !== "").join(separator);
}
