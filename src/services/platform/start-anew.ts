import { MINUTE, SECOND } from "../../base/time";
import { isAnyUnsaved } from "../../ui/overlays/unsaved";
import { whenUntouched } from "../../ui/untouched";
import { isPageServed } from "./served";

/** When this window last started anew by itself. */
const STARTED_ANEW = "ps:startedAnewAt:v1";

export function hasJustStartedAnew(): boolean {
  const age = Date.now() - Number(sessionStorage.getItem(STARTED_ANEW));
  return age >= 0 && age < 10 * MINUTE;
}

const uses: (() => boolean)[] = [];

/** For what a start would take from whoever stands there, though he may leave the page without a question. */
export function keepPageWhile(isUsed: () => boolean): void {
  uses.push(isUsed);
}

let isWaiting = false;

/**
 * Loads the page anew once nobody uses it, where only that helps. Whoever takes an order is not interrupted, and a page for
 * which it has just been done works on as it is for some minutes.
 */
export function startAnewOnceIdle(): void {
  if (isWaiting) return;
  isWaiting = true;
  whenUntouched(20 * SECOND, () => {
    if (hasJustStartedAnew()) return undefined;
    let isTouched = false;
    void isPageServed().then((isServed) => {
      if (!isServed || isTouched || isAnythingOpen()) return;
      sessionStorage.setItem(STARTED_ANEW, `${Date.now()}`);
      location.reload();
    });
    return () => {
      isTouched = true;
    };
  });
}

/** What is closed in the shell stays loaded, and cannot be reached. */
function isAnythingOpen(): boolean {
  const parts = [...document.querySelectorAll("[aria-modal='true'], iframe")];
  if (isAnyUnsaved() || uses.some((isUsed) => isUsed())) return true;
  return parts.some((part) => !part.closest("[inert]") && part.getClientRects().length > 0);
}
