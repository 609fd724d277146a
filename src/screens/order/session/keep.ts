import { readNumber } from "../../../base/money";
import { isRecord, textOf } from "../../../base/text";
import type { Edited } from "../../../services/cart/rules/edited";
import { clearWhenTaken } from "../../../services/orders/hand-over";
import { readCustomerInfo } from "../../../services/orders/rules/customer-info";
import { cart, change, getState, type OrderScreen, onDraw, type Preset, type Session } from "../state";
import { discountOf } from "./discount";
import { clearOrder, newOrderKey } from "./leave";

/**
 * Brings the order back after a reload, as far as it was: its lines come with the cart. Only an exemption
 * that was tapped here does not, as nobody may be exempt by accident.
 */
export function keepOrder(): void {
  const { session, guest, discount, readyAt, orderNote, editedUnits, preset } = cart.readNotes();
  // also without a line: "for 6 pm" and "no ice" are often said before the first dish is in the cart
  if (isRecord(session)) {
    const { order } = session as unknown as Session;
    change({
      session: session as unknown as Session,
      isTaxExempt: order?.taxExempt === true,
      taxRate: readNumber(order?.taxRate),
      discount: discountOf({ orderDiscount: discount }),
      readyAt: readNumber(readyAt),
      orderNote: textOf(orderNote),
      editedUnits: isRecord(editedUnits) ? (editedUnits as unknown as Edited) : undefined,
      preset: isRecord(preset) ? (preset as unknown as Preset) : undefined,
    });
  }
  change({ guest: readCustomerInfo(guest) });
  if (getState().session.mode === "new") dropTaken();
  onDraw(store);
}

function dropTaken(): void {
  const { key = newOrderKey() } = getState().session;
  change({ session: { ...getState().session, key } });
  const isOpen = () => getState().session.key === key;
  clearWhenTaken(key, { isOpen, isEmpty: cart.lines.length === 0, clear: clearOrder });
}

let stored: Partial<OrderScreen> = {};

function store(): void {
  const { session, discount, readyAt, orderNote, editedUnits, preset, guest } = getState();
  const notes = { session, discount, readyAt, orderNote, editedUnits, preset, guest };
  if (Object.entries(notes).some(([name, value]) => value !== stored[name as keyof OrderScreen]))
    cart.note(notes);
  stored = notes;
}
