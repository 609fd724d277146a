import { firstText, recordOf, textOf } from "../../../base/text";
import { showPanelFriendlyMessage } from "./messages";

/** The browser's own alert stops the whole shell until somebody answers it. Here it is a toast. */
export function installPanelAlertToToast(): void {
  window.alert = (message?: unknown) => {
    const text = textOf(message) || "Please check the action and try again.";
    const isFailure = /failed|error/i.test(text);
    showPanelFriendlyMessage(readable(text), isFailure ? "error" : "info");
  };
}

function readable(text: string): string {
  if (/print/i.test(text) && /print failed|failed to fetch/i.test(text)) {
    return getFriendlyPanelPrintErrorMessage(text);
  }
  return text.replace(/check console\.?/gi, "please try again.");
}

export const PRINTER_DISABLED = "Printer is disabled. Open Settings, then Printer Setup, to enable it.";

/** What to do about an error of any form: where the person at the counter looks first. */
export function getFriendlyPanelPrintErrorMessage(error?: unknown): string {
  const text = firstText(recordOf(error).message, recordOf(error).error, error);
  // what a printer has answered came over a service that works
  const isAnswer = /^(proxy http|network android)/i.test(text);
  if (!isAnswer && /fetch|network|connection|refused/i.test(text)) {
    return "Printer service is not connected. Please make sure Zel Printer Service is running, then try again.";
  }
  if (/disabled/i.test(text)) return PRINTER_DISABLED;
  return "Could not print right now. Please check the printer setup and try again.";
}
