/*
 * Lets cards be moved and resized with the pointer, in percent of the menu area. A press picks the
 * card and its starting place, the lift measures the area, and each move shows a new place through
 * inline styles only. Nothing is saved before the drop, and a cancelled drag puts the stored place
 * back.
 */
import type { CardPosition } from "../../../services/menu/rules/menu-types";
import { STEP, snapPercent, snapPosition } from "../../../services/menu/rules/places/card-places";
import { positionOf } from "../../../services/menu/rules/places/placement";
import { boxOf } from "../../../ui/box";
import { followDrags, type Press } from "../../../ui/drags";
import { getState } from "../state";
import { saveCardPosition } from "./place-card";
import { adminModeEnded, findCard } from "./state";

/** A card moves by any spot but its buttons, and gets its size by the corner at the bottom right. */
export function startDraggingCards(menu: HTMLElement): void {
  adminModeEnded.listen(
    followDrags(
      menu,
      (pointer) => press(menu, pointer),
      () => getState().isAdminMode,
    ),
  );
}

function press(menu: HTMLElement, { target, clientX, clientY }: PointerEvent): Press | undefined {
  const spot = target as Element;
  const element = spot.closest<HTMLElement>(".photo-card");
  const card = element && findCard(element.dataset.cardId ?? "");
  const stored = card && positionOf(card.card);
  // No drag begins without a card that has a position, nor on a control inside it, which keeps its
  // own taps.
  if (!element || !stored || spot.closest("button, input, select, textarea")) return undefined;
  const isResized = spot.closest(".card-resize-handle") !== null;
  // The drag counts from the snapped place, while the stored one is kept as it was for putting it
  // back.
  const start = snapPosition(stored);
  const put = ({ left, top, right, bottom }: CardPosition) => {
    // Only the four edges are picked, since every entry of this object is written as a style
    // property.
    const edges = { left, top, right, bottom };
    for (const [edge, percent] of Object.entries(edges)) element.style.setProperty(edge, `${percent}%`);
  };
  // where cards lie over each other, the one that somebody has in hand stays in reach
  menu.querySelector(".card-in-front")?.classList.remove("card-in-front");
  element.classList.add("card-in-front");
  return {
    slack: 6,
    lift() {
      // Pixels become percent of this area: 50 pixels to the right in a menu 1000 wide are 5
      // percent.
      const area = boxOf(menu);
      let now = start;
      element.classList.add("card-lifted");
      return {
        move(pointer) {
          const right = ((pointer.clientX - clientX) / area.width) * 100;
          const down = ((pointer.clientY - clientY) / area.height) * 100;
          // Counted from the start each time, not from the last place, so rounding does not add up
          // along the way.
          now = (isResized ? resized : moved)(start, right, down);
          put(now);
        },
        drop() {
          element.classList.remove("card-lifted");
          const edges = ["left", "top", "right", "bottom"] as const;
          // A card that ends where it began is not saved, even if its stored place lies off the
          // grid.
          if (edges.some((edge) => now[edge] !== start[edge])) void saveCardPosition(card, now);
          else put(stored);
        },
        cancel() {
          element.classList.remove("card-lifted");
          put(stored);
        },
      };
    },
  };
}

function moved({ left, top, right, bottom }: CardPosition, byX: number, byY: number): CardPosition {
  // what is free on both sides stays the same in all
  const [freeX, freeY] = [left + right, top + bottom];
  // The edges are distances from the sides of the menu. With left 10 and right 60, 70 is free:
  // moved by 20 to a left of 30, right becomes 40 and the width stays 30.
  const [x, y] = [snapPercent(left + byX, 0, freeX)!, snapPercent(top + byY, 0, freeY)!];
  return { left: x, top: y, right: freeX - x, bottom: freeY - y };
}

/**
 * Left and top stay put. Dragging to the right makes the right distance smaller, hence the minus,
 * and its upper limit leaves the card at least one STEP wide; the same holds for the height.
 */
function resized({ left, top, right, bottom }: CardPosition, byX: number, byY: number): CardPosition {
  return {
    left,
    top,
    right: snapPercent(right - byX, 0, 100 - left - STEP)!,
    bottom: snapPercent(bottom - byY, 0, 100 - top - STEP)!,
  };
}
