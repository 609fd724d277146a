import { readNumber } from "../../../base/money";
import { isRecord, textOf } from "../../../base/text";
import { MINUTE } from "../../../base/time";
import type { Edited } from "../../../services/cart/rules/edited";
import { clearWhenTaken } from "../../../services/orders/hand-over";
import { readCustomerInfo } from "../../../services/orders/rules/customer-info";
import { cart, change, getState, type OrderScreen, onDraw, type Preset, type Session } from "../state";
import { discountOf } from "./discount";
import { clearOrder, endLeftOrder, newOrderKey, touchOrder } from "./leave";

/**
 * Brings the order back after a reload, as far as it was: its lines come with the cart. Only an exemption
 * that was tapped here does not, as nobody may be exempt by accident.
 */
export function keepOrder(): void {
  const { session, guest, discount, readyAt, leadMinutes, orderNote, editedUnits, preset } = cart.readNotes();
  // also without a line: "for 6 pm" and "no ice" are often said before the first dish is in the cart
  if (isRecord(session)) {
    const { order } = session as unknown as Session;
    change({
      session: session as unknown as Session,
      isTaxExempt: order?.taxExempt === true,
      taxRate: readNumber(order?.taxRate),
      discount: discountOf({ orderDiscount: discount }),
      readyAt: readNumber(readyAt),
      leadMinutes: readNumber(leadMinutes),
      orderNote: textOf(orderNote),
      editedUnits: isRecord(editedUnits) ? (editedUnits as unknown as Edited) : undefined,
      preset: isRecord(preset) ? (preset as unknown as Preset) : undefined,
    });
  }
  change({ guest: readCustomerInfo(guest) });
  if (getState().session.mode === "new") dropTaken();
  endLeftOrder();
  // by itself, so that nothing moves under the finger of whoever comes back; after a sleep of the till the touch comes first
  setInterval(endLeftOrder, MINUTE);
  addEventListener("pointerdown", touchOrder, { capture: true });
  onDraw(store);
}

function dropTaken(): void {
  const { key = newOrderKey() } = getState().session;
  change({ session: { ...getState().session, key } });
  const isOpen = () => getState().session.key === key;
  clearWhenTaken(key, { isOpen, isEmpty: cart.lines.length === 0, clear: clearOrder });
}

/** What somebody says for the guest, beside the lines. */
const SAID = ["guest", "readyAt", "leadMinutes", "orderNote", "discount", "preset"] as const;

let stored: Partial<OrderScreen> | undefined;

function store(): void {
  const { session, discount, readyAt, leadMinutes, orderNote, editedUnits, preset, guest } = getState();
  const notes = { session, discount, readyAt, leadMinutes, orderNote, editedUnits, preset, guest };
  const before = stored;
  stored = notes;
  const isNew = (name: string) => notes[name as keyof typeof notes] !== before?.[name as keyof typeof notes];
  // what comes back with a reload, nobody has said just now
  if (Object.keys(notes).some(isNew)) cart.note(notes, before !== undefined && SAID.some(isNew));
}
