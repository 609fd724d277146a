import { SHELL_MODE, setDisplayMode, setLocalService } from "../../../services/platform/device-mode";
import { markAsShell } from "../../../services/platform/place";
import { isPrinterSetupOnly } from "./printer-setup";

/** The shell runs in one variant only, however it was opened. Its frames and the next start read the same. */
export function lockAddress(): void {
  const address = new URL(location.href);
  if (address.searchParams.get("shell") === "v2") return;
  address.searchParams.set("shell", "v2");
  history.replaceState(history.state, "", address);
}

export function lockDevice(): void {
  markAsShell();
  if (!isPrinterSetupOnly()) setDisplayMode(SHELL_MODE);
  setLocalService(true);
}
