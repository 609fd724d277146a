/*
 * Replaces the browser's blocking alert by a toast and rewords technical messages for the person
 * at the counter.
 */
import { textOf } from "../../../base/text";
import { showPanelFriendlyMessage } from "./messages";

/** The browser's own alert stops the whole shell until somebody answers it. Here it is a toast. */
export function installPanelAlertToToast(): void {
  window.alert = (message?: unknown) => {
    const text = textOf(message) || "Please check the action and try again.";
    // Judged by the original text, as the reworded one may no longer contain "failed" or "error".
    const isFailure = /failed|error/i.test(text);
    showPanelFriendlyMessage(readable(text), isFailure ? "error" : "info");
  };
}

function readable(text: string): string {
  // Both tests must match: "Failed to fetch" without a word about printing keeps its own text.
  if (/print/i.test(text) && /print failed|failed to fetch/i.test(text)) {
    return getFriendlyPanelPrintErrorMessage(text);
  }
  return text.replace(/check console\.?/gi, "please try again.");
}

function getFriendlyPanelPrintErrorMessage(error: string): string {
  // Connection trouble is tested first, so "Print failed: connection refused" points to the
  // service, not to the printer's setup.
  if (/fetch|network|connection|refused/i.test(error)) {
    return "Printer service is not connected. Please make sure Zel Printer Service is running, then try again.";
  }
  if (/disabled/i.test(error)) return "Printer is disabled. Open Settings, then Printer Setup, to enable it.";
  return "Could not print right now. Please check the printer setup and try again.";
}
