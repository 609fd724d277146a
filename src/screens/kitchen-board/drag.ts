/**
 * Dragging with a mouse, a pen or a finger. Whatever can be dragged has `data-key`, and what it can be dropped into
 * `data-zone`. `move` is told where it would stand now: before which neighbour, or at the end. A mere tap is no drag.
 */
export function startDrag(
  event: PointerEvent,
  move: (zone: string, before: string | undefined) => void,
  end: () => void,
): void {
  // a finger that scrolls takes hold of the list, not of its entries
  const handle = event.target as HTMLElement;
  if (event.button !== 0 || (event.pointerType !== "mouse" && !handle.closest(".board-grip"))) return;
  const dragged = handle.closest<HTMLElement>("[data-key]")!;
  const key = dragged.dataset.key;
  const stop = new AbortController();
  const { signal } = stop;
  let isMoved = false;
  event.preventDefault();
  const follow = ({ clientX, clientY }: PointerEvent) => {
    const zone = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>("[data-zone]");
    if (!zone) return;
    const below = [...zone.querySelectorAll<HTMLElement>("[data-key]")]
      .filter((entry) => entry.dataset.key !== key && !entry.hidden)
      .find((entry) => {
        const { top, height } = entry.getBoundingClientRect();
        return clientY < top + height / 2;
      });
    isMoved = true;
    move(zone.dataset.zone!, below?.dataset.key);
  };
  const finish = () => {
    stop.abort();
    if (isMoved) end();
  };
  addEventListener("pointermove", follow, { signal });
  addEventListener("pointerup", finish, { signal });
  addEventListener("pointercancel", finish, { signal });
}
