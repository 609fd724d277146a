import { onLog } from "firebase/app";
import { isDeadDatabase } from "../../cloud/rules/connection";
import { hasJustStartedAnew, startAnewOnceIdle } from "../../platform/start-anew";
import { showPanelWarningBanner } from "./warning-banner";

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
    if (hasJustStartedAnew()) {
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
