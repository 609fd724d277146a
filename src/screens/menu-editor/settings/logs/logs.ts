import { html, type TemplateResult } from "lit-html";
import { SECOND } from "../../../../base/time";
import type { SectionView, Settings } from "../section";
import { autoCashHistory } from "./auto-cash";
import { isAnyOpen } from "./block";
import { type KioskOnCards, kioskHealth } from "./health";
import { paymentDiagnostics } from "./payments";
import { readerTests } from "./reader-tests";
import { LogReading } from "./reading";
import "./logs.css";

/** What went wrong at the kiosks. */
export interface KioskLogs extends Required<Pick<SectionView, "content" | "end">> {
  /** In the row of a kiosk. */
  health(kiosk: KioskOnCards): TemplateResult;
  /** What has come since, or everything when nothing could be read yet. */
  readNews(): Promise<void>;
  /** A log is open, which needs the whole width. */
  isWide(): boolean;
}

let reading: LogReading | undefined;

export function kioskLogs({ branch, redraw }: Settings): KioskLogs {
  if (reading?.branch !== branch) reading = new LogReading(branch);
  const log = reading;
  log.onNews = redraw;
  void log.readNews();
  // the connection comes back by itself, and whoever looks for a kiosk in trouble should not have to ask again
  const again = setInterval(() => log.failure !== undefined && void log.readNews(), 15 * SECOND);
  return {
    health: (kiosk) => kioskHealth(log, kiosk),
    readNews: () => log.readNews(),
    isWide: isAnyOpen,
    content: () => html`${autoCashHistory(log)}${paymentDiagnostics(log)}${readerTests(log)}`,
    end() {
      clearInterval(again);
      log.onNews = () => {};
    },
  };
}
