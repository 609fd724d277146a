import type { StandingArea, Steps } from "../../layout/geometry";

/** What pulling an area makes of it. Sizes go by whole steps, places by whole percents, and both stay in the box. */

/** As it is on the screen, where columns and rows may be missing for lack of room. */
interface ShownArea {
  left: number;
  top: number;
  width: number;
  height: number;
}

const NEARLY = 1e-6;

/** The corner at the bottom right was pulled this far; the other one stays. */
export function resized(
  area: StandingArea,
  shown: ShownArea,
  steps: Steps,
  way: { x: number; y: number },
): StandingArea {
  const units = (size: number, pulled: number, room: number, step: number) => {
    const most = Math.max(1, Math.floor(room / step + NEARLY));
    return Math.min(most, Math.max(1, Math.round((size + pulled) / step)));
  };
  const cols = units(shown.width, way.x, 1 - shown.left, steps.width);
  const rows = units(shown.height, way.y, 1 - shown.top, steps.height);
  // what only the screen has no room for stays
  const isWider = cols !== Math.round(shown.width / steps.width);
  const isHigher = rows !== Math.round(shown.height / steps.height);
  return {
    ...area,
    ...(isWider && { cols, width: Math.min(1, cols * steps.width) }),
    ...(isHigher && { rows, height: Math.min(1, rows * steps.height) }),
  };
}

export function moved(area: StandingArea, shown: ShownArea, way: { x: number; y: number }): StandingArea {
  const place = (from: number, pulled: number, size: number) =>
    Math.max(0, Math.min(1 - size, Math.round((from + pulled) * 100) / 100));
  return {
    ...area,
    left: place(shown.left, way.x, shown.width),
    top: place(shown.top, way.y, shown.height),
  };
}
