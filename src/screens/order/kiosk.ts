import { render } from "lit-html";
import { changeBorrowed, describeCart } from "../../services/cart/borrowed";
import { onMessage, sendMessage } from "../../services/frames/frames";
import type { KioskCart } from "../../services/frames/messages";
import { titleOf } from "../../services/menu/rules/quick/quick-tree";
import type { OrderItem } from "../../services/orders/rules/order-document";
import type { OrderRow } from "../../services/orders/rules/order-row";
import { isModalOpen, modalsChanged } from "../../ui/overlays/modal";
import { dishButtons } from "./bar/order-buttons";
import { openBorrowedLine, startLineEditing, touchLine } from "./cart/edit";
import { cartTotals, orderTerms } from "./cart/totals";
import { beginEdit, beginNewOrder, open } from "./commands";
import { canHaveMore } from "./quick/levels";
import { missingOf, openDish } from "./quick/required";
import { cart, change, getState, onDraw } from "./state";

/**
 * In the register's frame this screen is the menu alone. The lines are here, as only the menu knows what can be done with
 * them; the register shows them, asks for − and +, and decides what becomes of the order.
 */
export function startKiosk(bar: HTMLElement): void {
  document.body.classList.add("in-register");
  startLineEditing();
  onMessage(() => [parent], {
    "register:reset": ({ __nonce }) => open(__nonce, beginNewOrder),
    "register:loadOrder": ({ __nonce, payload }) =>
      open(__nonce, (nonce) => beginEdit(payload.order as OrderRow, nonce, payload.added as OrderItem[])),
    "register:changeLine": (asked) => {
      changeBorrowed(cart, asked, canHaveMore);
      touchLine(asked.lineId);
      change({ editedLine: undefined });
    },
    "register:openLine": ({ lineId }) => openBorrowedLine(lineId),
  });
  onDraw(() => render(dishButtons(), bar));
  // the register says whose lines it wants before it hears of any
  sendMessage(parent, "kiosk:ready", {});
  onDraw(report);
  modalsChanged.listen(report);
}

let told: readonly unknown[] = [];

function report(): void {
  const { session, viewId, editedLine: selected } = getState();
  // another tax rate changes them, too
  const isAsking = isModalOpen();
  const dish = openDish();
  const news = [cart.lines, cart.mode, session, viewId, selected, cartTotals().totalCents, isAsking, dish];
  if (news.every((value, place) => value === told[place])) return;
  told = news;
  const payload: KioskCart = {
    ...describeCart(cart, orderTerms()),
    viewId,
    selected,
    key: session.key,
    unfinished: findUnfinished(),
    leftOut: dish && titleOf(dish),
    isAsking,
  };
  sendMessage(parent, "kiosk:cartUpdate", { __nonce: session.nonce, payload });
}

/** What the order had before is the kitchen's. */
function findUnfinished(): KioskCart["unfinished"] {
  for (const line of cart.lines) {
    const text = line.voided || line.isNote || line.stored ? undefined : missingOf(line);
    if (text !== undefined) return { lineId: line.lineId, text };
  }
  return undefined;
}
