import { postMessage } from "../frames/frames";
import { isInDesktopHost } from "./host";

/**
 * In the desktop host the keyboard can stay caught in a frame: somebody taps an amount on the shell, and the keys
 * still go to the order screen behind it.
 */

const THROTTLE_MS = 700;

/** A framed screen that is used asks the host, through its top window, to give the window its keys back. */
export function askForFocus(): void {
  if (window.parent === window) return;
  let last = Number.NEGATIVE_INFINITY;
  const ask = (reason: string) => {
    if (performance.now() - last < THROTTLE_MS) return;
    last = performance.now();
    postMessage(window.parent, "desktop:focus-request", { reason });
  };
  addEventListener("focus", () => ask("iframe-focus"));
  addEventListener("pageshow", () => ask("iframe-pageshow"));
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible") ask("iframe-visible");
  });
  document.addEventListener("pointerdown", () => ask("iframe-pointerdown"), true);
  setTimeout(() => ask("iframe-ready"));
}

/** For dialogs that focus a field themselves. Does nothing outside the desktop host. */
function blurFrames(): void {
  if (!isInDesktopHost()) return;
  for (const frame of document.querySelectorAll("iframe")) frame.blur();
  if (window.top === window) window.focus();
}

/** The shell keeps the keys while one of its own fields is used. */
export function keepFocusFromFrames(): void {
  if (!isInDesktopHost()) return;
  document.addEventListener(
    "focusin",
    ({ target }) => {
      if (!isEditable(target)) return;
      blurFrames();
      requestAnimationFrame(() => {
        const focused = document.activeElement;
        // taken back from a frame only: two fields would take it from each other for ever
        if (focused === document.body || focused instanceof HTMLIFrameElement) target.focus();
      });
    },
    true,
  );
  document.addEventListener("pointerdown", ({ target }) => isEditable(target) && blurFrames(), true);
}

const NOT_TYPED_INTO = /^(checkbox|radio|range|file|hidden|button|submit|reset|image)$/;

function isEditable(target: EventTarget | null): target is HTMLElement {
  if (target instanceof HTMLInputElement) return !NOT_TYPED_INTO.test(target.type);
  return (
    target instanceof HTMLTextAreaElement ||
    target instanceof HTMLSelectElement ||
    (target instanceof HTMLElement && target.isContentEditable)
  );
}
