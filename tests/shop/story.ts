/** What happens in a run, in lines for people. */
export interface Story {
  lines: string[];
  /** What is not as it has to be; empty when all is well. */
  faults: string[];
  tell(who: string, what: string): void;
  /** Told once, however often it is seen. */
  fault(who: string, what: string): void;
}

export function beginStory(now: () => number): Story {
  const lines: string[] = [];
  const faults: string[] = [];
  const tell = (who: string, what: string) => {
    const time = new Date(now());
    const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map((part) => digits(part, 2));
    lines.push(`${clock.join(":")}.${digits(time.getMilliseconds(), 3)} ${who.padEnd(6)} ${what}`);
  };
  return {
    lines,
    faults,
    tell,
    fault(who, what) {
      const text = `${who} ${what}`;
      if (faults.includes(text)) return;
      faults.push(text);
      tell(who, `WRONG: ${what}`);
    },
  };
}

const digits = (value: number, count: number) => String(value).padStart(count, "0");
