import { html, nothing, render } from "lit-html";
import { type SignName, sign } from "../signs";
import "./toast.css";

type Kind = "info" | "success" | "error";

const SIGNS: Record<Kind, SignName> = { info: "info", success: "circleCheck", error: "alert" };
const BRINGS_SIGN = /^\p{Extended_Pictographic}/u;

/**
 * Where toasts stand and how long they stay there. A place for `one` shows only the latest. The left one lies over a menu
 * and lets taps through; at the others a tap could hit Void or Cash.
 */
const PLACES = {
  corner: { ttlMs: 3500, one: false },
  top: { ttlMs: 4000, one: false },
  left: { ttlMs: 4500, one: true },
  centre: { ttlMs: 2200, one: true },
};

interface ToastOptions {
  /** How long it stays. 0 or none: as usual for its place; below 0: until it is closed. */
  ttlMs?: number;
  /** The bottom right corner when not given. */
  place?: keyof typeof PLACES;
}

/**
 * A short message that stops nobody. The newest stands lowest. A kind that is none of `info`, `success` and
 * `error` ("warn") shows as `info`. Of a very long message a tap shows all, and keeps it. The answer takes it away.
 */
export function showToast(message: unknown, kind = "info", options: ToastOptions = {}): () => void {
  const { place = "corner" } = options;
  const look: Kind = kind === "success" || kind === "error" ? kind : "info";
  const toast = document.createElement("div");
  toast.className = `ui-toast ui-toast-${look}`;
  const ttlMs = Number(options.ttlMs) || PLACES[place].ttlMs;
  const timer = ttlMs > 0 ? setTimeout(() => toast.remove(), ttlMs) : undefined;
  const keepWhole = () => {
    clearTimeout(timer);
    toast.classList.add("ui-toast-whole");
  };
  const text = String(message ?? "").trim() || "…";
  render(
    html`${BRINGS_SIGN.test(text) ? nothing : sign(SIGNS[look])}
      <span class="ui-toast-text" title=${text} @click=${keepWhole}>${text}</span>
      <button type="button" class="ui-toast-close" aria-label="Close" @click=${() => toast.remove()}>×</button>`,
    toast,
  );
  const host = hostOf(place);
  // each tap on what is locked says why: one below the other, the same sentences would cover the order
  const isSame = ({ className, textContent }: Element) =>
    className === toast.className && textContent === toast.textContent;
  [...host.children].find(isSame)?.remove();
  if (PLACES[place].one) host.replaceChildren(toast);
  else host.append(toast);
  return () => toast.remove();
}

/** Takes away what was said of work that is over. What has failed stays. */
export function dropOldToasts(): void {
  for (const toast of document.querySelectorAll(".ui-toast:not(.ui-toast-error)")) toast.remove();
}

const hosts = new Map<string, HTMLElement>();

function hostOf(place: string): HTMLElement {
  let host = hosts.get(place);
  if (!host) {
    host = document.createElement("div");
    host.className = `ui-toasts ui-toasts-${place}`;
    host.setAttribute("role", "status");
    // also on a page that runs from right to left
    host.dir = "ltr";
    hosts.set(place, host);
  }
  // a screen that was drawn anew may have taken it away
  if (!host.isConnected) document.body.append(host);
  return host;
}
