import { html, render } from "lit-html";
import { button } from "../../../ui/controls/button";
import { coverBoard } from "../orders";
import "./overlay.css";

/**
 * A screen in a frame over the whole shell. The frame stays loaded after the overlay has closed, and keeps its size: so
 * the next opening costs one message.
 */
export interface Overlay {
  readonly frame: HTMLIFrameElement;
  isOpen(): boolean;
  /**
   * Shows the screen at this address. `tell` says what it is opened for: now if it is there, and whenever it is loaded
   * anew while the overlay is open.
   */
  open(address: string, tell: () => void): void;
  close(): void;
}

export interface OverlayOptions {
  id: string;
  frameId: string;
  title: string;
  /** Says that the screen does not come. */
  onSlow: () => void;
  /** Compared by these parameters alone; others are told by messages. */
  isSameAddress: (loaded: URL, wanted: URL) => boolean;
  /** A header that stays, with controls of its own. Otherwise it goes once the screen is there. */
  header?: (overlay: Overlay) => unknown;
  onClose?: () => void;
}

const SLOW_AFTER = 3_500;

export function createOverlay(options: OverlayOptions): Overlay {
  const { id, frameId, title, onSlow, isSameAddress } = options;
  const layer = document.createElement("div");
  Object.assign(layer, { id, className: "shell-overlay" });
  layer.inert = true;
  const header = layer.appendChild(document.createElement("header"));
  header.className = "shell-overlay-header";
  const frame = layer.appendChild(document.createElement("iframe"));
  Object.assign(frame, { id: frameId, title });

  let uncover: (() => void) | undefined;
  let tellScreen = () => {};
  let slow: ReturnType<typeof setTimeout> | undefined;

  /** Where the screen really is, if it is there at all. */
  const loaded = (): URL | undefined => {
    const page = frame.contentDocument;
    return page && page.URL !== "about:blank" && page.readyState === "complete"
      ? new URL(page.URL)
      : undefined;
  };
  const drawHeader = () => layer.classList.toggle("ready", loaded() !== undefined);
  const watch = () => {
    clearTimeout(slow);
    slow = setTimeout(() => {
      if (uncover && !loaded()) onSlow();
    }, SLOW_AFTER);
  };
  const load = (address: string) => {
    watch();
    frame.src = address;
  };
  frame.addEventListener("load", () => {
    drawHeader();
    if (!loaded()) return;
    clearTimeout(slow);
    if (uncover) tellScreen();
  });

  const overlay: Overlay = {
    frame,
    isOpen: () => uncover !== undefined,
    open(address, tell) {
      tellScreen = tell;
      uncover ??= coverBoard();
      layer.classList.add("open");
      layer.inert = false;
      const wanted = new URL(address, location.href);
      const there = loaded();
      // a frame that is on its way to the right place tells when it has arrived
      const isComing = !there && frame.src !== "" && isSameAddress(new URL(frame.src), wanted);
      if (there && isSameAddress(there, wanted)) tell();
      else if (isComing) watch();
      else load(address);
      drawHeader();
      frame.focus();
    },
    close() {
      if (!uncover) return;
      clearTimeout(slow);
      layer.classList.remove("open");
      layer.inert = true;
      const reveal = uncover;
      uncover = undefined;
      options.onClose?.();
      reveal();
    },
  };
  const reload = () => load(frame.src);
  render(
    html`<h1>${title}</h1>
      ${options.header?.(overlay)}
      ${button({ label: "Reload", sign: "refresh", onTap: reload })}
      ${button({ label: options.header ? "Back" : "Close", onTap: () => overlay.close() })}`,
    header,
  );
  layer.classList.toggle("with-header", options.header !== undefined);
  document.body.append(layer);
  return overlay;
}
