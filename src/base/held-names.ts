import { randomText } from "./ids";
import { delay } from "./wait";

/**
 * Which window of the device works under a name, where the browser has no locks: it offers them to secure pages and to this
 * machine's own, and a second counter opens a plain address of the network. The windows ask each other. One that was closed,
 * or went with the power, no longer answers.
 */

/** By name, under which id it is asked for here; empty once it is certain, which goes before every id. */
const held = new Map<string, string>();

interface Word {
  name: string;
  id: string;
  isAnswer?: boolean;
}

/** Another window answers within a few milliseconds, a busy one later. */
const PATIENCE = 200;
/** For work to which nobody looks on. */
const LONG_PATIENCE = 2_000;

let channel: BroadcastChannel | undefined;

function openChannel(): BroadcastChannel {
  if (channel) return channel;
  const windows = new BroadcastChannel("ps:held-names");
  windows.addEventListener("message", ({ data }: MessageEvent<Word>) => {
    const own = held.get(data.name);
    // of two who ask at the same time, the one with the lower id gets it
    if (!data.isAnswer && own !== undefined && own < data.id) {
      windows.postMessage({ ...data, isAnswer: true } satisfies Word);
    }
  });
  channel = windows;
  return windows;
}

function isTaken(name: string, id: string, patience: number): Promise<boolean> {
  return new Promise((resolve) => {
    const windows = openChannel();
    const end = (answer: boolean) => {
      windows.removeEventListener("message", hear);
      resolve(answer);
    };
    const hear = ({ data }: MessageEvent<Word>) => {
      // whoever asks at the same time may not have listened yet when this window did
      if (data.name === name && (data.isAnswer ? data.id === id : data.id < id)) end(true);
    };
    windows.addEventListener("message", hear);
    windows.postMessage({ name, id } satisfies Word);
    setTimeout(end, patience, false);
  });
}

/** Runs the work unless another window has the name. Without patience nobody is asked: no other one can have it. */
export async function runIfFree(name: string, work: () => Promise<void>, patience = PATIENCE): Promise<void> {
  if (held.has(name)) return;
  const id = randomText(8);
  held.set(name, id);
  try {
    openChannel();
    if (patience > 0 && (await isTaken(name, id, patience))) return;
    held.set(name, "");
    await work();
  } finally {
    held.delete(name);
  }
}

/** Keeps the work going in one window, and in the next one when that is closed, until it is called off. */
export async function runInTurn(name: string, work: () => Promise<void>, end: AbortSignal): Promise<void> {
  const begin = async () => (end.aborted ? undefined : work());
  while (!end.aborted) {
    await runIfFree(name, begin, LONG_PATIENCE);
    await delay(LONG_PATIENCE);
  }
}
