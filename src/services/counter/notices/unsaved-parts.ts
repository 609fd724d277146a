import { onUnsavedParts } from "../../orders/edits/unsaved-parts";
import { getDisplayNumber } from "../../orders/rules/numbers";
import { findOrder } from "../orders";
import type { CounterPage } from "../page";
import { showPanelWarningBanner } from "./warning-banner";

/** An order that others have changed or paid meanwhile does not take all of a change. Whoever made it can do so anew. */
export function tellOfUnsavedParts({ editOrder }: CounterPage): void {
  onUnsavedParts(({ names, text }) => {
    const find = () => names.map((orderId) => findOrder({ orderId })).find(Boolean);
    const open = () => {
      const now = find();
      if (!now || editOrder?.(now, []) !== false) takeAway();
    };
    const order = find();
    const action = editOrder && order && { label: "Open order", work: open };
    // the warning outlives a restart, and its button does not
    const number = order ? `Order #${getDisplayNumber(order)}: ` : "";
    const takeAway = showPanelWarningBanner(`${number}${text}`, { action });
  });
}
