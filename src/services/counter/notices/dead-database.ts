import { onLog } from "firebase/app";
import { MINUTE, SECOND } from "../../../base/time";
import { isAnyUnsaved } from "../../../ui/overlays/unsaved";
import { whenUntouched } from "../../../ui/untouched";
import { isDeadDatabase } from "../../cloud/rules/connection";
import { isPageServed } from "../../platform/served";
import { showPanelWarningBanner } from "./warning-banner";

/** When this window last started anew by itself. */
const STARTED_ANEW = "ps:startedAnewAt:v1";

/**
 * The kit for the cloud's database gives up for good when it finds no room on the device, or when the browser has lost the
 * device's copy, as some do while they sleep. Until the next start this page hears late of what others do, and looks as if
 * all were well. So it starts anew by itself. Where that has not helped, somebody has to know.
 */
export function endDeadDatabase(): void {
  const hear = (report: unknown) => {
    if (!isDeadDatabase(report)) return;
    onLog(null);
    removeEventListener("unhandledrejection", hearFailure);
    const age = Date.now() - Number(sessionStorage.getItem(STARTED_ANEW));
    if (age >= 0 && age < 10 * MINUTE) {
      showPanelWarningBanner(
        "This device gets no news. Restart it. If this comes back, its storage is full: contact support.",
        { persist: false },
      );
    } else startAnewOnceIdle();
  };
  const hearFailure = ({ reason }: PromiseRejectionEvent) => hear(reason);
  // the kit's own report: whoever asked for a change mostly goes on without the kit
  onLog(({ message }) => hear(message), { level: "error" });
  // in Safari it reports nothing until somebody asks for a change, which can take minutes
  addEventListener("unhandledrejection", hearFailure);
}

function startAnewOnceIdle(): void {
  whenUntouched(20 * SECOND, () => {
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
  return isAnyUnsaved() || parts.some((part) => !part.closest("[inert]") && part.getClientRects().length > 0);
}
