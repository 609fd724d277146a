import { html, nothing, render } from "lit-html";
import { currentTime } from "../../../base/clock";
import { keysWith, onStoreChange, readJson, remove, type Stored } from "../../../base/store";
import { asRecord, recordOf, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { showMessage } from "../../../ui/overlays/dialog";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { sign } from "../../../ui/signs";
import { isForGuests } from "../../devices/binding";
import { branchKey } from "../../identity/branch-key";
import { writeForSure } from "../../outbox/headroom";
import { noteChange, recovered } from "../../outbox/journal";
import "./warning-banner.css";

/**
 * The one line across the top of a counter for a trouble that must stay in view, such as a payment that did not
 * reach the cloud. It outlives a restart and goes when somebody dismisses it.
 */

/** One key a warning, so that two windows can warn at once. Its text names it, so it stands once. */
const PREFIX = "ps:warningBanner:v2";
/** Where an earlier version kept all of them. */
const LIST = "ps:warningBanner:v1";

const banner = document.createElement("div");
banner.className = "warning-banner";
// also on a page that runs from right to left
banner.dir = "ltr";
banner.setAttribute("role", "status");
let place = document.body;

/** The trouble of an order that ends by itself: who tells of it takes its warning away, also after a reload. */
interface Subject {
  trouble: "void refused" | "price mismatch" | "overpaid" | "still due" | "ticket missing";
  /** The ids of the order or of its tickets, or its number: whoever has told of the trouble knows it by these. */
  names: readonly string[];
}

interface Warning {
  text: string;
  /** Since when the warning stands. */
  at: number;
  about?: Subject | undefined;
  /** What somebody can do about it. */
  action?: { label: string; work: () => void } | undefined;
  /** The next start shows it again. */
  persist?: boolean;
  /** The warning stands under all others: one about an order or money is worth more. */
  isLast?: boolean;
  /** Hears that somebody has seen it. */
  dismissed?: (() => void) | undefined;
}

export interface WarningOptions extends Omit<Warning, "text" | "at"> {
  /** The text of an earlier one that said the same with other figures: it takes that one's place. */
  renews?: string | undefined;
}

/** The last one is shown. Under it wait those that nobody has dismissed yet. */
let warnings: Warning[] = [];

/** Shows a warning. The function given back takes it away. */
export function showPanelWarningBanner(
  message: string,
  { persist = true, isLast = false, action, dismissed, about, renews }: WarningOptions = {},
): () => void {
  const text = message.trim();
  if (text === "") return () => {};
  const warning: Warning = { text, at: currentTime(), isLast, action, dismissed, about };
  const others = warnings.filter((other) => other.text !== text);
  const earlier = others.find((other) => other.text === renews);
  if (earlier) warnings = others.map((other) => (other === earlier ? warning : other));
  else warnings = withWarning(others, warning);
  if (earlier?.persist) forget(keyOf(earlier));
  warning.persist = persist && keep(warning) === "stored";
  draw();
  return () => takeAway(warning);
}

const withWarning = (others: readonly Warning[], warning: Warning) =>
  warning.isLast ? [warning, ...others] : [...others, warning];

/** Takes away the warnings about such a trouble that has ended. */
export function endWarnings(
  trouble: Subject["trouble"],
  hasEnded: (warning: Readonly<Pick<Warning, "text" | "at">> & Pick<Subject, "names">) => boolean,
): void {
  for (const warning of warnings) {
    const { about, text, at } = warning;
    if (about?.trouble === trouble && hasEnded({ text, at, names: about.names })) takeAway(warning);
  }
}

/** What all warnings about such a trouble name. */
export const namesInWarnings = (trouble: Subject["trouble"]): string[] =>
  warnings.flatMap(({ about }) => (about?.trouble === trouble ? about.names : []));

function takeAway(warning: Warning): void {
  if (!warnings.includes(warning)) return;
  warnings = warnings.filter((other) => other !== warning);
  if (warning.persist) forget(keyOf(warning));
  draw();
}

const prefix = () => `${branchKey(PREFIX)}:`;
const keyOf = ({ text }: Pick<Warning, "text">) => prefix() + text;

/** What the next start shows again, in all windows of this counter. */
function listKept(): Warning[] {
  const start = prefix();
  return keysWith(start)
    .map((key) => {
      const { at, isLast, about } = readJson(key, recordOf) ?? {};
      const { trouble, names } = recordOf(about);
      const subject = Array.isArray(names) && { about: { trouble, names: names.map(textOf) } as Subject };
      const text = key.slice(start.length);
      return { text, at: Number(at) || 0, isLast: isLast === true, persist: true, ...subject };
    })
    .sort((one, other) => one.at - other.at);
}

function keep({ text, at, isLast, about }: Warning): Stored {
  const key = keyOf({ text });
  const stored = writeForSure(key, JSON.stringify({ at, isLast, about }));
  note(key);
  return stored;
}

function forget(key: string): void {
  remove(key);
  note(key);
}

/** Refused work is gone by now, and after a power cut nothing else would tell of it. */
const note = (key: string) => recovered.then(() => noteChange(key));

function takeOverList(): void {
  const key = branchKey(LIST);
  const list = readJson(key, asRecord);
  if (!list) return;
  const texts = [...(Array.isArray(list.earlier) ? list.earlier : []), list.msg].map(textOf);
  // a full device has no room for the list beside its warnings
  forget(key);
  for (const [place, text] of texts.entries()) {
    if (text !== "") keep({ text, at: (Number(list.at) || 0) + place });
  }
}

/** Of a longer text the end is cut off on a small screen, and on a phone of nearly all. A button beside it takes room, too. */
const longestWhole = (hasButton: boolean) => Math.min(200, (innerWidth - 145 - (hasButton ? 130 : 0)) / 4.3);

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
  // a guest would set the tax, or read other guests' orders
  const action = isForGuests() ? undefined : warning.action;
  const rest = text.length > longestWhole(action !== undefined) ? "Read all" : "";
  const more = others > 0 ? `${others} more ${others === 1 ? "notice" : "notices"}` : rest;
  const dismiss = () => {
    // a second tap would take away the next warning, which nobody has read
    ignoreSecondTap();
    takeAway(warning);
    dismissed?.();
  };
  const act = () => {
    ignoreSecondTap();
    action?.work();
  };
  render(
    html`${sign("alert")}<span title=${text}>${text}</span>
      ${more ? html`<button type="button" class="warning-banner-more" ?disabled=${isForGuests()} @click=${showAll}>${more}</button>` : nothing}
      ${action ? html`<button type="button" class="warning-banner-action" @click=${act}>${action.label}</button>` : nothing}
      <button type="button" title="Dismiss" aria-label="Dismiss" @click=${dismiss}>×</button>`,
    banner,
  );
  if (!banner.isConnected) showInQuiet();
}

// a phone is turned
addEventListener("resize", draw);

/** On a place at whose top a warning stands. */
const MARK = "has-warning";

/** A warning moves all below it down, so it waits for a moment in which no finger is on its way there. */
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

/** Called when the page is first shown. What stands in `notices` gives way to the warning at its top. */
export function initPanelWarningBanner(notices: HTMLElement): void {
  place = notices;
  takeOverList();
  followKept();
  // the window in which a warning was told may close before anybody has read it
  onStoreChange(prefix(), followKept);
}

/** What was told in one window is told in all, and so it is dismissed. */
function followKept(): void {
  const kept = listKept();
  const isIn = (others: readonly Warning[], { text }: Warning) => others.some((other) => other.text === text);
  const left = warnings.filter((warning) => !warning.persist || isIn(kept, warning));
  const added = kept.filter((warning) => !isIn(left, warning));
  if (left.length === warnings.length && added.length === 0) return;
  warnings = added.reduce(withWarning, left);
  draw();
}
