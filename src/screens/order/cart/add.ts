import type { CartLine } from "../../../services/cart/rules/lines";

/** What a tap on the menu means for the cart. */
export type CartEffect =
  | { add: CartLine }
  /** Asked for the line being edited; after a tap that joined a line, for the unit just added alone. */
  | { change: (line: CartLine) => CartLine }
  | { endEdit: true };

export function applyToCart(_effect: CartEffect): void {
  throw new Error("not built yet");
}
