/**
 * Drawn for 1920 pixels. On larger screens everything grows; on smaller ones it shrinks a little, so that a finger still hits
 * it.
 */
const LEAST = 0.8;

/** The share of its full size in which a screen is drawn. */
export function shareOfFullSize(): number {
  return Math.max(LEAST, Math.min(innerWidth / 1920, innerHeight / 1080));
}

/** For a screen that fills its window, but for a warning across its top. */
export function fitToWindow(root: HTMLElement): void {
  const fit = () => {
    const scale = shareOfFullSize();
    root.style.setProperty("zoom", String(scale));
    root.style.setProperty("--zoom", String(scale));
  };
  fit();
  addEventListener("resize", fit);
}
