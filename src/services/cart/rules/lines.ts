import { recordOf, textOf } from "../../../base/text";
import {
  addUnits,
  isSameDish,
  newLineId,
  type OrderLine,
  readLine,
  readLines,
  takeUnits,
  voidedUnits,
  withPath,
} from "../../orders/rules/items/line";
import { noteItemId, noteLines } from "../../orders/rules/items/notes";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { moneyOf } from "../../orders/rules/money/money";
import type { OrderDoc, OrderItem } from "../../orders/rules/order-document";
import { takesAdditionsOnly } from "../../orders/rules/payment-state";

/** A line while it is in a cart. */
export interface CartLine extends OrderLine {
  /** By which the screen opens its menu for this line again. Only that screen looks into them; no order has them. */
  picks?: unknown;
  /** Who has voided it here, and why, where a screen asks for that. */
  voidNote?: VoidNote | undefined;
}

/** In which category it was sold, as far as it knows: there its dish is asked for other things than elsewhere. */
export function categoryOf({ picks, categoryId = "" }: CartLine): string {
  return textOf(recordOf(picks).category) || categoryId;
}

interface VoidNote {
  voidReason: string;
  voidedBy: string;
}

/**
 * What − and × do: they `remove` what only this device has, and `void` what the cloud has. To an order that stays as it was
 * paid lines can be added, `addOnly`: its own are locked. While something is due on it, those that were added since can be
 * changed, too: `changeAdded`.
 */
export const CART_MODES = ["remove", "void", "addOnly", "changeAdded"] as const;
export type CartMode = (typeof CART_MODES)[number];

type Lines = readonly CartLine[];

/** The lines of an order that is opened again. */
export function openLines(items: readonly OrderItem[], mode: CartMode): CartLine[] {
  // what only this device has is as new as a line that is tapped now
  return readLines(items).map(({ stored, ...line }) => (mode === "remove" ? line : { ...line, stored }));
}

/** For an order that the cloud has. Where no time is said, its lines are locked from the first payment on. */
export function modeOfOrder(order: OrderDoc, now?: number): CartMode {
  if (!takesAdditionsOnly(order, now)) return "void";
  return moneyOf(order).due > 0 ? "changeAdded" : "addOnly";
}

/** Whether the order in the cart stays as it was paid. */
export const isPaidOrder = (mode: CartMode) => mode === "addOnly" || mode === "changeAdded";

export function isLocked(line: CartLine, mode: CartMode): boolean {
  if (mode === "changeAdded") return line.stored !== undefined && !line.stored.addedAfterPayment;
  return mode === "addOnly" && line.stored !== undefined;
}

/** What a tap adds: equal dishes stand on one line, but never on one that the order has already. */
export function addLine(lines: Lines, line: CartLine): { lines: CartLine[]; lineId: string } {
  const same = lines.find((other) => !other.voided && !other.stored && isSameDish(other, line));
  if (!same) return { lines: [...lines, line], lineId: line.lineId };
  return { lines: replaceLine(lines, addUnits(same, line)), lineId: same.lineId };
}

/** The line under the same id, as it is now. */
export function replaceLine(lines: Lines, line: CartLine): CartLine[] {
  return lines.map((other) => (other.lineId === line.lineId ? line : other));
}

/** Gives units a line of their own, for what is chosen for them alone. */
export function separateUnits(
  lines: Lines,
  lineId: string,
  count: number,
): { lines: CartLine[]; lineId: string } {
  const line = lines.find((other) => other.lineId === lineId);
  if (!line || count >= line.quantity) return { lines: [...lines], lineId };
  const { taken, left } = takeUnits(line, count);
  const own = { ...taken, lineId: newLineId() };
  return { lines: lines.flatMap((other) => (other === line ? [left, own] : other)), lineId: own.lineId };
}

