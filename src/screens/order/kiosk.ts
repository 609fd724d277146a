import { render } from "lit-html";
import { isLocked, orderItemsOf, replaceLine, takeAway } from "../../services/cart/rules/lines";
import { onMessage, sendMessage } from "../../services/frames/frames";
import type { KioskCart } from "../../services/frames/messages";
import type { OrderRow } from "../../services/orders/rules/order-row";
import { calculateCartTotalsFromCart, storedTotals } from "../../services/orders/rules/totals";
import { dishButtons } from "./bar/order-buttons";
import { openCartLine, startLineEditing } from "./cart/edit";
import { orderTerms } from "./cart/totals";
import { beginEdit, beginNewOrder, open } from "./commands";
import { canHaveMore } from "./quick/levels";
import { missingOf } from "./quick/required";
import { cart, change, getState, onDraw } from "./state";

/**
 * In the register's frame this screen is the menu alone. The lines are here, as only the menu knows what can be done with
 * them; the register shows them, asks for − and +, and decides what becomes of the order.
 */
export function startKiosk(bar: HTMLElement): void {
  startLineEditing();
  onMessage(() => [parent], {
    "register:reset": ({ __nonce }) => open(__nonce, beginNewOrder),
    "register:loadOrder": ({ __nonce, payload }) =>
      open(__nonce, (nonce) => beginEdit(payload.order as OrderRow, nonce, [])),
    "register:changeLine": ({ lineId, by, voidReason, voidedBy = "" }) => {
      const line = cart.lines.find((other) => other.lineId === lineId);
      if (!line || isLocked(line, cart.mode) || line.voided) return;
      const voidNote = voidReason ? { voidReason, voidedBy } : undefined;
      if (by < 0) cart.set(takeAway(cart.lines, lineId, -by, cart.mode, voidNote));
      else if (canHaveMore(line))
        cart.set(replaceLine(cart.lines, { ...line, quantity: line.quantity + by }));
      change({ editedLine: undefined });
    },
    "register:openLine": ({ lineId }) => openCartLine(lineId),
  });
  onDraw(() => render(dishButtons(), bar));
  onDraw(report);
  sendMessage(parent, "kiosk:ready", {});
}

let told: readonly unknown[] = [];

function report(): void {
  const { session, viewId, editedLine: selected } = getState();
  const { lines, mode } = cart;
  const totals = storedTotals(calculateCartTotalsFromCart(lines, orderTerms()));
  const news = [lines, mode, session, viewId, selected, totals.total];
  if (news.every((value, place) => value === told[place])) return;
  told = news;
  const { items } = orderItemsOf(lines);
  const payload: KioskCart = {
    cart: items.map((item, place) => {
      const line = lines[place]!;
      const marks = { isLocked: isLocked(line, mode), isOrdered: line.stored !== undefined };
      return { ...item, price: line.unitPrice, ...marks };
    }),
    totals: { subtotal: totals.subtotal, tax: totals.tax, total: totals.total },
    ...{ mode, viewId, selected, key: session.key, unfinished: findUnfinished() },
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
