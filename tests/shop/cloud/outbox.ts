import type { Random } from "../../../local/demo/random";
import { MINUTE, SECOND } from "../../../src/base/time";
import type { Clock } from "../clock";
import type { CallOutcome } from "./connection";
import { type KitWrite, ROOT } from "./writes";

interface Waiting {
  writes: KitWrite[];
  at: number;
  /** Those who wait for it, and those who wait for all that was written before. */
  ends: ((outcome: CallOutcome) => void)[];
}

/** Answers nothing when the connection broke: the cloud may have them all the same. */
type Send = (writes: KitWrite[], answer: (ms: number, outcome: CallOutcome | undefined) => void) => void;

/**
 * What the kit keeps on the device until the cloud has taken or refused it, for all windows, one after the other. A write
 * goes out again until there is an answer.
 */
export class KitOutbox {
  private waiting: Waiting[] = [];

  constructor(
    private readonly clock: Clock,
    private readonly random: Random,
    private readonly send: Send,
    /** Hears whose write is over: until then no query was told what the cloud has. */
    private readonly sent: (paths: string[]) => void,
  ) {}

  add(writes: KitWrite[], end: (outcome: CallOutcome) => void): void {
    this.waiting.push({ writes, at: this.clock.now(), ends: [end] });
    if (this.waiting.length === 1) this.goOn();
  }

  whenEmpty(end: () => void): void {
    const last = this.waiting.at(-1);
    if (last) last.ends.push(end);
    else end();
  }

  isWaiting(path: string): boolean {
    return this.waiting.some(({ writes }) => pathsOf(writes).includes(path));
  }

  /** What was written since then had not reached the disk. */
  losePower(since: number): void {
    this.waiting = this.waiting.filter(({ at }) => at <= since);
    this.goOn();
  }

  private goOn(): void {
    const [next] = this.waiting;
    if (!next) return;
    let isOver = false;
    const again = () => {
      if (isOver || this.waiting[0] !== next) return;
      isOver = true;
      this.goOn();
    };
    this.clock.after(MINUTE, again);
    this.send(next.writes, (ms, outcome) =>
      this.clock.after(ms, () => {
        if (!outcome) this.clock.after(this.random.whole(500, 5 * SECOND), again);
        if (!outcome || isOver || this.waiting[0] !== next) return;
        isOver = true;
        this.waiting.shift();
        for (const end of next.ends) end(outcome);
        this.sent(pathsOf(next.writes));
        this.goOn();
      }),
    );
  }
}

function pathsOf(writes: KitWrite[]): string[] {
  return writes.map(({ update }) => (update as { name: string }).name.slice(ROOT.length + 1));
}
