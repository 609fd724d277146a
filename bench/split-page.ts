/** Tickets side by side, with 100 lines between them, for bench/split.ts. */

import { render } from "lit-html";
import {
  addTicket,
  beginDivision,
  type Division,
  tapLine,
  tapTicket,
} from "../src/screens/shell/panel/actions/split/division";
import { splitView } from "../src/screens/shell/panel/actions/split/view";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import "../src/ui/look";
import { median } from "./median-page";
import type { Figures } from "./page";

const path = ["Medium", "Lettuce", "No onion", "Extra bacon"].map((label) => ({ id: label, label }));
/**
 * All 100 lines share one path array, so nothing may change it in place.
 */
const order: OrderDoc = {
  taxRate: 8,
  discountType: "percent",
  discountValue: 10,
  items: Array.from({ length: 100 }, (_, index) => ({
    lineId: `line_${index}`,
    itemId: `dish_${index}`,
    name: `Dish ${index}`,
    path,
    quantity: 30,
    totalPrice: 100,
  })),
};

export async function measure(): Promise<Figures> {
  const place = document.createElement("main");
  Object.assign(place.style, { display: "flex", width: "1888px", height: "968px" });
  document.body.append(place);
  // The benchmark calls the rules itself instead of clicking, so the view gets handlers that do
  // nothing.
  const ignore = () => {};
  let division: Division = addTicket(beginDivision(order));
  // Each drawing keeps the division it was given, and the next tap starts from it. The runs
  // therefore build on each other instead of repeating one step.
  const draw = (next: Division) => {
    division = next;
    const taps = { onLine: ignore, onTicket: ignore, onAdd: ignore, onCancel: ignore, onConfirm: ignore };
    render(splitView({ order, division, error: "", isWaiting: false, ...taps }), place);
    place.getBoundingClientRect();
  };
  draw(division);
  // The order matters: units are moved in the division that the taken lines left behind. The moves
  // go to tickets 1 and 2 in turn, so that each run has something to change.
  return {
    "a line is taken": await median((run) => draw(tapLine(division, 0, `line_${run % 100}`))),
    "a unit is moved": await median((run) => draw(tapTicket(division, 1 + (run % 2)))),
  };
}
