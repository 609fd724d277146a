import { startCounter } from "../../../services/counter/start";
import type { RestaurantContext } from "../../../services/identity/context";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { openAskedOrder } from "./asked";

/** Without the shell around it, the screen is a counter itself. */
export function startAlone(context: RestaurantContext): Promise<void> {
  return openAskedOrder(startCounter(context, { notices: document.body, isLocalOnly: isLocalOnly() }));
}
