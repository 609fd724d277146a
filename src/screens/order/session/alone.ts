import { startCounter } from "../../../services/counter/start";
import type { RestaurantContext } from "../../../services/identity/context";
import { Brain } from "../../../services/menu/brain";
import { type BrainEventDetail, brainEvents } from "../../../services/menu/events";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { openView } from "../menu/open-view";
import { cart, getState } from "../state";
import { openAskedOrder } from "./asked";

/** Without the shell around it, the screen is a counter itself. Answers what opens the order that its address names. */
export function startAlone(context: RestaurantContext): () => void {
  brainEvents.listen(followView);
  const counter = startCounter(context, { notices: document.body, isLocalOnly: isLocalOnly() });
  return () => void openAskedOrder(counter);
}

/** Which menu is set for the device, a new one learns only after its start. Nobody loses an order to that. */
function followView({ event }: BrainEventDetail): void {
  const viewId = Brain.getActiveViewIdSafe();
  const isBusy = cart.lines.length > 0 || getState().isAdminMode;
  if (event === "device_config_updated" && !isBusy && viewId !== getState().viewId) openView(viewId);
}
