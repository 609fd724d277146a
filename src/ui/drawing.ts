import { pause } from "../base/pause";

/** The parts of a screen that draw themselves anew after each change, once a frame. */
export interface Drawing {
  /** Draws now and after each change. */
  onDraw(draw: () => void): void;
  /** Comes before each drawing, which has in it what this changes. */
  beforeDraw(fit: () => void): void;
  redraw(): void;
  /** For a screen that comes to the front: it is laid out once, as it will be, and not also as it was. */
  drawNow(): void;
  /** Nobody sees the screen from now on: it is drawn in a pause, and holds up nothing that has come in front of it. */
  rest(): void;
  /** Somebody sees it again, in the next frame. */
  wake(): void;
}

export function createDrawing(): Drawing {
  const parts: (() => void)[] = [];
  const fits: (() => void)[] = [];
  let isAsked = false;
  let isResting = false;
  let frame = 0;

  function drawAll(): void {
    // a screen that was woken has been drawn before its pause came
    if (!isAsked) return;
    runAll(fits);
    isAsked = false;
    runAll(parts);
  }

  function plan(): void {
    cancelAnimationFrame(frame);
    // the task after a frame begins when that frame is drawn
    const drawInPause = () => setTimeout(() => pause(1_000).then(drawAll));
    frame = requestAnimationFrame(isResting ? drawInPause : drawAll);
  }

  const setResting = (next: boolean) => {
    if (isResting === next) return;
    isResting = next;
    if (isAsked) plan();
  };

  return {
    onDraw(draw) {
      parts.push(draw);
      draw();
    },
    beforeDraw: (fit) => fits.push(fit),
    redraw() {
      if (isAsked) return;
      isAsked = true;
      plan();
    },
    drawNow: drawAll,
    rest: () => setResting(true),
    wake: () => setResting(false),
  };
}

function runAll(parts: readonly (() => void)[]): void {
  for (const part of parts) {
    try {
      part();
    } catch (error) {
      console.error("[UI] A part of the screen could not be drawn:", error);
    }
  }
}
