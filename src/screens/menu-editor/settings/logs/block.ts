import { html, nothing, type TemplateResult } from "lit-html";
import { logTime } from "../../../../services/channels/rules/kiosk-log/records";
import { notice } from "../../../../ui/content/card";
import { rowsNote } from "../../../../ui/content/rows";
import { button } from "../../../../ui/controls/button";
import type { LogReading } from "./reading";

/** One view of the log, below its title. */
interface LogBlock {
  /** Its controls are `<name>ShowBtn`, `<name>Status`, … */
  name: string;
  title: string;
  note: TemplateResult;
  /** Beside Refresh. */
  actions?: unknown;
  /** Above what it shows, while it is read, too. */
  filters?: unknown;
  status: string;
  /** "Loading history…", and "Failed to load history" when nothing could be read. */
  loading: string;
  failed: string;
  /** Up to where it looks back: what lies between there and the end of the reading can be asked for. */
  from: number;
  body: () => TemplateResult;
}

/** What is open stays so until the page is loaded anew. */
const open = new Set<string>();

export const isBlockOpen = (name: string): boolean => open.has(name);

export const isAnyOpen = (): boolean => open.size > 0;

export function openBlock(name: string): void {
  open.add(name);
}

export function logBlock(
  reading: LogReading,
  { onShow, onHide, ...block }: LogBlock & { onShow: () => void; onHide?: () => void },
): TemplateResult {
  const { name, title } = block;
  const isOpen = open.has(name);
  const toggle = () => {
    if (open.delete(name)) onHide?.();
    else {
      open.add(name);
      onShow();
    }
    reading.onNews();
  };
  const refresh = button({
    id: `${name}RefreshBtn`,
    label: "Refresh",
    look: "quiet",
    busy: reading.isReading,
    onTap: () => void reading.refresh(),
  });
  return html`<section class="kiosk-log ${isOpen ? "is-open" : ""}">
    <header>
      <h3>${title}</h3>
      ${isOpen ? html`${block.actions}${refresh}` : nothing}
      ${button({
        id: `${name}ShowBtn`,
        label: isOpen ? "Hide" : "Show",
        look: "quiet",
        sign: isOpen ? "up" : "down",
        onTap: toggle,
      })}
    </header>
    ${isOpen ? html`<p class="setting-note">${block.note}</p>${block.filters}${contents(reading, block)}` : nothing}
  </section>`;
}

function contents(reading: LogReading, { name, status, loading, failed, from, body }: LogBlock) {
  const { failure, readAt, isReading, since } = reading;
  const failedText = failure === undefined ? undefined : `${failed}: ${failure}`;
  const again = () => void reading.refresh();
  if (readAt === 0) {
    const state = failedText ? ({ state: "failed", message: failedText, retry: again } as const) : undefined;
    return html`<div id="${name}Body">${rowsNote(state ?? { state: "loading", text: loading }, "")}</div>`;
  }
  return html`${failedText ? notice("warn", `${failedText} What is shown was read at ${logTime(readAt)}.`) : nothing}
    <div id="${name}Body">${body()}</div>
    <footer>
      <p id="${name}Status" class="setting-note" role="status">${status}</p>
      ${
        since > from
          ? html`<p class="setting-note">Read back to ${logTime(since)}</p>
            ${button({ label: "Earlier", busy: isReading, onTap: () => void reading.readEarlier(from) })}`
          : nothing
      }
    </footer>`;
}
