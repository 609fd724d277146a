import { html, nothing, render, type TemplateResult } from "lit-html";
import { createSignal } from "../../base/signal";
import { button } from "../controls/button";
import { ignoreSecondTap } from "./second-tap";
import "./modal.css";

export interface ModalOptions {
  title: string;
  subtitle?: string;
  /** Plain text under the title; its line breaks show. */
  message?: string;
  /** 480, 640, 980 or 1456 px wide at most; `full` takes the whole window. */
  size?: "small" | "medium" | "large" | "wide" | "full";
  /** "split" names the card `splitModal`, the layer behind it `splitOverlay`, and so on: `splitTitle`, `splitClose`. */
  name?: string;
  /** For a title with a name of its own. */
  titleId?: string;
  /** In place of ✕. */
  closeLabel?: string;
  content: () => TemplateResult;
  /** Asked for by ✕, Escape or a tap beside the card. It closes the modal, or leaves it when it must stay. */
  onDismiss: () => void;
  /** For `dismissModals`, where `onDismiss` would ask something first. */
  onLocked?: () => void;
  /** For a prompt that a stray Escape must not end. */
  ignoreEscape?: boolean;
  /** The same for a tap beside the card. */
  ignoreTapBeside?: boolean;
}

export interface Modal {
  redraw(): void;
  /** Where somebody starts: at what it draws with `autofocus`. */
  focus(): void;
  close(): void;
}

/**
 * A card over the dimmed screen, which rests meanwhile: nothing behind it takes a tap, a key or the focus. One
 * opened over another lies on top of it. Questions with an answer are easier through `dialog.ts`.
 */
export function openModal(options: ModalOptions): Modal {
  const focusedBefore = document.activeElement;
  const host = document.createElement("div");
  host.className = "ui-modal";
  if (options.name) host.id = `${options.name}Overlay`;
  host.tabIndex = -1;
  // also on a page that runs from right to left
  host.dir = "ltr";
  const id = `ui-modal-${++count}`;
  const draw = () => render(card(id, options), host);

  let pressed: EventTarget | null = null;
  host.addEventListener("pointerdown", (event) => {
    pressed = event.target;
  });
  host.addEventListener("click", (event) => {
    // a text selection that ends beside the card is no tap beside it
    if (event.target === host && pressed === host && !options.ignoreTapBeside) options.onDismiss();
  });
  // the screen behind has keys of its own
  host.addEventListener("keydown", (event) => event.stopPropagation());
  const onKey = (event: KeyboardEvent) => {
    if (open.at(-1) !== host) return;
    if (event.key === "Escape" && !options.ignoreEscape) options.onDismiss();
    if (event.key === "Tab") keepFocusIn(host, event);
    if (!host.contains(event.target as Node)) event.stopPropagation();
  };
  document.addEventListener("keydown", onKey, true);
  const isFocusLost = () => open.at(-1) === host && !host.contains(document.activeElement);
  // while its frame was still covered it could not take the focus
  const onFocus = () => {
    if (isFocusLost()) focusFirst(host);
  };
  // a toast's button may have it
  const keepFocus = ({ target }: FocusEvent) => {
    if ((target as Element).closest("#app-root")) onFocus();
  };
  addEventListener("focus", onFocus);
  document.addEventListener("focusin", keepFocus);

  draw();
  document.body.append(host);
  open.push(host);
  modalsChanged.emit();
  dismissals.set(host, options.onLocked ?? options.onDismiss);
  // all behind it is styled anew for that, which comes after the card's first frame: no tap gets there anyway
  const sleep = () => {
    keepRestAsleep();
    onFocus();
  };
  requestAnimationFrame(() => setTimeout(sleep));
  ignoreSecondTap();
  focusFirst(host);

  return {
    redraw() {
      draw();
      // a field that says what was typed into it is about to hand the focus on
      if (isFocusLost()) setTimeout(() => isFocusLost() && host.focus());
    },
    focus: () => focusFirst(host),
    close() {
      if (!host.isConnected) return;
      const wasOnTop = open.at(-1) === host;
      document.removeEventListener("keydown", onKey, true);
      removeEventListener("focus", onFocus);
      document.removeEventListener("focusin", keepFocus);
      host.remove();
      open.splice(open.indexOf(host), 1);
      modalsChanged.emit();
      keepRestAsleep();
      ignoreSecondTap();
      // somebody types into the card above it
      if (wasOnTop && focusedBefore instanceof HTMLElement) focusedBefore.focus();
    },
  };
}

