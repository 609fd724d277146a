/** Frames come when they are asked for, so that a measurement has the drawing in it. */
export function takeFrames() {
  const frames: FrameRequestCallback[] = [];
  window.requestAnimationFrame = (frame) => frames.push(frame);
  const draw = () => {
    for (const frame of frames.splice(0)) frame(performance.now());
    document.body.getBoundingClientRect();
  };
  /** What comes in several frames counts by the longest. */
  const longestFrame = (work: () => void) => {
    let longest = 0;
    for (let next = work; next === work || frames.length > 0; next = () => {}) {
      const start = performance.now();
      next();
      draw();
      longest = Math.max(longest, performance.now() - start);
    }
    return longest;
  };
  /** Until the browser can paint, after `before` has brought the screen to where the tap comes. */
  const timeOfTap = (tap: (run: number) => void, before: () => void) => {
    const times: number[] = [];
    for (let run = 0; run < 21; run++) {
      longestFrame(before);
      times.push(longestFrame(() => tap(run)));
    }
    return times.sort((one, other) => one - other)[10]!;
  };
  return { draw, timeOfTap };
}
