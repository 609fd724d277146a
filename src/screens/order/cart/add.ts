import { changeEdited } from "../../../services/cart/rules/edited";
import { addLine, type CartLine } from "../../../services/cart/rules/lines";
import { withPath } from "../../../services/orders/rules/items/line";
import { cart, change, getState, type Preset } from "../state";
import { mayChange } from "./locked";

/** What was said so far of this dish, which is not in the cart yet. */
export function presetOf(dish: string): Preset {
  const { preset } = getState();
  return preset?.dish === dish ? preset : { dish, quantity: 1, note: "", notePrice: 0 };
}

/** What a tap on the menu means for the cart. */
type CartEffect =
  | { add: CartLine }
  /** Asked for the line being edited; after a tap that joined a line, for the unit just added alone. */
  | { change: (line: CartLine) => CartLine }
  | { endEdit: true };

export function applyToCart(effect: CartEffect): void {
  if ("add" in effect) {
    const { quantity, note, notePrice } = presetOf(effect.add.itemId);
    const added = withPath({ ...effect.add, quantity }, { note, notePrice });
    const { lines, lineId } = addLine(cart.lines, added);
    cart.set(lines);
    const hasJoined = lineId !== effect.add.lineId;
    const editedUnits = hasJoined ? { lineId, added: quantity } : undefined;
    change({ editedLine: lineId, editedUnits, preset: undefined });
  } else if ("change" in effect) {
    changeLine(effect.change);
  } else {
    change({ editedLine: undefined });
  }
}

function changeLine(work: (line: CartLine) => CartLine): void {
  const { editedLine: lineId, editedUnits } = getState();
  const line = cart.lines.find((other) => other.lineId === lineId);
  if (!line || !mayChange(line)) return;
  const units = editedUnits?.lineId === line.lineId ? editedUnits : { lineId: line.lineId };
  const { lines, edited } = changeEdited(cart.lines, units, work);
  cart.set(lines);
  change({ editedLine: edited.lineId, editedUnits: edited.added ? edited : undefined });
}
