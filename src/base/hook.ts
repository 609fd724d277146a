/**
 * A step that a later module fills or wraps: opening an overlay, drawing the board. Calling an empty hook
 * does nothing and answers undefined.
 */
export interface Hook<Args extends unknown[], Result> {
  (...args: Args): Result | undefined;
  fill(step: (...args: Args) => Result): void;
  /** Puts a step around the one there is. */
  wrap(around: (inner: (...args: Args) => Result | undefined, ...args: Args) => Result | undefined): void;
}

export function createHook<Args extends unknown[], Result = void>(): Hook<Args, Result> {
  let step: ((...args: Args) => Result | undefined) | undefined;
  const hook = (...args: Args) => step?.(...args);
  return Object.assign(hook, {
    fill(next: (...args: Args) => Result) {
      step = next;
    },
    wrap(around: (inner: (...args: Args) => Result | undefined, ...args: Args) => Result | undefined) {
      const inner = step ?? (() => undefined);
      step = (...args) => around(inner, ...args);
    },
  });
}
