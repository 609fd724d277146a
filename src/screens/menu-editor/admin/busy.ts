import { messageOf } from "../../../base/text";
import { showToast } from "../../../ui/overlays/toast";
import { redraw } from "../state";

/** What a button has started and has not ended yet. It takes one tap at a time. */
const running = new Set<string>();

export const isBusy = (key: string) => running.has(key);

export async function runOnce(key: string, work: () => unknown): Promise<void> {
  if (running.has(key)) return;
  running.add(key);
  redraw();
  try {
    await work();
  } catch (error) {
    console.warn(`[ADMIN] ${key}:`, error);
    showToast(`❌ ${messageOf(error)}`, "error", { ttlMs: 6_500 });
  }
  running.delete(key);
  redraw();
}
