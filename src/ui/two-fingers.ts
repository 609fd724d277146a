/**
 * Browsers make no click of a tap during which another finger is on the screen: two hands at a menu would sell nothing, nor
 * would one while a thumb rests on the edge of the tablet. Such taps are clicks here.
 */

/** A finger that stays longer rests, or waits for something else than a tap. */
const LONGEST_TAP = 500;

const fingers = new Map<number, PointerEvent>();
let areTwo = false;

if (typeof addEventListener === "function") {
  // only what nobody has stopped: a hurried second tap is none
  addEventListener("pointerdown", (finger) => {
    fingers.set(finger.pointerId, finger);
    areTwo = false;
  });
  // comes next, but for a mouse
  addEventListener(
    "touchstart",
    ({ touches }) => {
      areTwo = touches.length > 1;
    },
    { capture: true, passive: true },
  );
  addEventListener("pointercancel", ({ pointerId }) => fingers.delete(pointerId), true);
  addEventListener("pointerup", endTap);
  // should a browser make one after all
  addEventListener("click", dropOwnClick, true);
}

function endTap({ pointerId, timeStamp, clientX, clientY }: PointerEvent): void {
  const finger = fingers.get(pointerId);
  fingers.delete(pointerId);
  if (!areTwo || !finger || timeStamp - finger.timeStamp > LONGEST_TAP) return;
  // it has slid off, or something has come under it
  const target = document.elementFromPoint(clientX, clientY);
  if (!target || target !== finger.target || target.closest(":disabled")) return;
  const place = { clientX, clientY, bubbles: true, cancelable: true };
  target.dispatchEvent(new PointerEvent("click", { detail: 1, ...place }));
}

function dropOwnClick(click: MouseEvent): void {
  // that of a key has no count
  if (!areTwo || !click.isTrusted || click.detail === 0) return;
  click.preventDefault();
  click.stopImmediatePropagation();
}
