import { createSignal } from "../base/signal";

const touches = createSignal<Event>();

/** For a frame whose touches count, too: this window does not hear of them. To be called each time that one has loaded. */
export function hearTouches(view: Window): void {
  for (const sign of ["pointerdown", "keydown"])
    view.addEventListener(sign, touches.emit, { capture: true, passive: true });
}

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
  hearTouches(window);
  touches.listen(wait);
  wait();
}
