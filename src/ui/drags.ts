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

/**
 * Mouse, pen and finger drag alike, while `isOn` says so. A gesture belongs to the pointer that has begun it: a second finger
 * does nothing until it ends. The function given back ends the one that there is.
 */
export function followDrags(
  place: HTMLElement,
  press: (pointer: PointerEvent) => Press | undefined,
  isOn: () => boolean,
): () => void {
  let current: { pointer: PointerEvent; press: Press; drag?: Drag } | undefined;
  /** The last press has become a drag. */
  let hasDragged = false;

  function end(pointer?: PointerEvent): void {
    const { drag, pointer: first } = current ?? {};
    current = undefined;
    if (!drag || !first) return;
    if (place.hasPointerCapture(first.pointerId)) place.releasePointerCapture(first.pointerId);
    if (pointer) drag.drop(pointer);
    else drag.cancel();
  }

  place.addEventListener("pointerdown", (pointer) => {
    if (current && !pointer.isPrimary) return;
    end();
    hasDragged = false;
    if (!isOn()) return;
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
      hasDragged = true;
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
  place.addEventListener("lostpointercapture", (pointer) => {
    // a finger belongs to what it has touched, until all of it comes here
    if (pointer.target === place) cancel(pointer);
  });
  addEventListener("blur", () => end());
  addEventListener("keydown", ({ key }) => key === "Escape" && end());

  const swallow = (event: Event) => {
    // browsers make a tap of the end of a drag, and by then an order may have begun; keys make one without a press
    const isDrag = hasDragged && (event as MouseEvent).detail > 0;
    // a finger that rests on a card is about to move it
    if (!isDrag && !(event.type === "contextmenu" && isOn())) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  place.addEventListener("click", swallow, true);
  place.addEventListener("contextmenu", swallow, true);
  return () => end();
}
