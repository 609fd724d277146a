/** Time that stands still until the test turns it. Whatever happens later, on a device or in the cloud, waits here. */
export interface Clock {
  now(): number;
  /** The function given back calls it off. */
  after(ms: number, work: () => void): () => void;
  /** Lets so much time pass. Everything that falls due happens in its order, each thing to its end. */
  turn(ms: number): Promise<void>;
}

interface Task {
  at: number;
  work: () => void;
}

export function createClock(start: number): Clock {
  let now = start;
  /** The next one comes last. */
  const waiting: Task[] = [];
  return {
    now: () => now,
    after(ms, work) {
      const task = { at: now + Math.max(0, ms), work };
      // of those due at one time the first asked for comes first
      waiting.splice(waiting.findLastIndex(({ at }) => at > task.at) + 1, 0, task);
      return () => {
        const index = waiting.indexOf(task);
        if (index >= 0) waiting.splice(index, 1);
      };
    },
    async turn(ms) {
      const end = now + ms;
      await settled();
      for (let next = waiting.at(-1); next && next.at <= end; next = waiting.at(-1)) {
        waiting.pop();
        now = next.at;
        next.work();
        await settled();
      }
      now = end;
    },
  };
}

/** Once every promise that can go on by itself has done so. */
function settled(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}
