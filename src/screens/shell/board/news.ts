/** News come in bursts: so often at most they are shown, the first in the next frame. */
const EVERY = 180;

/**
 * Answers a function to call for news, which has them shown soon, but never under a finger: a card that moved away
 * from it would lose the tap.
 */
export function createNewsGate(place: HTMLElement, show: () => void): () => void {
  let shownAt = 0;
  let pressedUntil = 0;
  let isWaiting = false;
  const hold = (ms: number) => () => {
    pressedUntil = performance.now() + ms;
  };
  place.addEventListener("pointerdown", hold(1_000));
  // the tap itself comes after the finger has left
  addEventListener("pointerup", hold(100));
  addEventListener("pointercancel", hold(0));

  const tryToShow = () => {
    isWaiting = performance.now() < pressedUntil;
    if (isWaiting) {
      setTimeout(tryToShow, 50);
      return;
    }
    shownAt = performance.now();
    show();
  };
  return () => {
    const wait = shownAt + EVERY - performance.now();
    if (!isWaiting && wait > 0) setTimeout(tryToShow, wait);
    else if (!isWaiting) requestAnimationFrame(tryToShow);
    isWaiting = true;
  };
}
