import { changeEdited } from "../../../services/cart/rules/edited";
import { addLine, type CartLine, isLocked } from "../../../services/cart/rules/lines";
import { cart, change, getState } from "../state";
import { sayLocked } from "./edit";

/** What a tap on the menu means for the cart. */
export type CartEffect =
  | { add: CartLine }
  /** Asked for the line being edited; after a tap that joined a line, for the unit just added alone. */
  | { change: (line: CartLine) => CartLine }
  | { endEdit: true };

export function applyToCart(effect: CartEffect): void {
  if ("add" in effect) {
    const { preset } = getState();
    const quantity = preset?.dish === effect.add.itemId ? preset.quantity : 1;
    const { lines, lineId } = addLine(cart.lines, { ...effect.add, quantity });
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
  if (!line) return;
  if (isLocked(line, cart.mode)) {
    sayLocked();
    return;
  }
  const units = editedUnits?.lineId === line.lineId ? editedUnits : { lineId: line.lineId };
  const { lines, edited } = changeEdited(cart.lines, units, work);
  cart.set(lines);
  change({ editedLine: edited.lineId, editedUnits: edited.added ? edited : undefined });
}
