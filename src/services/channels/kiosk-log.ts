import { pause } from "../../base/pause";
import { textOf, wordOf } from "../../base/text";
import { MINUTE } from "../../base/time";
import { awaitAnswer } from "../cloud/branch";
import { readNewest, readRecords } from "../cloud/records";
import { type LogRecord, timeOf } from "./rules/kiosk-log/records";

/** So many at once: what is worked out from one answer holds up no tap. */
const PAGE = 250;
const MOST_DEVICES = 500;
/** What a kiosk wrote while it had no connection comes later than what others wrote after it. */
const LATEST = 10 * MINUTE;

/**
 * What the kiosks of a branch wrote down. Read from its end, and kept: the log only grows, and each record that is read
 * costs the restaurant money.
 */
export class KioskLog {
  /** The newest first. */
  records: readonly LogRecord[] = [];
  /** Everything since then is known. 0 when nothing lies before it. */
  since = Number.POSITIVE_INFINITY;

  constructor(private readonly branch: string) {}

  /** What has come since `readBack`. */
  async readNews(): Promise<void> {
    const [newest] = this.records;
    const latest = newest ? Math.min(Date.now(), timeOf(newest)) - LATEST : 0;
    const from = Math.max(this.since, latest);
    const found: LogRecord[] = [];
    let to = Number.MAX_SAFE_INTEGER;
    while (to >= from) {
      const page = await this.readPage(from, to);
      found.push(...page.records);
      to = page.next;
    }
    // only now: a part of them would leave a gap
    this.add(found);
  }

  /** So many more, but none from before `until`. */
  async readBack(most: number, until = 0): Promise<void> {
    for (let left = most; left > 0 && this.since > until; left -= PAGE) {
      if (left < most) await pause(100);
      const { records, next } = await this.readPage(until, Math.min(this.since, Number.MAX_SAFE_INTEGER));
      this.add(records);
      this.since = Math.max(until, next);
    }
  }

  /** The newest of that time, and where the rest of them ends: before `from` when there is none. */
  private async readPage(from: number, to: number): Promise<{ records: LogRecord[]; next: number }> {
    const path = `branches/${this.branch}/kioskLogs`;
    const records = await awaitAnswer(readNewest(path, "at", { from, to, most: PAGE }));
    if (records.length < PAGE) return { records, next: from - 1 };
    const oldest = timeOf(records.at(-1)!);
    // others of the same moment can follow
    return { records, next: oldest < to ? oldest : oldest - 1 };
  }

  private add(found: readonly LogRecord[]): void {
    const all = new Map([...this.records, ...found].map((record) => [record.id, record]));
    this.records = [...all.values()].sort((one, other) => timeOf(other) - timeOf(one));
  }
}

/** Of all devices, by their ids in small letters: a kiosk can have become something else since. */
export async function readDeviceNames(branch: string): Promise<ReadonlyMap<string, string>> {
  const devices = await awaitAnswer(readRecords(`branches/${branch}/devices`, MOST_DEVICES));
  return new Map(devices.map(({ id, fields }) => [wordOf(id), textOf(fields.name) || shortName(id)]));
}

export function shortName(deviceId: string): string {
  return `Device ${deviceId.slice(0, 6)}`;
}
