import { randomText } from "./ids";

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

function isTaken(name: string, id: string): Promise<boolean> {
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
    setTimeout(end, PATIENCE, false);
  });
}

/** Runs the work unless another window has the name. `isNew`: no other one can have it. */
export async function runIfFree(name: string, work: () => Promise<void>, isNew: boolean): Promise<void> {
  if (held.has(name)) return;
  const id = randomText(8);
  held.set(name, id);
  try {
    if (isNew) openChannel();
    else if (await isTaken(name, id)) return;
    held.set(name, "");
    await work();
  } finally {
    held.delete(name);
  }
}
