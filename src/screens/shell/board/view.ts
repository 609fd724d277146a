import { createSignal } from "../../../base/signal";
import type { Days } from "./days";

/** Which orders the board shows. The header chooses, the board follows; each start begins with all of today. */

export const TABS = {
  all: { label: "All", title: "All Orders" },
  unpay: { label: "Unpaid", title: "Unpaid Orders" },
  paid: { label: "Paid", title: "Paid Orders" },
  edited: { label: "Edited", title: "Edited Orders" },
  scheduled: { label: "Scheduled", title: "Scheduled Orders (active)" },
  delivery: { label: "Delivery", title: "OrderOut Delivery Orders" },
  voided: { label: "Voided", title: "Voided Orders" },
};

export type BoardTab = keyof typeof TABS;

export interface BoardView {
  tab: BoardTab;
  /** Today when absent, also after midnight. */
  days?: Days | undefined;
}

export const viewChanged = createSignal();

let view: BoardView = { tab: "all" };

export function getView(): BoardView {
  return view;
}

/** Chosen once more, a tab gives the board back to all orders. */
export function chooseTab(tab: BoardTab): void {
  view = { ...view, tab: tab === view.tab ? "all" : tab };
  viewChanged.emit();
}

export function chooseDays(days: Days | undefined): void {
  view = { ...view, days };
  viewChanged.emit();
}