/** Takes units off a line, or all of them. Voided ones stay in the order and are listed by themselves. */
export function takeAway(
  lines: Lines,
  lineId: string,
  count: number,
  mode: CartMode,
  voidNote?: VoidNote,
): CartLine[] {
  const line = lines.find((other) => other.lineId === lineId);
  if (!line || line.voided) return [...lines];
  const { taken, left } = takeUnits(line, count);
  const stays = mode === "void" || (mode === "changeAdded" && line.stored !== undefined);
  if (!stays || line.isNote) {
    return left.quantity > 0 ? replaceLine(lines, left) : lines.filter((other) => other !== line);
  }
  const before = lines.find(
    (other) => isVoidedNow(other) && (isPartOf(other, line) || isSameDish(other, line)),
  );
  if (left.quantity > 0) {
    const changed = replaceLine(lines, left);
    if (before) return replaceLine(changed, addUnits(before, taken));
    return [...changed, { ...voidedUnits(taken), voidNote }];
  }
  const voided = { ...line, voided: true, voidNote };
  // a line that the order has keeps its place there, also beside an equal one
  if (!before || before.stored) return replaceLine(lines, voided);
  return replaceLine(lines, addUnits(voided, before)).filter((other) => other !== before);
}

/** Gives a line back what was voided of it in this cart, until it has so many units: of those the order has lost none. */
export function putBack(lines: Lines, lineId: string, quantity: number): CartLine[] {
  const line = lines.find((other) => other.lineId === lineId);
  const voided = line && lines.find((other) => isVoidedNow(other) && isPartOf(other, line));
  if (!voided || !line.stored) return [...lines];
  // equal dishes of other lines may have been voided with it
  const missing = Math.min(quantity, readLine(line.stored).quantity) - line.quantity;
  if (missing <= 0) return [...lines];
  const { taken, left } = takeUnits(voided, missing);
  const changed = replaceLine(lines, addUnits(line, taken));
  return left.quantity > 0 ? replaceLine(changed, left) : changed.filter((other) => other !== voided);
}

function isVoidedNow({ voided, stored }: CartLine): boolean {
  return voided && !(stored && readLine(stored).voided);
}

/** Units of a line can differ by a cent. Those that were voided before it changed are another dish. */
function isPartOf(part: CartLine, line: CartLine): boolean {
  const { voidsLineId, unitPrice } = part;
  const isOfLine = voidsLineId === line.lineId && Math.abs(unitPrice - line.unitPrice) < 0.01;
  return isOfLine && isSameDish({ ...part, unitPrice: line.unitPrice }, line);
}

/** Another text and price for one unit; an empty text takes the note away, and a note by itself along. */
export function setNote(lines: Lines, lineId: string, text: string, price: number): CartLine[] {
  const note = noteLines(text).join("\n");
  return lines.flatMap((line) => {
    if (line.lineId !== lineId) return line;
    if (line.isNote)
      return note === "" ? [] : { ...line, name: note, note, basePrice: price, unitPrice: price };
    return withPath(line, { note, notePrice: note === "" ? 0 : price });
  });
}

/** A note that stands by itself. */
export function noteLine(text: string, price: number): CartLine {
  const lineId = newLineId();
  const note = noteLines(text).join("\n");
  return {
    lineId,
    itemId: noteItemId(lineId),
    name: note,
    note,
    isNote: true,
    notePrice: 0,
    quantity: 1,
    unitPrice: price,
    basePrice: price,
    voided: false,
    path: [],
    refunds: [],
  };
}

/** The cart as an order takes it, with what the order's own note says beyond the notes among the lines. */
export function orderItemsOf(lines: Lines, orderNote = ""): { items: OrderItem[]; notes: string } {
  const among = noteLines(...lines.filter(({ isNote }) => isNote).map(({ note }) => note));
  const notes = noteLines(...among, orderNote).slice(among.length);
  const items = lines.map((line) => ({ ...toOrderItem(line), ...(line.voided && line.voidNote) }));
  return { items, notes: notes.join("\n") };
}
