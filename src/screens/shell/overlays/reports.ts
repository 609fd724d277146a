/*
 * Shows the reports in a frame over the shell and scrolls them from the header. The chosen days
 * reach the frame as a message; closing, from either side, goes through the overlay, which then
 * tells the frame to hide.
 */
import { html } from "lit-html";
import { onMessage, sendMessage } from "../../../services/frames/frames";
import { scrollButton } from "../../../ui/controls/scroll-button";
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
    texts: {
      loading: "Opening Reports…",
      slow: "The reports do not load. Try Reload.",
      loaded: "Reports loaded.",
    },
    header: ({ frame }) => html`
      ${scrollButton("up", () => scroll(frame, -STEP))} ${scrollButton("down", () => scroll(frame, STEP))}
    `,
    onClose: () => sendMessage(overlay.frame.contentWindow, "zuriz-ivere:reports:hide", {}),
  });
  openReports.fill((days) => {
    const show = () => sendMessage(overlay.frame.contentWindow, "zuriz-ivere:reports:show", days);
    // The address is the same for any days, so a frame that is already loaded stays and only hears
    // the message.
    void overlay.open("reports.html?embedded=1&shell=v2", show);
  });
  onMessage(() => [overlay.frame.contentWindow], { "reports:close": () => overlay.close() });
}

function scroll(frame: HTMLIFrameElement, top: number): void {
  const page = frame.contentDocument;
  // Without that container the page itself scrolls; while there is no document, nothing does.
  const scroller = page?.querySelector(".reports-container") ?? page?.scrollingElement;
  scroller?.scrollBy({ top, behavior: "smooth" });
}
