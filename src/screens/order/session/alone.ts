import { startCounter } from "../../../services/counter/start";
import type { RestaurantContext } from "../../../services/identity/context";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { openAskedOrder } from "./asked";

/** Without the shell around it, the screen is a counter itself. Answers what opens the order that its address names. */
export function startAlone(context: RestaurantContext): () => void {
  const counter = startCounter(context, { notices: document.body, isLocalOnly: isLocalOnly() });
  return () => void openAskedOrder(counter);
}
