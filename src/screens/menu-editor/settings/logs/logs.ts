import { html, type TemplateResult } from "lit-html";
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
  return {
    health: (kiosk) => kioskHealth(log, kiosk),
    readNews: () => log.readNews(),
    isWide: isAnyOpen,
    content: () => html`${autoCashHistory(log)}${paymentDiagnostics(log)}${readerTests(log)}`,
    end() {
      log.onNews = () => {};
    },
  };
}
