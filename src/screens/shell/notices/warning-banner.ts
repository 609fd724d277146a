import { html, render } from "lit-html";
import { readJson, remove, writeJson } from "../../../base/store";
import { isRecord, textOf } from "../../../base/text";
import { branchKey } from "../../../services/identity/branch-key";
import { sign } from "../../../ui/signs";
import "./warning-banner.css";

/**
 * The one line across the top of the shell for a trouble that must stay in view, such as a payment that did not
 * reach the cloud. It outlives a restart and goes when somebody dismisses it.
 */

const KEY = "ps:warningBanner:v1";
const banner = document.createElement("div");
banner.className = "warning-banner";
banner.setAttribute("role", "status");

/** With `persist` the next start shows it again. The function given back takes it away, unless there is another by then. */
export function showPanelWarningBanner(message: string, { persist = true } = {}): () => void {
  const text = message.trim();
  if (text === "") return () => {};
  const dismiss = () => hidePanelWarningBanner();
  render(
    html`${sign("alert")}<span title=${text}>${text}</span>
      <button type="button" title="Dismiss" aria-label="Dismiss" @click=${dismiss}>×</button>`,
    banner,
  );
  document.body.append(banner);
  if (persist) writeJson(branchKey(KEY), { msg: text, at: Date.now() });
  return () => {
    if (banner.textContent?.includes(text)) hidePanelWarningBanner({ clearPersisted: persist });
  };
}

export function isPanelWarningShown(): boolean {
  return banner.isConnected;
}

export function hidePanelWarningBanner({ clearPersisted = true } = {}): void {
  banner.remove();
  if (clearPersisted) remove(branchKey(KEY));
}

/** For the moment at which the board is first shown. */
export function initPanelWarningBanner(): void {
  const message = readJson(branchKey(KEY), (stored) => (isRecord(stored) ? textOf(stored.msg) : undefined));
  if (message) showPanelWarningBanner(message, { persist: false });
}
