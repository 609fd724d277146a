import type { RestaurantContext } from "../identity/context";
import type { DeviceNeed } from "./next-step";
import type { LoginCard } from "./views/login";

/** What a screen says of itself, so that somebody can be signed in to it. */
export interface SignInScreen {
  /** What the screen draws into. It is hidden while somebody signs in, chooses a restaurant or sets the device up. */
  element: HTMLElement;
  login: LoginCard;
  /** A page in somebody's own browser is no device of the restaurant, so the shell needs none there. */
  device: DeviceNeed;
  /**
   * One without a device that takes orders or cooks them. The branch that is chosen there holds until the logout; others ask
   * in each tab, as an owner looks into one branch after the other.
   */
  takesOrders?: boolean;
  /** Takes over no sign-in from before, and keeps this one only as long as the page is open. */
  freshLogin?: boolean;
  /** Signs in by itself also in a frame: the page around it is another app's. */
  standsAlone?: boolean;
  /**
   * The screen may start. Called once: for another account, branch or device the page starts anew. `logOut` is for a
   * button of the screen; it asks for the PIN of somebody who may.
   */
  onSignedIn(context: RestaurantContext, logOut: () => Promise<void>): void;
}
