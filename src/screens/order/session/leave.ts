import { randomUuid } from "../../../base/ids";
import { HOUR } from "../../../base/time";
import { isPaidOrder, orderItemsOf } from "../../../services/cart/rules/lines";
import { isUnchanged } from "../../../services/counter/save-edit";
import { guestTexts, WALK_IN } from "../../../services/orders/rules/customer-info";
import { changedDetails } from "../../../services/orders/rules/edits/details";
import { askConfirm } from "../../../ui/overlays/dialog";
import { isAsleep } from "../../../ui/sleep";
import { touchLine } from "../cart/edit";
import { closeDish } from "../quick/levels";
import { cart, change, getState, isInRegister, type Session } from "../state";
import { detailsNow } from "./details";
import { putDiscountBack } from "./discount";
import { postDone } from "./tell-shell";

export const newOrderKey = () => `loc_${randomUuid()}`;

/** Begins an order anew: nothing of the one before is left. */
export function clearOrder(session: Session = { nonce: getState().session.nonce, mode: "new" }): void {
  cart.set([], "remove");
  // the same line comes back with the next change of its order
  touchLine("");
  change({
    // stored long before the order is taken, so that no power cut makes a second one of it
    session: session.mode === "new" ? { key: newOrderKey(), ...session } : session,
    guest: WALK_IN,
    orderNote: "",
    isTaxExempt: false,
    discount: undefined,
    taxRate: undefined,
    readyAt: undefined,
    leadMinutes: undefined,
    editedLine: undefined,
    editedUnits: undefined,
    preset: undefined,
  });
  closeDish();
}

/**
 * A new order without a dish that nobody has touched for an hour: its guest has gone, and his name, time and discount are not
 * the next one's.
 */
export function endLeftOrder(): void {
  const { session, isAdminMode } = getState();
  const isUntouched = cart.isOld && Math.abs(Date.now() - touchedAt) >= HOUR;
  const isLeft = session.mode === "new" && cart.lines.length === 0 && isUntouched;
  if (isLeft && isBegun() && !isInRegister && !isAdminMode && !isAsleep()) clearOrder();
}

/** Something was said or chosen beside the lines. */
function isBegun(): boolean {
  const { guest, readyAt, orderNote, discount, isTaxExempt, preset, picks } = getState();
  const isKnown = Object.entries(WALK_IN).some(
    ([field, none]) => guest[field as keyof typeof guest] !== none,
  );
  const isChosen = Object.keys(picks?.chosen ?? {}).length > 0;
  return isKnown || isChosen || isTaxExempt || [readyAt, orderNote, discount, preset].some(Boolean);
}

/** The cart knows of what was said and put into it, but not of a dish whose size is still being chosen. */
let touchedAt = 0;

export function touchOrder(): void {
  endLeftOrder();
  touchedAt = Date.now();
}

/** Back, or Cancel while an order is changed. */
export async function leaveScreen(): Promise<void> {
  if (isAsleep()) return;
  const { session } = getState();
  if (await endOrder(LEAVE)) postDone({ mode: session.mode, cancelled: true }, session);
}

/** Clear, beside Kitchen: one dish is soon tapped again, and all else is asked about. */
export async function clearByTap(): Promise<void> {
  if (cart.lines.length > 1 || hasGuest()) await endOrder(CLEAR);
  else clearOrder();
}

/** Asks before it throws anything away, with this question for a new order. Answers whether the order is over. */
export async function endOrder(isNewOver: Question): Promise<boolean> {
  const { session } = getState();
  const question = session.mode === "new" ? isNewOver : DISCARD;
  if (hasWork() && !(await askConfirm({ ...question, dangerous: true }))) return false;
  // the shell may have opened something else meanwhile
  if (getState().session !== session) return false;
  if (session.mode === "edit") putDiscountBack();
  clearOrder();
  return true;
}

type Question = Parameters<typeof askConfirm>[0];

const LEAVE: Question = {
  title: "Back to Corvanta Desktop?",
  message: "The current cart will be cleared.",
  confirmLabel: "Back and Clear Cart",
  cancelLabel: "Continue Order",
};

const CLEAR: Question = { ...LEAVE, title: "Clear this order?", confirmLabel: "Clear Cart" };

const DISCARD: Question = {
  title: "Discard changes?",
  message: "Your changes will be discarded and not saved.",
  confirmLabel: "Discard Changes",
  cancelLabel: "Continue Editing",
};

/** Guests dislike to spell their address twice. */
const hasGuest = () => guestTexts(getState().guest).some(Boolean);

/** Whether somebody would have to do something again. */
function hasWork(): boolean {
  const { session } = getState();
  const { order, startItems = [], startDetails = {} } = session;
  if (session.mode === "new") return cart.lines.length > 0 || hasGuest();
  const { items } = orderItemsOf(cart.lines);
  const details = changedDetails(startDetails, detailsNow());
  return order !== undefined && !isUnchanged({ startItems, items, details, isPaid: isPaidOrder(cart.mode) });
}
