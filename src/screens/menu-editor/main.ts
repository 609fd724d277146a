import "./start";

import { pause } from "../../base/pause";
import { loadForSure } from "../../base/wait";
import { isForGuests } from "../../services/devices/binding";
import { Brain } from "../../services/menu/brain";
import { followServiceFees } from "../../services/payments/fee-settings";
import { keepPageWhile } from "../../services/platform/start-anew";
import { startSignIn } from "../../services/sign-in/sign-in";
import { fitToWindow, KIOSK } from "../../ui/fit";
import { startCards } from "./cards/draw";
import { startCart } from "./cart/box";
import { clearLeftOrders } from "./cart/left-order";
import { NO_FLOW } from "./flow/flow";
import { drawHeader, loadAdminMode } from "./header/header";
import { logOut } from "./header/log-out";
import { startMenu } from "./menu/menu";
import { startView } from "./menu/view";
import { buildRegions } from "./regions";
import { loadSettings } from "./settings/open";
import { cart, getState, redraw } from "./state";

const root = document.body.appendChild(document.createElement("div"));
Object.assign(root, { id: "app-root", className: "menu-editor" });
fitToWindow(root, KIOSK);

/** In a frame the screen around it is the counter, and nothing of one is loaded. */
const alone = parent === window ? loadForSure(() => import("../../services/counter/start")) : undefined;

startSignIn({
  element: root,
  login: {
    title: "🍽️ Corvanta",
    subtitle: "Admin Panel Login",
    footer: "Corvanta · Point of sale",
    whenEmpty: "Please enter email and password",
  },
  device: "registered",
  async onSignedIn(context, askAndLogOut) {
    const counter = alone?.then(({ startCounter }) => startCounter(context, { notices: document.body }));
    if (counter) await cart.takeOwn();
    logOut.fill(() => void askAndLogOut());
    const { header, menu, footer, cart: box } = buildRegions(root);
    startView();
    startMenu(context.branch);
    drawHeader(header);
    startCards(menu, footer);
    startCart(box);
    clearLeftOrders();
    // they read long, and the cart alone comes back. What they leave is cleared soon
    keepPageWhile(() => isForGuests() && getState().flow !== NO_FLOW);
    // guests read and hear what cash costs
    followServiceFees(context.branch, redraw);
    Brain.startAutoSync();
    void Promise.resolve(counter)
      .finally(loadSettings)
      .then(() => pause())
      .then(loadAdminMode)
      .catch(console.warn);
  },
});

window.migrateSubmenusToSeparateDocs = async () =>
  (await import("./admin/submenus/move-out")).migrateSubmenusToSeparateDocs();

declare global {
  interface Window {
    /** `await migrateSubmenusToSeparateDocs()` gives each submenu of the view on screen a document of its own. */
    migrateSubmenusToSeparateDocs?: () => Promise<void>;
  }
}
