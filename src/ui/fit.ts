/**
 * Drawn for 1920 pixels. On larger screens everything grows; on smaller ones it shrinks a little, so that a finger still hits
 * it.
 */
const LEAST = 0.8;

/** The share of its full size in which a screen is drawn. */
export function shareOfFullSize(): number {
  return Math.max(LEAST, Math.min(innerWidth / 1920, innerHeight / 1080));
}

/** With less room, at full size, buttons lie over each other. */
const ROOM = { width: 1560, height: 800 };

/** Less on a phone or an upright tablet. A keyboard that takes half of the window changes nothing: the device is asked. */
function shareWithRoom(): number {
  return Math.min(innerWidth / ROOM.width, Math.min(screen.width, screen.height) / ROOM.height);
}

/** For a screen that fills its window, but for a warning across its top. One that `flows` goes on below the window. */
export function fitToWindow(root: HTMLElement, { flows = false } = {}): void {
  const fit = () => {
    const share = shareOfFullSize();
    const scale = flows ? share : Math.min(share, shareWithRoom());
    root.style.setProperty("zoom", String(scale));
    root.style.setProperty("--zoom", String(scale));
  };
  fit();
  addEventListener("resize", fit);
}
