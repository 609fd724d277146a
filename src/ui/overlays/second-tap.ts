/**
 * People tap and press twice when they hurry. The second time would land on whatever has just appeared: the next
 * question's OK, an order on the board, a control in a frame.
 */
const DOUBLE_MS = 400;

/** From the middle of the cover to its edge, as in modal.css. */
const REACH = 40;

let changedAt = 0;
/** `at` is when the finger came, however late the screen hears of it. */
let tap = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY, hasChanged: false, target: null as Node | null };
/** The click that is being heard, which is not always that of the latest finger. */
let click: Pick<typeof tap, "x" | "y"> | undefined;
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
  let isSecond = false;
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  view.addEventListener(
    "pointerdown",
    (event) => {
      const { clientX: x, clientY: y, target } = event;
      // each window counts from its own start
      const at = event.timeStamp + view.performance.timeOrigin - performance.timeOrigin;
      const isHere = isNearTap({ x, y });
      // a busy machine delivers it when the cover has gone
      isSecond = tap.hasChanged && isHere && at - tap.at < DOUBLE_MS;
      tap = { x, y, at, hasChanged: false, target: target as Node };
      // a tap elsewhere in between: the next one here is meant
      if (target !== shield) shield?.remove();
      if (isSecond) drop(event);
    },
    true,
  );
  view.addEventListener(
    "click",
    (event) => {
      // that of a key has no count
      const isOfFinger = event.detail > 0;
      if (isOfFinger) noteClick(event);
      if ((isSecond || isOnNews(event.target as Node)) && isOfFinger) drop(event);
      // a label hands its click on to its field, and another finger may still make its own
      else tap.target = view.document;
    },
    true,
  );
}

function isNearTap({ x, y }: Pick<typeof tap, "x" | "y">): boolean {
  return Math.abs(x - tap.x) <= REACH && Math.abs(y - tap.y) <= REACH;
}

function noteClick({ clientX: x, clientY: y }: MouseEvent): void {
  const own = { x, y };
  click = own;
  // what appears later has not been opened by it
  setTimeout(() => {
    if (click === own) click = undefined;
  });
}

/** Whether a busy machine hears of a click so late that the next finger has come down by then, somewhere else. */
export function hasTappedOn(): boolean {
  return click !== undefined && !isNearTap(click);
}

/** A slow finger lets go of what has come under it meanwhile, and the browser makes a click on that. */
function isOnNews(target: Node): boolean {
  return tap.hasChanged && !target.contains(tap.target) && !tap.target?.contains(target);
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

/**
 * To be called whenever a card comes or goes, and by work that is done before the second tap comes. Only the spot of the last
 * tap is covered, and only that long.
 */
export function ignoreSecondTap(): void {
  changedAt = performance.now();
  tap.hasChanged = true;
  const end = tap.at + DOUBLE_MS;
  if (end <= changedAt) return;
  shield?.remove();
  const cover = document.createElement("div");
  cover.className = "ui-modal-shield";
  // nor does it take the focus away
  cover.addEventListener("mousedown", (event) => event.preventDefault());
  // a busy machine takes it away too late: a tap that is meant by then goes to what lies below
  let isMeant = false;
  cover.addEventListener("pointerdown", ({ timeStamp }) => {
    isMeant = timeStamp >= end;
    if (isMeant) leaveAfter(DOUBLE_MS);
  });
  cover.addEventListener("click", ({ clientX, clientY }) => {
    if (!isMeant) return;
    cover.remove();
    clickAt(document, clientX, clientY);
  });
  cover.style.left = `${tap.x}px`;
  cover.style.top = `${tap.y}px`;
  document.body.append(cover);
  shield = cover;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const leaveAfter = (ms: number) => {
    clearTimeout(timer);
    // a timer cuts off the fraction, and a tap that finds no cover any more would be dropped all the same
    timer = setTimeout(() => cover.remove(), Math.ceil(ms));
  };
  leaveAfter(end - changedAt);
}

function clickAt(page: Document, clientX: number, clientY: number): void {
  const target = page.elementFromPoint(clientX, clientY);
  const inner = target?.tagName === "IFRAME" && (target as HTMLIFrameElement).contentDocument;
  if (inner) {
    const { left, top } = target.getBoundingClientRect();
    clickAt(inner, clientX - left, clientY - top);
  } else if (!target?.closest(":disabled")) {
    target?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, clientX, clientY }));
  }
}
