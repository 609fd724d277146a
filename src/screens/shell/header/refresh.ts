import { SECOND } from "../../../base/time";
import { delay, withLimit } from "../../../base/wait";
import { forgetMenus } from "../../../services/menu/copies";
import { forgetQuickVersions } from "../../../services/menu/quick-copies";
import { refreshOnce } from "../../../services/menu/refresh";
import { mayLoadPage } from "../../../services/platform/served";
import { showToast } from "../../../ui/overlays/toast";

/**
 * Starts the screen anew, with menus and layouts as the cloud has them. While it cannot be reached they stay: nobody
 * could take an order without them.
 */
export async function clearMenuCacheAndReload(): Promise<void> {
  if (!(await mayLoadPage())) return;
  const count = await forgetMenusIfCloudAnswers();
  if (count !== undefined) {
    const what = count > 0 ? `Cache cleared (${count} entries)` : "Cache cleared";
    showToast(`${what} — reloading…`, "success", { ttlMs: 1_600 });
  } else {
    showToast("The cloud does not answer, so the menu stays as it is. Reloading…", "info", { ttlMs: 1_600 });
  }
  await delay(800);
  location.reload();
}

/** Answers how many copies there were; nothing when they stay. */
export async function forgetMenusIfCloudAnswers(): Promise<number | undefined> {
  const answer = await withLimit(refreshOnce(), 4 * SECOND).catch(() => undefined);
  if (!answer?.ok) return undefined;
  forgetQuickVersions();
  return forgetMenus();
}
