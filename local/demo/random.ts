/** Chance that is the same every time: the demo has to come out alike on each machine. */
export interface Random {
  /** From 0 up to 1. */
  next(): number;
  chance(part: number): boolean;
  /** Both ends included. */
  whole(from: number, to: number): number;
  pick<Entry>(list: readonly Entry[]): Entry;
}

export function createRandom(seed: number): Random {
  let state = seed;
  const next = () => {
    // mulberry32
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const whole = (from: number, to: number) => from + Math.floor(next() * (to - from + 1));
  return {
    next,
    whole,
    chance: (part) => next() < part,
    pick: (list) => list[whole(0, list.length - 1)]!,
  };
}
