/**
 * Calls each time that nobody has touched the screen for so long. What it answers runs at the touch that comes after all.
 */
export function whenUntouched(ms: number, work: () => (() => void) | undefined): void {
  let timer: ReturnType<typeof setInterval> | undefined;
  let end: (() => void) | undefined;
  const wait = () => {
    end?.();
    end = undefined;
    clearInterval(timer);
    timer = setInterval(() => {
      end = work();
    }, ms);
  };
  for (const sign of ["pointerdown", "keydown"])
    addEventListener(sign, wait, { capture: true, passive: true });
  wait();
}
