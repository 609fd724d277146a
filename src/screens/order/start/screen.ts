/*
 * Starts the parts of the order screen in a fixed order: the view is settled first, then the menu,
 * the session and the cart or kiosk begin. Commands are taken after startSession has filled its
 * handlers.
 */
import { render } from "lit-html";
import { loadForSure } from "../../../base/wait";
import type { RestaurantContext } from "../../../services/identity/context";
import { Brain } from "../../../services/menu/brain";
import { chooseView, mayShowCards } from "../../../services/menu/place";
import { newestMenuHere } from "../../../services/menu/quick-menu";
import { followTaxRate, taxRateChanged } from "../../../services/orders/tax-rate";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { orderHeader } from "../bar/header";
import { orderButtons } from "../bar/order-buttons";
import { startCart } from "../cart/box";
import { takeCommands } from "../commands";
import { startMenu } from "../menu/menu";
import type { Regions } from "../regions";
import { keepOrder } from "../session/keep";
import { startSession } from "../session/open";
import { change, isInRegister, onDraw, redraw } from "../state";
import { answerTechnicians } from "./debug";
import { followLook } from "./look";

/** Everything that the screen needs is on the device: it stands at once, and follows the cloud from then on. */
export function startScreen(context: RestaurantContext, { header, menu, cart, bar }: Regions): void {
  // it asks no cloud which view is set for it
  const newest = isLocalOnly() && !Brain.getActiveViewIdSafe("") && newestMenuHere(context.branch);
  // Done before the active view is read below, so that the choice can count for this start. A view
  // that is already active is left alone.
  if (newest) chooseView(newest);
  const viewId = Brain.getActiveViewIdSafe();
  change({ viewId });
  taxRateChanged.listen(redraw);
  // Where cards may not be shown, the sync is told to keep to quick views.
  if (!isLocalOnly()) Brain.startAutoSync({ hasOnlyQuickViews: !mayShowCards() });
  followLook();
  startMenu(menu, viewId);
  keepOrder();
  startSession();
  // The register loads the kiosk late and gives it the bar; the cart box and order buttons are not
  // started there.
  if (isInRegister) {
    void loadForSure(() => import("../kiosk")).then(({ startKiosk }) => startKiosk(bar));
  } else {
    startCart(cart);
    onDraw(() => render(orderButtons(), bar));
  }
  // The regions may come without a header, and then none is drawn.
  if (header) onDraw(() => render(orderHeader(), header));
  takeCommands();
  // as a counter it does so itself
  if (parent !== window && !isLocalOnly()) followTaxRate(context.branch);
  if (parent !== window) answerTechnicians();
}
