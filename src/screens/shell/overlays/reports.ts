import { html } from "lit-html";
import { onMessage, sendMessage } from "../../../services/frames/frames";
import { button } from "../../../ui/controls/button";
import { showToast } from "../../../ui/overlays/toast";
import { openReports } from "../header/hooks";
import { createOverlay, type Overlay } from "./overlay";

/** The reports, under a header of the shell: they are long, and scroll by buttons as well. */

const STEP = 320;

let overlay: Overlay;

export function startReports(): void {
  overlay = createOverlay({
    id: "reportsOverlay",
    frameId: "reportsFrame",
    title: "Reports",
    onSlow: () => showToast("The reports do not load. Try Reload.", "error", { ttlMs: 6_500 }),
    isSameAddress: (loaded, wanted) => loaded.href === wanted.href,
    header: ({ frame }) => html`
      ${button({ label: "▲", title: "Scroll up", onTap: () => scroll(frame, -STEP) })}
      ${button({ label: "▼", title: "Scroll down", onTap: () => scroll(frame, STEP) })}
    `,
    onClose: () => sendMessage(overlay.frame.contentWindow, "zuriz-ivere:reports:hide", {}),
  });
  openReports.fill((address) =>
    overlay.open(address, () => sendMessage(overlay.frame.contentWindow, "zuriz-ivere:reports:show", {})),
  );
  onMessage(() => [overlay.frame.contentWindow], { "reports:close": () => overlay.close() });
}

function scroll(frame: HTMLIFrameElement, top: number): void {
  const page = frame.contentDocument;
  const scroller = page?.querySelector(".reports-container") ?? page?.scrollingElement;
  scroller?.scrollBy({ top, behavior: "smooth" });
}
