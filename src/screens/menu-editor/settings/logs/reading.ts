import { pause } from "../../../../base/pause";
import { messageOf, wordOf } from "../../../../base/text";
import { HOUR } from "../../../../base/time";
import { KioskLog, readDeviceNames, shortName } from "../../../../services/channels/kiosk-log";
import { type KioskPayment, readPayments } from "../../../../services/channels/rules/kiosk-log/payments";
import type { LogRecord } from "../../../../services/channels/rules/kiosk-log/records";

/** So many at most without being asked for more. A busy week has some thousands. */
const FIRST_READING = 2_000;

/** The kiosks' log as far as it has been read, for all that shows it. It outlasts the page of settings. */
export class LogReading {
  /** All payments, the newest first. */
  payments: readonly KioskPayment[] = [];
  /** When the log was last read. */
  readAt = 0;
  failure: string | undefined;
  /** Draws what shows the log now. */
  onNews = () => {};
  private reading: Promise<void> | undefined;
  private names: ReadonlyMap<string, string> = new Map();
  private log: KioskLog;

  constructor(readonly branch: string) {
    this.log = new KioskLog(branch);
  }

  get isReading(): boolean {
    return this.reading !== undefined;
  }

  get records(): readonly LogRecord[] {
    return this.log.records;
  }

  /** Since when everything is known; 0 when the log has nothing earlier. */
  get since(): number {
    return this.log.since;
  }

  /** All anew: what a kiosk wrote while it had no connection can have come in between. */
  refresh(): Promise<void> {
    return this.read(async () => {
      const names = readDeviceNames(this.branch).catch(noNames);
      const log = new KioskLog(this.branch);
      await log.readBack(Math.max(FIRST_READING, this.records.length));
      this.log = log;
      this.names = await names;
    });
  }

  /** What has just come. */
  readNews(): Promise<void> {
    return this.readAt < Date.now() - HOUR ? this.refresh() : this.read(() => this.log.readNews());
  }

  readEarlier(until = 0): Promise<void> {
    return this.read(() => this.log.readBack(FIRST_READING, until));
  }

  /** As its restaurant calls it. */
  nameOf(deviceId: string, otherwise = shortName(deviceId)): string | undefined {
    return deviceId === "" ? undefined : (this.names.get(wordOf(deviceId)) ?? otherwise);
  }

  /** One at a time: what is asked for meanwhile comes with it. */
  private read(work: () => Promise<void>): Promise<void> {
    this.reading ??= this.readNow(work).finally(() => {
      this.reading = undefined;
      this.onNews();
    });
    this.onNews();
    return this.reading;
  }

  private async readNow(work: () => Promise<void>): Promise<void> {
    try {
      await work();
      this.failure = undefined;
      this.readAt = Date.now();
    } catch (error) {
      console.warn("[KIOSK LOGS]", error);
      this.failure = messageOf(error);
    }
    // the last answer has just been worked through
    await pause();
    this.payments = readPayments(this.records, Date.now()).payments;
  }
}

function noNames(error: unknown): ReadonlyMap<string, string> {
  console.warn("[KIOSK LOGS] The kiosks' names could not be read:", error);
  return new Map();
}
