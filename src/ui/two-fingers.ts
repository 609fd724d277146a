/**
 * Browsers make no click of a tap during which another finger is on the screen: two hands at a menu would sell nothing, nor
 * would one while a thumb rests on the edge of the tablet. Such taps are clicks here.
 */

/** A finger that stays longer rests, or waits for something else than a tap. */
const LONGEST_TAP = 500;

/** Two fingertips that press one button come closer after each other than those of a hand that drums on it. */
const TOGETHER = 50;

const FOCUSED = "a[href], button, input, select, textarea, summary, label, [tabindex]";
/** Lists take the focus as a whole, and a tap for each entry. */
const CONTROLS = `${FOCUSED}, [role="option"], li, tr`;

const fingers = new Map<number, PointerEvent>();
let areTwo = false;

if (typeof addEventListener === "function") {
  // below the window, where a hurried second tap is stopped: that is none
  document.addEventListener("pointerdown", beginTap, true);
  // comes next, but for a mouse: a pen beside a finger is the first of its kind
  addEventListener(
    "touchstart",
    ({ touches }) => {
      areTwo ||= touches.length > 1;
    },
    { capture: true, passive: true },
  );
  // a long press has its own answer
  for (const end of ["pointercancel", "contextmenu"] as const)
    addEventListener(end, (event) => fingers.delete((event as PointerEvent).pointerId), true);
  addEventListener("pointerup", endTap);
  // should a browser make one after all
  addEventListener("click", dropOwnClick, true);
}

function beginTap(finger: PointerEvent): void {
  // the other one may have come to another frame, or to one that has closed since
  areTwo = !finger.isPrimary;
  const control = controlAt(finger.target);
  const isWith = ({ target, timeStamp }: PointerEvent) =>
    finger.timeStamp - timeStamp < TOGETHER && controlAt(target) === control;
  if (control && [...fingers.values()].some(isWith)) finger.stopImmediatePropagation();
  else fingers.set(finger.pointerId, finger);
}

const controlAt = (target: EventTarget | null) => (target as Element).closest(CONTROLS);

function endTap({ pointerId, timeStamp, clientX, clientY }: PointerEvent): void {
  const finger = fingers.get(pointerId);
  fingers.delete(pointerId);
  if (!areTwo || !finger || timeStamp - finger.timeStamp > LONGEST_TAP) return;
  const target = document.elementFromPoint(clientX, clientY);
  // it has slid off, or something has come under it
  if (!target || controlAt(target) !== controlAt(finger.target) || target.closest(":disabled")) return;
  const place = { clientX, clientY, bubbles: true, cancelable: true };
  // a field tells what was typed into it when it loses the focus
  if (target.dispatchEvent(new MouseEvent("mousedown", place))) {
    const focused = target.closest<HTMLElement>(FOCUSED);
    if (focused) focused.focus({ preventScroll: true });
    else (document.activeElement as HTMLElement | null)?.blur();
    // only a real press opens it by itself; older browsers cannot do it otherwise
    if (focused instanceof HTMLSelectElement) focused.showPicker?.();
  }
  target.dispatchEvent(new PointerEvent("click", { detail: 1, ...place }));
}

function dropOwnClick(click: MouseEvent): void {
  // that of a key has no count
  if (!areTwo || !click.isTrusted || click.detail === 0) return;
  click.preventDefault();
  click.stopImmediatePropagation();
}
