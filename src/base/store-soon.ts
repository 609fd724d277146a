/** A window that draws nothing waits no longer than this. */
const LONGEST = 100;

const waiting = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * For what only the next start reads: it is stored once the screen shows what a tap has changed, and in any case before
 * the page goes. Asked for twice, the same function runs once.
 */
export function storeSoon(store: () => void): void {
  if (waiting.size === 0) {
    addEventListener("pagehide", storeAll);
    document.addEventListener("visibilitychange", storeAll);
    timer = setTimeout(storeAll, LONGEST);
    // the task after a frame begins when that frame is drawn
    requestAnimationFrame(() => setTimeout(storeAll));
  }
  waiting.add(store);
}

function storeAll(): void {
  clearTimeout(timer);
  const all = [...waiting];
  waiting.clear();
  for (const store of all) store();
}
