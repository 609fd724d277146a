import { loadForSure } from "../../base/wait";
import { onceContextKnown } from "../identity/context";
import { startAnewOnceIdle } from "../platform/start-anew";
import type { SignInScreen } from "./screen";

type OwnSignIn = Pick<typeof import("./own-sign-in"), "startOwnSignIn" | "waysOut">;

/**
 * Brings the screen to work. The screen around a frame signs in for it, perhaps later: so a frame loads none of what a
 * sign-in needs. `own` is for a page that has to stand at once, and brings it along.
 */
export function startSignIn(screen: SignInScreen, own?: OwnSignIn): void {
  // a part that got lost on the way stays away: nobody asks for it again, and some browsers never do on the same page. No
  // ticket is printed then, or a button stays dead
  if (window.parent === window) addEventListener("vite:preloadError", startAnewOnceIdle);
  const load = async () => own ?? loadForSure(() => import("./own-sign-in"));
  if (window.parent !== window && !screen.standsAlone) {
    const logOut = async () => (await load()).waysOut(screen).logOut();
    onceContextKnown((context) => screen.onSignedIn(context, logOut));
  } else if (own) own.startOwnSignIn(screen);
  else void load().then(({ startOwnSignIn }) => startOwnSignIn(screen));
}
