import { html, nothing, render } from "lit-html";
import { readJson, remove, writeJson } from "../../../base/store";
import { isRecord, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { sign } from "../../../ui/signs";
import { branchKey } from "../../identity/branch-key";
import "./warning-banner.css";

/**
 * The one line across the top of the shell for a trouble that must stay in view, such as a payment that did not
 * reach the cloud. It outlives a restart and goes when somebody dismisses it.
 */

const KEY = "ps:warningBanner:v1";
const banner = document.createElement("div");
banner.className = "warning-banner";
banner.setAttribute("role", "status");

interface Warning {
  text: string;
  /** What somebody can do about it. */
  action?: { label: string; work: () => void } | undefined;
  /** The next start shows it again. */
  persist?: boolean;
  /** Hears that somebody has seen it. */
  dismissed?: (() => void) | undefined;
}

/** The last one is shown. Under it wait those that nobody has dismissed yet. */
let warnings: Warning[] = [];

/** The function given back takes it away. */
export function showPanelWarningBanner(
  message: string,
  { persist = true, action, dismissed }: Omit<Warning, "text"> = {},
): () => void {
  const text = message.trim();
  if (text === "") return () => {};
  const warning = { text, persist, action, dismissed };
  warnings = [...warnings.filter((other) => other.text !== text), warning];
  draw();
  return () => takeAway(warning);
}

export function isPanelWarningShown(): boolean {
  return warnings.length > 0;
}

function takeAway(warning: Warning): void {
  warnings = warnings.filter((other) => other !== warning);
  draw();
}

function draw(): void {
  const kept = warnings.findLast(({ persist }) => persist);
  if (kept) writeJson(branchKey(KEY), { msg: kept.text, at: Date.now() });
  else remove(branchKey(KEY));
  const warning = warnings.at(-1);
  if (!warning) {
    banner.remove();
    return;
  }
  const { text, action, dismissed } = warning;
  const dismiss = () => {
    takeAway(warning);
    dismissed?.();
  };
  render(
    html`${sign("alert")}<span title=${text}>${text}</span>
      ${warnings.length > 1 ? html`<small>${warnings.length - 1} more</small>` : nothing}
      ${action ? html`<button type="button" class="warning-banner-action" @click=${action.work}>${action.label}</button>` : nothing}
      <button type="button" title="Dismiss" aria-label="Dismiss" @click=${dismiss}>×</button>`,
    banner,
  );
  if (!banner.isConnected) showInQuiet();
}

/** It moves the board down, so it waits for a moment in which no finger is on its way there. */
const QUIET = SECOND;
let touchedAt = Number.NEGATIVE_INFINITY;
let waiting: ReturnType<typeof setTimeout> | undefined;
addEventListener("pointerdown", () => (touchedAt = performance.now()), { capture: true, passive: true });

function showInQuiet(): void {
  clearTimeout(waiting);
  const rest = touchedAt + QUIET - performance.now();
  if (rest > 0) waiting = setTimeout(showInQuiet, rest);
  else if (warnings.length > 0) document.body.append(banner);
}

/** For the moment at which the board is first shown. */
export function initPanelWarningBanner(): void {
  const message = readJson(branchKey(KEY), (stored) => (isRecord(stored) ? textOf(stored.msg) : undefined));
  if (message) showPanelWarningBanner(message);
}
