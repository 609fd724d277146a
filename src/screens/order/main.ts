import "./start/start";
import "./commands";

import { loadForSure } from "../../base/wait";
import { startSignIn } from "../../services/sign-in/sign-in";
import { fitToWindow } from "../../ui/fit";
import { buildRegions } from "./regions";
import { publishForTechnicians } from "./start/console";
import { logOut } from "./start/log-out";
import { startScreen } from "./start/screen";
import { cart } from "./state";

const root = document.body.appendChild(document.createElement("div"));
Object.assign(root, { id: "app-root", className: "order-screen" });
fitToWindow(root);
publishForTechnicians();

/** A tap that slips, or comes twice, is to leave no blue text behind. Safari begins to mark it whatever a style says. */
function callOffMarking(event: Event): void {
  // text is marked from its own node on
  const target = event.target as Node;
  const element = target instanceof HTMLElement ? target : target.parentElement;
  const isText =
    element?.isContentEditable || element?.closest("input, textarea, select, .allow-text-select");
  if (!isText) event.preventDefault();
}
for (const start of ["selectstart", "dragstart"]) addEventListener(start, callOffMarking, { capture: true });

/** In a frame the screen around it is the counter, and nothing of one is loaded. */
const alone = parent === window ? loadForSure(() => import("./session/alone")) : undefined;

startSignIn({
  element: root,
  login: {
    title: "Corvanta",
    subtitle: "Admin Panel Login",
    footer: "Corvanta · Point of sale",
    whenEmpty: "Please enter email and password",
  },
  device: "registered",
  async onSignedIn(context, askAndLogOut) {
    const counter = alone?.then(({ startAlone }) => startAlone(context));
    if (counter) await cart.takeOwn();
    logOut.fill(() => void askAndLogOut());
    startScreen(context, buildRegions(root));
    void counter?.then((openAskedOrder) => openAskedOrder());
  },
});
