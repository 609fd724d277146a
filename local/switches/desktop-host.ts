/** How the stand-in for the desktop host brings its next version. */
export type DesktopUpdate = "works" | "slow" | "stalled" | "fails";

/** For the head of a page: with it, the page believes itself in the desktop host. */
export function desktopHostScript(update: DesktopUpdate): string {
  // The function goes into the page as its source text, so the update must be passed as a written
  // argument. With "<" escaped, that argument cannot close the script element.
  return `<script>(${standIn})(${JSON.stringify(update).replaceAll("<", "\\u003c")})</script>`;
}

/** Runs in the page, so it uses nothing from outside itself. */
function standIn(update: DesktopUpdate): void {
  const found = { version: "9.1.0", currentVersion: "9.0.0", fileName: "corvanta-9.1.0.exe" };
  const total = 90_000_000;
  // A tick every half second adds half of this: 300,000 bytes take 300 ticks, or 150 seconds, for
  // the whole; 30,000,000 take three ticks, or 1.5 seconds.
  const bytesPerSecond = update === "slow" ? 600_000 : 60_000_000;
  const { location } = globalThis as unknown as { location: { reload(): void } };
  const listeners = new Set<(status: object) => void>();
  let status: object = { state: "idle", currentVersion: found.currentVersion };
  let download: ReturnType<typeof setInterval> | undefined;
  // The status is replaced before the listeners hear of it, so one that calls getStatus meanwhile
  // gets the new one. Whoever subscribes later is not told the current status and has to ask for
  // it.
  const tell = (next: object) => {
    status = next;
    for (const listener of listeners) listener(next);
  };
  const begin = () => {
    let transferred = 0;
    tell({ ...found, state: "available", downloadStartedAt: Date.now() });
    // A second check starts the download from zero; the timer of the first would otherwise go on
    // reporting beside it.
    clearInterval(download);
    download = setInterval(() => {
      // The first tick reaches 30,000,000, which is over a quarter (22,500,000). From the second
      // on the amount stays there, at 33 percent, and is reported as stalled until a reset or a
      // new check.
      const stalled = update === "stalled" && transferred > total / 4;
      if (!stalled) transferred = Math.min(total, transferred + bytesPerSecond / 2);
      const progress = {
        percent: Math.round((100 * transferred) / total),
        transferred,
        total,
        bytesPerSecond,
      };
      // The tick that completes the file reports "downloaded" instead, so no progress of 100
      // percent is ever told.
      if (transferred < total) return tell({ ...found, state: "downloading", progress, stalled });
      clearInterval(download);
      tell({ ...found, state: "downloaded" });
    }, 500);
  };
  const desktopUpdater = {
    getStatus: async () => status,
    onStatus(listener: (status: object) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    async checkNow() {
      tell({ state: "checking" });
      await new Promise((resolve) => setTimeout(resolve, 500));
      if (update === "fails") return { state: "error", error: "getaddrinfo ENOTFOUND updates.example" };
      begin();
      return { state: "available", version: found.version };
    },
    async installNow() {
      // The delay lets the caller receive its answer before the page goes away.
      setTimeout(() => location.reload(), 500);
      return { ok: true };
    },
    async reset() {
      // Stopped first, or the next tick would replace "idle" with the progress of the download.
      clearInterval(download);
      tell({ state: "idle" });
      return { ok: true, removed: [found.fileName] };
    },
  };
  Object.assign(globalThis, { desktopUpdater });
}
