import { type SignInScreen, startSignIn } from "../../services/sign-in/sign-in";
import { needsFreshLogin } from "./hosted-web";
import { isPrinterSetupOnly } from "./start/printer-setup";

/** The board takes over once the device is known to work for a restaurant. */
export function signInToShell(element: HTMLElement, onSignedIn: SignInScreen["onSignedIn"]): void {
  startSignIn({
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
  });
}
