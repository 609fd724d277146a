import { messageOf } from "../../base/text";

/** Keeps the display on while a screen asks for it, as far as the device can. */

let enabled = false;
let watching = false;
let lock: WakeLockSentinel | undefined;
let asking: Promise<void> | undefined;
let lastError: unknown;

interface WakeLockState {
  enabled: boolean;
  /** Whether the device knows such a lock at all. */
  supported: boolean;
  lastError?: unknown;
}

export async function enableScreenWakeLock(): Promise<WakeLockState> {
  enabled = true;
  if (!watching) document.addEventListener("visibilitychange", request);
  watching = true;
  await request();
  return { enabled: true, supported: "wakeLock" in navigator, lastError };
}

export async function disableScreenWakeLock(): Promise<{ enabled: false }> {
  enabled = false;
  await asking;
  await lock?.release().catch(() => undefined);
  lock = undefined;
  return { enabled: false };
}

function request(): Promise<void> {
  asking ??= acquire().finally(() => {
    asking = undefined;
  });
  return asking;
}

async function acquire(): Promise<void> {
  if (!enabled || lock || document.hidden || !("wakeLock" in navigator)) return;
  try {
    const taken = await navigator.wakeLock.request("screen");
    lock = taken;
    lastError = undefined;
    taken.addEventListener("release", () => {
      if (lock === taken) lock = undefined;
      // the system takes it back whenever it likes, and always from a hidden screen
      setTimeout(request, 500);
    });
  } catch (error) {
    lastError = error;
    console.warn("[WAKELOCK] Failed to acquire wake lock:", messageOf(error));
  }
}
