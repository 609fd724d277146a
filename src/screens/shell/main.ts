/*
 * Starts the shell: it prepares the page, lets somebody sign in, and then builds the layout and
 * runs the start steps into it. The steps depend on their order, and the slow or rarely needed
 * ones are put off.
 */
import "./start/start";

import { SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { installPanelAlertToToast } from "../../services/counter/notices/alerts";
import { startPastDays } from "../../services/counter/past-days";
import { startBoard } from "./board/board";
import { windowOf } from "./board/days";
import { getView, viewChanged } from "./board/view";
import { startBoot } from "./boot/start";
import { startDatePicker } from "./header/date-picker";
import { startHeader } from "./header/header";
import { cleanDashboardAddress, followMobileLayout } from "./hosted-web";
import { startLateParts } from "./late-parts";
import { buildLayout } from "./layout";
import { startOverlays } from "./overlays/start";
import { startPanel } from "./panel/panel";
import { openPrinterSetupOnly } from "./settings/embedded";
import { loadSettings } from "./settings/open";
import { signInToShell } from "./sign-in";
import { runSteps } from "./start/steps";
import { nameWindow } from "./window-name";

followMobileLayout();
// Set up before the sign-in, so messages from that stage are covered too.
installPanelAlertToToast();
const root = document.createElement("div");
root.id = "app-root";
document.body.append(root);
signInToShell(root, async (context, logOut) => {
  // The layout waits for this, so no part of the shell is drawn before the window's naming is
  // done.
  await nameWindow();
  // Builds the places once; the steps below each receive the element that they draw into.
  const { header, orders, panel, footer } = buildLayout(root);
  runSteps([
    // first, as the controls open what these bring
    startOverlays,
    startLateParts,
    () => startHeader(header, logOut),
    () => startBoard(orders),
    () => viewChanged.listen(startPastDays((now) => windowOf(getView().days, now))),
    startDatePicker,
    () => startPanel({ panel, footer }),
    () => startBoot(context),
    // nobody needs them that early, and they may be needed without a network
    () =>
      void delay(5 * SECOND)
        .then(() => loadSettings(logOut))
        .catch(console.warn),
    () => openPrinterSetupOnly(logOut),
  ]);
});
// Runs once signInToShell has returned, without waiting for the login. It may replace the address
// by "/", which drops the query, so whatever reads that must come earlier.
cleanDashboardAddress();
