import { html, nothing, render } from "lit-html";
import { onStoreChange, readJson, remove, writeJson } from "../../../base/store";
import { isRecord, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { sign } from "../../../ui/signs";
import { isForGuests } from "../../devices/binding";
import { branchKey } from "../../identity/branch-key";
import { noteChange, recovered } from "../../outbox/journal";
import "./warning-banner.css";

/**
 * The one line across the top of a counter for a trouble that must stay in view, such as a payment that did not
 * reach the cloud. It outlives a restart and goes when somebody dismisses it.
 */

const KEY = "ps:warningBanner:v1";
const banner = document.createElement("div");
banner.className = "warning-banner";
// also on a page that runs from right to left
banner.dir = "ltr";
banner.setAttribute("role", "status");
let place = document.body;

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
/** What another window has kept is not this one's to forget. */
let isKept = false;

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
  const key = branchKey(KEY);
  const kept = warnings.filter(({ persist }) => persist).map(({ text }) => text);
  if (kept.length > 0) writeJson(key, { msg: kept.at(-1), at: Date.now(), earlier: kept.slice(0, -1) });
  else if (isKept) remove(key);
  // refused work is gone by now, and after a power cut nothing else would tell of it
  if (kept.length > 0 || isKept) recovered.then(() => noteChange(key));
  isKept = kept.length > 0;
  const warning = warnings.at(-1);
  if (!warning) {
    banner.remove();
    place.classList.remove(MARK);
    return;
  }
  const { text, dismissed } = warning;
  // a guest would set the tax, or read other guests' orders
  const action = isForGuests() ? undefined : warning.action;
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

/** Of a place whose first line is taken. */
const MARK = "has-warning";

/** It moves all below it down, so it waits for a moment in which no finger is on its way there. */
const QUIET = SECOND;
let touchedAt = Number.NEGATIVE_INFINITY;
let waiting: ReturnType<typeof setTimeout> | undefined;
addEventListener("pointerdown", () => (touchedAt = performance.now()), { capture: true, passive: true });

function showInQuiet(): void {
  clearTimeout(waiting);
  const rest = touchedAt + QUIET - performance.now();
  if (rest > 0) waiting = setTimeout(showInQuiet, rest);
  else if (warnings.length > 0) {
    place.append(banner);
    place.classList.add(MARK);
  }
}

/** For the moment at which the page is first shown. What stands in `notices` below the warning gives way to it. */
export function initPanelWarningBanner(notices: HTMLElement): void {
  place = notices;
  showKept();
  // the window in which it was told may close before anybody has read it
  onStoreChange(branchKey(KEY), showKept);
}

function showKept(): void {
  const kept = readJson(branchKey(KEY), (stored) =>
    isRecord(stored)
      ? [...(Array.isArray(stored.earlier) ? stored.earlier : []), stored.msg].map(textOf)
      : undefined,
  );
  for (const message of kept ?? []) {
    if (!warnings.some(({ text }) => text === message)) showPanelWarningBanner(message);
  }
}
