import { SECOND } from "../../base/time";
import { showToast } from "../../ui/overlays/toast";

export const PAGE_STAYS = "This page cannot be loaded now, so it stays. It takes orders all the same.";

/**
 * Whether this page would come again. The computer that serves it can be off while its tills sell on: whoever loads one of
 * them then has the browser's error page, and takes no order until that computer is back.
 */
export async function isPageServed(): Promise<boolean> {
  // no browser lets a page ask for a file, and that needs nobody who serves it
  if (location.protocol === "file:") return true;
  const request = { method: "HEAD", cache: "no-store", signal: AbortSignal.timeout(4 * SECOND) } as const;
  // a web server in front of that computer answers for it, with errors of its own. Some refuse this way to ask
  return fetch(location.href, request).then(
    ({ ok, status }) => ok || status === 405,
    () => false,
  );
}

/** For a tap on "Back", where this page takes no orders. */
export const BACK_LATER = "There is no connection, so this page stays. Tap Back again in a moment.";

/** For a tap that loads this page anew, or another in its place. Call it before anything is changed for that. */
export async function mayLoadPage(otherwise = PAGE_STAYS): Promise<boolean> {
  const isServed = await isPageServed();
  if (!isServed) showToast(otherwise, "error");
  return isServed;
}

export async function reloadPage(): Promise<void> {
  if (await mayLoadPage()) location.reload();
}
