/*
 * Turns a press on an area into a move or a resize. The arrangement and the boxes are taken once,
 * at the press; each pointer move works out the area from them and draws it as a preview. A drop
 * hands the result to be saved, and a cancel puts the first arrangement back.
 */
import type { QuickLevel } from "../../../../services/menu/rules/menu-types";
import { boxOf } from "../../../../ui/box";
import type { Press } from "../../../../ui/drags";
import { getStanding, setStanding } from "../../layout/areas";
import { changeArea } from "../../layout/arrange";
import type { StandingArea } from "../../layout/geometry";
import { redraw } from "../../state";
import { tellSaving } from "../tell";
import { moved, resized } from "./area-changes";
import { tellIfFull } from "./full-areas";

/** An area that is moved, or pulled larger by its corner. Its cards take their places while it changes. */
export function pressArea(
  area: HTMLElement,
  { clientX, clientY }: PointerEvent,
  isCorner: boolean,
): Press | undefined {
  const before = getStanding();
  const level = area.dataset.level as QuickLevel;
  const box = boxOf(area.parentElement!);
  const own = boxOf(area);
  // Without a width the divisions below would give no usable numbers.
  if (!before || box.width === 0) return undefined;
  const shown = {
    left: (own.left - box.left) / box.width,
    top: (own.top - box.top) / box.height,
    width: own.width / box.width,
    height: own.height / box.height,
  };
  return {
    slack: 3,
    lift() {
      let next: StandingArea = before.areas[level];
      return {
        move(pointer) {
          const way = {
            x: (pointer.clientX - clientX) / box.width,
            y: (pointer.clientY - clientY) / box.height,
          };
          // Counted from the start and not from the last preview, so roundings do not add up.
          const start = before.areas[level];
          const wanted = isCorner ? resized(start, shown, before.steps, way) : moved(start, shown, way);
          // Moves within the same step or percent draw nothing, and `next` stays the very object
          // it was, which the drop relies on.
          if (JSON.stringify(wanted) === JSON.stringify(next)) return;
          next = wanted;
          // A copy: `before` has to stay as it was for the cancel.
          setStanding({ ...before, areas: { ...before.areas, [level]: next } });
          redraw();
        },
        drop() {
          if (next === before.areas[level]) return;
          tellSaving(changeArea(level, next));
          tellIfFull([level]);
        },
        cancel() {
          setStanding(before);
          redraw();
        },
      };
    },
  };
}