function card(id: string, options: ModalOptions) {
  const { title, subtitle, message, size = "small", name, closeLabel, content, onDismiss } = options;
  const titleId = options.titleId ?? (name ? `${name}Title` : id);
  const close = { onTap: onDismiss, ...(name && { id: `${name}Close` }) };
  return html`<section
    id=${name ? `${name}Modal` : nothing}
    class="ui-modal-card ui-modal-${size}"
    role="dialog"
    aria-modal="true"
    aria-labelledby=${titleId}
    aria-describedby=${message ? `${id}-message` : nothing}
  >
    <header class="ui-modal-head">
      <div><h2 id=${titleId}>${title}</h2>${subtitle ? html`<p id=${name ? `${name}Sub` : nothing}>${subtitle}</p>` : nothing}</div>
      ${
        closeLabel
          ? button({ label: closeLabel, ...(size === "full" && { sign: "cross" }), ...close })
          : button({ label: "Close", shape: "bare", look: "quiet", sign: "cross", ...close })
      }
    </header>
    ${message ? html`<p class="ui-modal-message" id="${id}-message">${message}</p>` : nothing}
    <div class="ui-modal-body">${content()}</div>
  </section>`;
}

/** Tab goes round in the card instead of out to the toasts and the browser's own controls. */
function keepFocusIn(host: HTMLElement, event: KeyboardEvent): void {
  const stops = [
    ...host.querySelectorAll<HTMLElement>("a[href], button, input, select, textarea, [tabindex='0']"),
  ];
  const usable = stops.filter((stop) => !stop.matches(":disabled") && stop.getClientRects().length > 0);
  const [first, last] = [usable[0], usable.at(-1)];
  const focused = document.activeElement;
  const inside = host.contains(focused) && focused !== host;
  if (inside && focused !== (event.shiftKey ? first : last)) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}

function focusFirst(host: HTMLElement): void {
  (host.querySelector<HTMLElement>("[autofocus]") ?? host).focus();
}

let count = 0;
const open: HTMLElement[] = [];
/** For what lies beside a framed screen: it has to rest, too. */
export const modalsChanged = createSignal();
export const isModalOpen = (): boolean => open.length > 0;

const dismissals = new WeakMap<HTMLElement, () => void>();

/** For a screen that is locked: whatever lies over it goes, as if somebody had tapped beside it. */
export function dismissModals(): void {
  for (const host of [...open].reverse()) dismissals.get(host)?.();
}
const asleep = new Map<HTMLElement, "inert" | "aria-hidden">();
let watch: MutationObserver | undefined;

/** All but the uppermost modal and the toasts, also what the screen adds while a modal is open. */
function keepRestAsleep(): void {
  for (const [element, attribute] of asleep) element.removeAttribute(attribute);
  asleep.clear();
  watch?.disconnect();
  const top = open.at(-1);
  if (!top) return;
  for (const element of document.body.children) {
    const stays = element === top || element.matches(".ui-toasts, .ui-modal-shield");
    if (stays || !(element instanceof HTMLElement) || element.inert) continue;
    // the screen itself is covered as a whole: to make it inert, and to wake it, would style all its parts anew
    const attribute = element.id === "app-root" ? "aria-hidden" : "inert";
    element.setAttribute(attribute, "true");
    asleep.set(element, attribute);
  }
  watch ??= new MutationObserver(keepRestAsleep);
  watch.observe(document.body, { childList: true });
}
