import { readNumber } from "../../base/money";
import { messageOf, textOf } from "../../base/text";
import { failureText } from "../../services/cloud/branch";
import { PAID_ORDER_MESSAGES } from "../../services/orders/edits/paid-order";
import type { PrintResult } from "../../services/printing/rules/result";
import "./notices.css";

/** The register says everything in one box at the top right, which stops nobody. The latest message stands there. */

let box: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

interface NoticeOptions {
  /** "error" or "success"; anything else is said in amber. */
  type?: string;
  ttlMs?: number;
}

export function showRegisterNotice(message: unknown, { type = "info", ttlMs }: NoticeOptions = {}): void {
  const text = textOf(message);
  if (text === "") return;
  box ??= makeBox();
  const kind = type.toLowerCase();
  box.dataset.kind = /^err(or)?$/.test(kind) ? "error" : /^(success|ok)$/.test(kind) ? "success" : "info";
  box.textContent = text;
  box.classList.add("is-shown");
  clearTimeout(timer);
  timer = setTimeout(() => box?.classList.remove("is-shown"), Math.max(1_200, readNumber(ttlMs) || 3_200));
}

/** What to do when the receipt printer or its drawer has not done its work. The register has that printer in its own settings. */
export function tellOfPrinter(result: PrintResult): void {
  if (result.success) return;
  const help = result.help.replace("Settings, Printer Setup", 'Settings, "Receipt printer"');
  showRegisterNotice(help, { type: "error", ttlMs: 7_500 });
}

/** The kitchen's printers are set up on the board alone. */
export const onTheBoard = (sentence: string) =>
  sentence.replace("in Settings, Printer Setup", "on the board, $&");

function makeBox(): HTMLElement {
  const made = document.createElement("div");
  made.id = "registerInlineNotice";
  made.setAttribute("role", "status");
  document.body.append(made);
  return made;
}

export function showRegisterPaidOrderMessage(change: string): void {
  const messages: Record<string, string> = PAID_ORDER_MESSAGES;
  const message = messages[change] ?? "This order is already paid, so this action is locked.";
  showRegisterNotice(message, { ttlMs: 6_500 });
}

/** "Failed to process payment: …" */
export function tellOfFailure(what: string, error: unknown): void {
  const isUnreached = /failed to fetch/i.test(messageOf(error));
  const text = isUnreached ? NOT_CONNECTED : failureText(error, `${what}: `);
  showRegisterNotice(text, { type: "error", ttlMs: 6_500 });
}

const NOT_CONNECTED = "Service is not connected. Please check setup and try again.";

/** For programs of others: the browser's own alert would stop the register until somebody answers it. */
export function installRegisterAlertToNotice(): void {
  window.alert = (message?: unknown) => {
    const said = textOf(message) || "Please check the action and try again.";
    const text = /failed to fetch|print failed/i.test(said)
      ? NOT_CONNECTED
      : said.replace(/check console\.?/gi, "please try again.");
    showRegisterNotice(text, { type: /failed|error/i.test(text) ? "error" : "info", ttlMs: 6_500 });
  };
}
