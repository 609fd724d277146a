/**
 * People tap and press twice when they hurry. The second time would land on whatever has just appeared: the next
 * question's OK, an order on the board, a control in a frame.
 */
const DOUBLE_MS = 400;

let changedAt = 0;
let tap = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY };
let enterAt = Number.NEGATIVE_INFINITY;
let shield: HTMLElement | undefined;

if (typeof addEventListener === "function") {
  noteTaps(window);
  addEventListener("keydown", dropSecondEnter, true);
  // an Enter after an entry is meant
  addEventListener(
    "input",
    () => {
      enterAt = Number.NEGATIVE_INFINITY;
    },
    true,
  );
}

/** Those in a frame that fills this window too, as what closes over it may lie under the finger. */
export function noteTaps(view: Window): void {
  view.addEventListener(
    "pointerdown",
    ({ clientX, clientY, target }) => {
      tap = { x: clientX, y: clientY, at: performance.now() };
      // a tap elsewhere in between: the next one here is meant
      if (target !== shield) shield?.remove();
    },
    true,
  );
}

function dropSecondEnter(event: KeyboardEvent): void {
  if (event.key !== "Enter") return;
  if (enterAt < changedAt && (event.repeat || event.timeStamp - enterAt < DOUBLE_MS)) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (!event.repeat) {
    enterAt = event.timeStamp;
  }
}

/** To be called whenever a card comes or goes. Only the spot of the last tap is covered, and only that long. */
export function ignoreSecondTap(): void {
  changedAt = performance.now();
  const rest = tap.at + DOUBLE_MS - changedAt;
  if (rest <= 0) return;
  shield?.remove();
  const cover = document.createElement("div");
  cover.className = "ui-modal-shield";
  // nor does it take the focus away
  cover.addEventListener("mousedown", (event) => event.preventDefault());
  cover.style.left = `${tap.x}px`;
  cover.style.top = `${tap.y}px`;
  document.body.append(cover);
  shield = cover;
  setTimeout(() => cover.remove(), rest);
}
