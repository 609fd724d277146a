import { html, nothing, render } from "lit-html";
import { onStoreChange, readJson, remove, type Stored, writeJson } from "../../../base/store";
import { asRecord, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { showMessage } from "../../../ui/overlays/dialog";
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
  /** It stands under all others: one about an order or money is worth more. */
  isLast?: boolean;
  /** Hears that somebody has seen it. */
  dismissed?: (() => void) | undefined;
}

export type WarningOptions = Omit<Warning, "text">;

/** The last one is shown. Under it wait those that nobody has dismissed yet. */
let warnings: Warning[] = [];

/** The function given back takes it away. */
export function showPanelWarningBanner(
  message: string,
  { persist = true, isLast = false, action, dismissed }: WarningOptions = {},
): () => void {
  const text = message.trim();
  if (text === "") return () => {};
  const warning: Warning = { text, action, dismissed };
  const others = warnings.filter((other) => other.text !== text);
  warnings = isLast ? [warning, ...others] : [...others, warning];
  warning.persist = persist && keep([...listKept().filter((other) => other !== text), text]) === "stored";
  draw();
  return () => takeAway(warning);
}

function takeAway(warning: Warning): void {
  if (!warnings.includes(warning)) return;
  warnings = warnings.filter((other) => other !== warning);
  if (warning.persist) keep(listKept().filter((text) => text !== warning.text));
  draw();
}

/** What the next start shows again, in all windows of this counter. */
function listKept(): string[] {
  const kept = readJson(branchKey(KEY), asRecord);
  return kept ? [...(Array.isArray(kept.earlier) ? kept.earlier : []), kept.msg].map(textOf) : [];
}

function keep(texts: readonly string[]): Stored {
  const key = branchKey(KEY);
  // refused work is gone by now, and after a power cut nothing else would tell of it
  recovered.then(() => noteChange(key));
  if (texts.length > 0)
    return writeJson(key, { msg: texts.at(-1), at: Date.now(), earlier: texts.slice(0, -1) });
  remove(key);
  return "stored";
}

/** Of a longer text the end is cut off on a small screen. */
const LONGEST = 200;

/** What stands under the last one may be an order that nobody cooks. */
const showAll = () =>
  showMessage(
    warnings
      .map(({ text }) => text)
      .toReversed()
      .join("\n\n"),
    "Notices",
  );

function draw(): void {
  const warning = warnings.at(-1);
  if (!warning) {
    banner.remove();
    place.classList.remove(MARK);
    return;
  }
  const { text, dismissed } = warning;
  const others = warnings.length - 1;
  const rest = text.length > LONGEST ? "Read all" : "";
  const more = others > 0 ? `${others} more ${others === 1 ? "notice" : "notices"}` : rest;
  // a guest would set the tax, or read other guests' orders
  const action = isForGuests() ? undefined : warning.action;
  const dismiss = () => {
    takeAway(warning);
    dismissed?.();
  };
  render(
    html`${sign("alert")}<span title=${text}>${text}</span>
      ${more ? html`<button type="button" class="warning-banner-more" ?disabled=${isForGuests()} @click=${showAll}>${more}</button>` : nothing}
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
  followKept();
  // the window in which it was told may close before anybody has read it
  onStoreChange(branchKey(KEY), followKept);
}

/** What was told in one window is told in all, and so it is dismissed. */
function followKept(): void {
  const kept = listKept();
  const left = warnings.filter(({ persist, text }) => !persist || kept.includes(text));
  const added = kept.filter((text) => !left.some((other) => other.text === text));
  if (left.length === warnings.length && added.length === 0) return;
  warnings = [...left, ...added.map((text) => ({ text, persist: true }))];
  draw();
}
