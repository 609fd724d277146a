import { html, render } from "lit-html";
import { coverBoard } from "../../../services/counter/orders";
import { button } from "../../../ui/controls/button";
import { hasTappedOn, ignoreSecondTap, noteTaps } from "../../../ui/overlays/second-tap";
import { dropOldToasts, showToast } from "../../../ui/overlays/toast";
import { hearTouches } from "../../../ui/untouched";
import { keepFocusFromBoard } from "./board-focus";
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
   * anew while the overlay is open. One that is loaded stands there at once. For any other the answer ends when somebody
   * can see the screen, or a way out of it; the heading stands above it until then.
   */
  open(address: string, tell: () => void, heading?: string): Promise<void> | undefined;
  close(): void;
  /** Lets the screen go back by itself, as it may have something to ask. One that is not there is closed. */
  leave(back: () => void): void;
}

interface OverlayOptions {
  id: string;
  frameId: string;
  title: string;
  /** Said while the screen is loaded, when it does not come, and when somebody has waited for it. */
  texts: { loading: string; slow: string; loaded: string };
  /** What the address has to say alike for the loaded screen to do. Messages tell the rest. */
  parameters?: string[];
  /** Whoever opens it knows where things are, and taps there before a slow till shows them. */
  takesNextTap?: boolean;
  /** A header that stays, with controls of its own. Otherwise it goes once the screen is there. */
  header?: (overlay: Overlay) => unknown;
  onClose?: () => void;
}

const SLOW_AFTER = 3_500;

export function createOverlay(options: OverlayOptions): Overlay {
  const { id, frameId, title, texts, parameters = [] } = options;
  const layer = document.createElement("div");
  Object.assign(layer, { id, className: "shell-overlay" });
  layer.inert = true;
  const header = layer.appendChild(document.createElement("header"));
  header.className = "shell-overlay-header";
  const loading = layer.appendChild(document.createElement("p"));
  loading.setAttribute("role", "status");
  const frame = layer.appendChild(document.createElement("iframe"));
  Object.assign(frame, { id: frameId, title });

  let uncover: (() => void) | undefined;
  let freeBoard = () => {};
  let tellScreen = () => {};
  let showWayOut = () => {};
  let watch: ReturnType<typeof setTimeout> | undefined;
  /** The address whose loading has ended, well or not. */
  let ended = "";

  const isSame = (one: URL, other: URL) =>
    one.pathname === other.pathname &&
    parameters.every((name) => one.searchParams.get(name) === other.searchParams.get(name));
  const isLoading = () => frame.src !== ended;
  /**
   * Where the screen is, wherever it has gone by itself. A page that lacks its program is empty, and the words of a web server
   * that does not reach ours have no settings.
   */
  const placeOfScreen = (): URL | undefined => {
    const page = isLoading() ? undefined : frame.contentDocument;
    return page?.querySelector("#settings") && page.body?.childElementCount ? new URL(page.URL) : undefined;
  };
  const drawHeader = () => {
    const isThere = placeOfScreen() !== undefined;
    layer.classList.toggle("ready", isThere);
    layer.classList.toggle("empty", !isThere && !isLoading());
    loading.textContent = isThere ? "" : texts.loading;
  };
  const show = () => {
    if (!uncover || layer.classList.contains("open")) return;
    layer.classList.add("open");
    layer.inert = false;
    // before the focus, for which the browser lays out all that has changed
    if (!options.takesNextTap || !hasTappedOn()) ignoreSecondTap();
    frame.focus();
    freeBoard = keepFocusFromBoard(frame);
  };
  const tell = () => {
    // it has heard what it is opened for before anybody sees it
    tellScreen();
    show();
  };
  const sayItIsMissing = () => {
    clearTimeout(watch);
    // a slow one may be half drawn under it
    loading.textContent = isLoading() ? "" : texts.slow;
    showToast(texts.slow, "error", { ttlMs: 6_500 });
    showWayOut();
  };
  const watchLoading = () => {
    clearTimeout(watch);
    watch = setTimeout(sayItIsMissing, SLOW_AFTER);
    show();
  };
  const load = (address: string) => {
    ended = "";
    frame.src = address;
    drawHeader();
    watchLoading();
  };
  frame.addEventListener("load", () => {
    ended = frame.src;
    drawHeader();
    if (frame.contentDocument && frame.contentWindow) {
      noteTaps(frame.contentWindow);
      hearTouches(frame.contentWindow);
      frame.contentWindow.addEventListener("keydown", passEscapeOn);
    }
    if (!uncover) return;
    if (!placeOfScreen()) {
      sayItIsMissing();
      return;
    }
    showToast(texts.loaded, "success", { place: "left", ttlMs: 1_200 });
    clearTimeout(watch);
    tell();
    // it draws in the next frame, and is seen in the one after
    requestAnimationFrame(() => requestAnimationFrame(showWayOut));
  });

  const overlay: Overlay = {
    frame,
    isOpen: () => uncover !== undefined,
    open(address, tellOpened, heading = title) {
      drawHead(heading);
      showWayOut();
      // what the board has said would lie over buttons of this screen
      dropOldToasts();
      tellScreen = tellOpened;
      uncover ??= coverBoard();
      const wanted = new URL(address, location.href);
      const place = placeOfScreen();
      if (place && isSame(place, wanted)) {
        tell();
        return undefined;
      }
      const shown = new Promise<void>((resolve) => {
        showWayOut = resolve;
      });
      // it tells when it has arrived
      if (isLoading() && isSame(new URL(frame.src), wanted)) watchLoading();
      else load(address);
      return shown;
    },
    close() {
      if (!uncover) return;
      clearTimeout(watch);
      showWayOut();
      layer.classList.remove("open");
      layer.inert = true;
      freeBoard();
      ignoreSecondTap();
      const reveal = uncover;
      uncover = undefined;
      options.onClose?.();
      reveal();
    },
    leave(back) {
      if (placeOfScreen()) back();
      else overlay.close();
    },
  };
  const drawHead = (heading: string) =>
    render(
      html`<h1>${heading}</h1>
        ${options.header?.(overlay)}
        ${button({ label: "Reload", sign: "refresh", onTap: () => load(frame.src) })}
        ${button({ label: options.header ? "Back" : "Close", onTap: overlay.close })}`,
      header,
    );
  drawHead(title);
  layer.classList.toggle("with-header", options.header !== undefined);
  document.body.append(layer);
  return overlay;
}

/** The screen in the frame has the focus, and the shell's window would not hear of it. */
function passEscapeOn({ key, defaultPrevented }: KeyboardEvent): void {
  if (key === "Escape" && !defaultPrevented) dispatchEvent(new KeyboardEvent("keydown", { key }));
}
