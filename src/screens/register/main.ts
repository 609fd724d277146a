/*
 * Starts the register page. Sign-in is shown in the root element, and its callback hands the
 * context and the log-out function to start, which waits for an employee session, adds three
 * drawing areas to the same root and then brings up printing, orders, the counter and the editor.
 * editOrder is passed to the counter, which can open an order here through it.
 */
import "./start";

import { html, render } from "lit-html";
import { pause } from "../../base/pause";
import { loadForSure } from "../../base/wait";
import { startPastDays } from "../../services/counter/past-days";
import { startCounter } from "../../services/counter/start";
import { startHeartbeat } from "../../services/devices/heartbeat";
import type { RestaurantContext } from "../../services/identity/context";
import { whyNoEdit } from "../../services/orders/rules/edits/why-no-edit";
import type { OrderItem } from "../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../services/orders/today";
import { takeUpCharges } from "../../services/payments/card/run";
import { followServiceFees } from "../../services/payments/fee-settings";
import { ensureEmployeeSession } from "../../services/permissions/employee-login";
import { subscribeBranchSettingsFromCloud } from "../../services/printing/branch-settings";
import { startPrinting } from "../../services/printing/thermal-printer";
import { startSignIn } from "../../services/sign-in/sign-in";
import { fitToWindow } from "../../ui/fit";
import { detailsView } from "./details/details";
import { registerDevice } from "./device";
import { startEditor } from "./edit/editor";
import { getEditing, goOnEditing, nameWindow, openEditOrderModal } from "./edit/state";
import { ordersView } from "./list";
import { installRegisterAlertToNotice, onTheBoard, showRegisterNotice } from "./notices";
import { daysChanged, daysOf, followOrders, getFilters, onDraw } from "./state";
import { loadSettings, toolbar } from "./toolbar";
import "./register.css";

// Comes before sign-in, so that an alert raised while somebody logs in already lands in the notice
// box.
installRegisterAlertToNotice();
const root = document.body.appendChild(document.createElement("div"));
root.id = "app-root";
root.className = "register";
fitToWindow(root);

startSignIn({
  element: root,
  login: { title: "Corvanta Register", subtitle: "Register Login", footer: "Corvanta · Point of sale" },
  // whatever computer stands around: it becomes a device by itself
  device: "none",
  takesOrders: true,
  onSignedIn: (context, logOut) => void start(context, logOut),
});

/** From a warning, which stands above whatever is open. */
function editOrder(order: TodayOrderRow, added: readonly OrderItem[]): boolean {
  // An edit in progress is asked about first, so that no second order is opened over it; only then
  // does whyNoEdit judge the order itself.
  const why = getEditing() ? "First save or leave the order that is open." : whyNoEdit(order);
  if (why) showRegisterNotice(why, { type: "warn", ttlMs: 4_200 });
  else openEditOrderModal(order, added);
  return !why;
}

async function start(context: RestaurantContext, logOut: () => Promise<void>): Promise<void> {
  // The condition does the work: the employee login is asked for again until it yields a session,
  // and nothing below runs before that.
  while (!(await ensureEmployeeSession({ allowOwnerFallback: true })));
  const [head, list, details] = ["header", "main", "aside"].map((name) =>
    root.appendChild(document.createElement(name)),
  );
  onDraw(() => render(toolbar(logOut), head!));
  onDraw(() => render(ordersView(), list!));
  onDraw(() => render(detailsView(), details!));
  startPrinting();
  subscribeBranchSettingsFromCloud(context.branch);
  followServiceFees(context.branch, () => {});
  // the kitchen sends no tickets to a counter that is closed
  startHeartbeat();
  // its printer can have tickets of the kitchen, too
  void registerDevice(context.branch)
    .then(() => loadForSure(() => import("../../services/counter/print-jobs")))
    .then(({ startPrintJobs }) => startPrintJobs(context.branch, onTheBoard));
  // The first step that throws ends the row. If startCounter rejects, charges are not taken up and
  // the editor does not start; the message is drawn where the list stands.
  try {
    followOrders();
    await startCounter(context, { notices: document.body, editOrder });
    daysChanged.listen(startPastDays((now) => daysOf(getFilters(), now)));
    takeUpCharges();
    await nameWindow();
    startEditor();
    goOnEditing();
    // Not awaited, so a failure here does not reach the catch below: it gives a console warning
    // and the register goes on.
    void pause().then(loadSettings).catch(console.warn);
  } catch (error) {
    console.error("[REGISTER] Initialization error:", error);
    const text = error instanceof Error ? error.message : String(error);
    render(
      html`<p class="register-none" role="alert">Initialization error: ${text}. Reload the page, or call support.</p>`,
      list!,
    );
  }
}
