import { onUnsavedParts } from "../../orders/edits/unsaved-parts";
import { findOrder } from "../orders";
import type { CounterPage } from "../page";
import { showPanelWarningBanner } from "./warning-banner";

/** An order that others have changed or paid meanwhile does not take all of a change. Whoever made it can do so anew. */
export function tellOfUnsavedParts({ editOrder }: CounterPage): void {
  onUnsavedParts(({ names, text }) => {
    const find = () => names.map((orderId) => findOrder({ orderId })).find(Boolean);
    const open = () => {
      takeAway();
      const order = find();
      if (order) editOrder?.(order, []);
    };
    const action = editOrder && find() && { label: "Open order", work: open };
    const takeAway = showPanelWarningBanner(text, { action });
  });
}
