/*
 * Starts the shell's sign-in inside the given element, or shows a failure page when the browser
 * offers no store. It describes the screen, with the answers of two checks made at the call, and
 * leaves the rest to startSignIn, which receives onSignedIn as part of that description.
 */
import { render } from "lit-html";
import { hasStore } from "../../base/store";
import { startOwnSignIn, waysOut } from "../../services/sign-in/own-sign-in";
import type { SignInScreen } from "../../services/sign-in/screen";
import { startSignIn } from "../../services/sign-in/sign-in";
import { type PageState, pageState } from "../../ui/content/page-state";
import { needsFreshLogin } from "./hosted-web";
import { isPrinterSetupOnly } from "./start/printer-setup";

/** The board takes over once the device is known to work for a restaurant. */
export function signInToShell(element: HTMLElement, onSignedIn: SignInScreen["onSignedIn"]): void {
  // Comes before all else. On this path onSignedIn is not passed on, so the board does not take
  // over.
  if (!hasStore()) {
    render(pageState(BLOCKED), element);
    return;
  }
  const screen: SignInScreen = {
    element,
    login: {
      title: "🍽️ Corvanta Desktop",
      subtitle: "Desktop Login",
      footer: "Corvanta · Point of sale",
      atCounter: true,
    },
    device: "registered",
    standsAlone: isPrinterSetupOnly(),
    freshLogin: needsFreshLogin(),
    onSignedIn,
  };
  startSignIn(screen, { startOwnSignIn, waysOut });
}

/** Nothing could be kept here: neither the sign-in nor an order. */
const BLOCKED: PageState = {
  state: "failed",
  title: "This browser keeps Corvanta from saving anything",
  message:
    "Allow cookies and site data for this address in the browser's settings, also those of other sites where another app shows this page. Then tap Try again.",
  // Loading the page again runs the store check afresh.
  retry: () => location.reload(),
};
