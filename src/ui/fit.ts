/**
 * Drawn for 1920 pixels. On larger screens everything grows; on smaller ones it shrinks a little, so that a finger still hits
 * it.
 */
const LEAST = 0.8;

/** The share of its full size in which a screen is drawn that has the room it needs. */
export function shareOfFullSize(): number {
  return Math.max(LEAST, Math.min(innerWidth / 1920, innerHeight / 1080));
}

/** What a screen needs at full size. With less, its buttons lie over each other. */
interface Room {
  width: number;
  height: number;
}

const COUNTER: Room = { width: 1560, height: 800 };
/** The guests' menu, which also stands on upright screens. */
export const KIOSK: Room = { ...COUNTER, width: 1350 };
/** A page that goes on below the window, and is read on any phone. */
export const ANY: Room = { width: 0, height: 0 };

/** Less on a phone or an upright tablet. A keyboard that takes half of the window changes nothing: the device is asked. */
function shareWithRoom({ width, height }: Room): number {
  return Math.min(innerWidth / width, Math.min(screen.width, screen.height) / height);
}

let widthLeft = 1;

/** What is left of the width that a screen has at 1920 pixels, in its own measure: on small windows type shrinks less. */
export const shareOfWidth = () => widthLeft;

let isAsDrawn: boolean | undefined;

/** Safari takes `cqw` and `cqh` from the container as it is drawn, but only in a size of type. */
function measuresTypeAsDrawn(): boolean {
  if (isAsDrawn !== undefined) return isAsDrawn;
  const probe = document.createElement("i");
  probe.style.cssText =
    "position: fixed; width: 100px; visibility: hidden; container-type: inline-size; zoom: 2";
  const type = document.createElement("i");
  type.style.fontSize = "100cqw";
  probe.append(type);
  document.documentElement.append(probe);
  isAsDrawn = Number.parseFloat(getComputedStyle(type).fontSize) > 150;
  probe.remove();
  return isAsDrawn;
}

/** For a screen that fills its window, but for a warning across its top. */
export function fitToWindow(root: HTMLElement, room = COUNTER): void {
  const fit = () => {
    const scale = Math.min(shareOfFullSize(), shareWithRoom(room));
    // a frame that is not shown yet has no width
    widthLeft = Math.min(1, innerWidth / 1920 / scale || 1);
    root.style.setProperty("zoom", String(scale));
    root.style.setProperty("--zoom", String(scale));
    // styles multiply by it each `cqw` and `cqh` in a size of type
    root.style.setProperty("--cq", String(measuresTypeAsDrawn() ? 1 / scale : 1));
  };
  fit();
  addEventListener("resize", fit);
}
