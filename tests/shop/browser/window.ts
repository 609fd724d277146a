import type { Random } from "../../../local/demo/random";
import type { Clock } from "../clock";
import { KeyRange } from "./databases";
import { turnedGlobals } from "./globals";
import type { DeviceStorage } from "./storage";

/** Runs work of a window later, unless the window has closed by then. The function given back calls it off. */
export type Later = (ms: number, work: () => void) => () => void;

interface WindowEvent {
  type: string;
}

/** A window or frame as its scripts find it. All that they have begun ends with it. */
export interface BrowserWindow {
  /** By their names. */
  globals: Record<string, unknown>;
  later: Later;
  /** Also while it is frozen: a browser lets it end what others would have to wait for. */
  always: Later;
  raise(event: WindowEvent): void;
  /** What another window has posted. */
  hear(channel: string, data: unknown): void;
  /** As browsers do to windows that nobody sees: everything in it waits. */
  freeze(ms: number): void;
  close(): void;
}

export interface WindowOptions {
  now(): number;
  random: Random;
  storage: DeviceStorage;
  /** The device's other windows. */
  others(): BrowserWindow[];
  /** Gets the errors that nobody caught. */
  report(error: unknown): void;
}

export function openWindow(
  clock: Clock,
  { now, random, storage, others, report }: WindowOptions,
): BrowserWindow {
  let isOpen = true;
  let frozenUntil = 0;
  const listeners = new Map<string, Set<(event: WindowEvent) => void>>();
  const channels = new Set<Channel>();

  const attempt = (work: () => void) => {
    try {
      work();
    } catch (error) {
      report(error);
    }
  };
  const always: Later = (ms, work) => clock.after(ms, () => isOpen && attempt(work));
  /** What a frozen window has still to do, in its order, however often it is frozen anew. */
  const held: (() => void)[] = [];
  const restOf = () => Math.max(0, frozenUntil - clock.now());
  const wake = () => {
    if (restOf() === 0) attempt(held.shift()!);
    if (held.length > 0) always(restOf(), wake);
  };
  const later: Later = (ms, work) =>
    always(ms, () => {
      if (restOf() === 0 && held.length === 0) attempt(work);
      else if (held.push(work) === 1) always(restOf(), wake);
    });
  const raise = (event: WindowEvent) => {
    for (const listener of [...(listeners.get(event.type) ?? [])]) attempt(() => listener(event));
  };
  const localStorage = storage.for((change) => {
    for (const other of others()) {
      const event = { type: "storage", storageArea: other.globals.localStorage, ...change };
      other.later(0, () => other.raise(event));
    }
  });

  class Channel {
    onmessage?: (event: { data: unknown }) => void;
    constructor(readonly name: string) {
      channels.add(this);
    }
    postMessage(data: unknown): void {
      const copy = structuredClone(data);
      for (const other of others()) other.later(0, () => other.hear(this.name, copy));
    }
    close(): void {
      channels.delete(this);
    }
  }

  return {
    globals: {
      ...turnedGlobals(now, random, clock.now),
      ...timersOf(later),
      addEventListener(type: string, listener: (event: WindowEvent) => void) {
        listeners.set(type, (listeners.get(type) ?? new Set()).add(listener));
      },
      removeEventListener: (type: string, listener: () => void) => listeners.get(type)?.delete(listener),
      dispatchEvent: raise,
      frames: [],
      // a page in a frame does not look after the line itself
      frameElement: {},
      localStorage,
      IDBKeyRange: KeyRange,
      BroadcastChannel: Channel,
      location: new URL("https://shop.test/zuriz-ivere.html"),
    },
    later,
    always,
    raise,
    hear(name, data) {
      for (const channel of [...channels]) if (channel.name === name) channel.onmessage?.({ data });
    },
    freeze(ms) {
      frozenUntil = clock.now() + ms;
    },
    close() {
      isOpen = false;
    },
  };
}

function timersOf(later: Later) {
  const timers = new Map<number, () => void>();
  let lastId = 0;
  const start = (work: () => void, ms = 0, repeats = false) => {
    const id = ++lastId;
    const wait = () => {
      const end = later(Math.trunc(ms), () => {
        timers.delete(id);
        if (repeats) wait();
        work();
      });
      timers.set(id, end);
    };
    wait();
    return id;
  };
  const end = (id: number) => {
    timers.get(id)?.();
    timers.delete(id);
  };
  return {
    setTimeout: (work: () => void, ms?: number) => start(work, ms),
    setInterval: (work: () => void, ms?: number) => start(work, ms, true),
    clearTimeout: end,
    clearInterval: end,
  };
}
