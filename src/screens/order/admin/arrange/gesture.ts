import { getState } from "../../state";
import { adminModeEnded } from "../state";

/** A card or an area on its way. */
export interface Drag {
  move(pointer: PointerEvent): void;
  drop(pointer: PointerEvent): void;
  /** All is as it was: the gesture has ended without a release. */
  cancel(): void;
}

export interface Press {
  /** How far the pointer may move, both ways added, and still mean a tap. */
  slack: number;
  lift(): Drag;
}

/** The tap that a browser makes of the end of a drag comes within this time. */
const TAP_AFTER_DRAG = 120;

/**
 * Mouse, pen and finger drag alike. A gesture belongs to the pointer that has begun it: a second finger does nothing until
 * it ends.
 */
export function followDrags(place: HTMLElement, press: (pointer: PointerEvent) => Press | undefined): void {
  let current: { pointer: PointerEvent; press: Press; drag?: Drag } | undefined;
  let droppedAt = Number.NEGATIVE_INFINITY;

  function end(pointer?: PointerEvent): void {
    const { drag, pointer: first } = current ?? {};
    current = undefined;
    if (!drag || !first) return;
    droppedAt = performance.now();
    if (place.hasPointerCapture(first.pointerId)) place.releasePointerCapture(first.pointerId);
    if (pointer) drag.drop(pointer);
    else drag.cancel();
  }

  place.addEventListener("pointerdown", (pointer) => {
    if (!getState().isAdminMode || (current && !pointer.isPrimary)) return;
    end();
    const found = pointer.button === 0 ? press(pointer) : undefined;
    if (found) current = { pointer, press: found };
  });
  addEventListener("pointermove", (pointer) => {
    if (!current || pointer.pointerId !== current.pointer.pointerId) return;
    // released where nobody heard of it
    if (pointer.buttons === 0) {
      end();
      return;
    }
    const { clientX, clientY } = current.pointer;
    const way = Math.abs(pointer.clientX - clientX) + Math.abs(pointer.clientY - clientY);
    if (!current.drag) {
      if (way <= current.press.slack) return;
      // from now on all of it comes here, also from outside the window
      place.setPointerCapture(pointer.pointerId);
      current.drag = current.press.lift();
    }
    current.drag.move(pointer);
  });
  addEventListener("pointerup", (pointer) => {
    if (pointer.pointerId === current?.pointer.pointerId) end(pointer);
  });
  const cancel = (pointer: PointerEvent) => {
    if (pointer.pointerId === current?.pointer.pointerId) end();
  };
  addEventListener("pointercancel", cancel);
  place.addEventListener("lostpointercapture", cancel);
  addEventListener("blur", () => end());
  addEventListener("keydown", ({ key }) => key === "Escape" && end());
  adminModeEnded.listen(() => end());

  const swallow = (event: Event) => {
    const isDrag = current?.drag !== undefined || performance.now() - droppedAt < TAP_AFTER_DRAG;
    // a finger that rests on a card is about to move it
    if (getState().isAdminMode && (isDrag || event.type === "contextmenu")) {
      event.preventDefault();
      event.stopPropagation();
    }
  };
  place.addEventListener("click", swallow, true);
  place.addEventListener("contextmenu", swallow, true);
}
