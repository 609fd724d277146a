import { takeWindowName } from "../../base/store";
import { orderCart } from "../../services/cart/cart";

/** Shells in one browser share its store: by its name each window takes an order of its own. */
let name = "shell";
export const getWindowName = (): string => name;

/** Before anything opens the order screen. */
export async function nameWindow(): Promise<void> {
  name = await takeWindowName("shell", (other) => orderCart(other).lines.length > 0);
}
