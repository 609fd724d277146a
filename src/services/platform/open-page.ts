import { readAddress } from "../../base/text";
import { SECOND } from "../../base/time";
import { mayLoadPage } from "./served";

/** In the address of a page that ends by itself: the one that opened it is still there. */
export const BESIDE = "beside";

/**
 * Beside this screen. A browser that lets no window open shows `instead` in place of this screen. `whenClosed` hears of the
 * window's end.
 */
export async function openPage(address: string, instead = address, whenClosed?: () => void): Promise<void> {
  const opened = open(address, "_blank");
  if (opened) {
    opened.opener = null;
    if (whenClosed) waitForEnd(opened, whenClosed);
  } else if (await mayLoadPage()) location.assign(instead);
}

/** No event tells it to the page that opened the window. */
function waitForEnd(opened: Window, whenClosed: () => void): void {
  const looking = setInterval(() => {
    if (!opened.closed) return;
    clearInterval(looking);
    whenClosed();
  }, SECOND);
}

/** The page that opened this one, as far as it is of this system: an address may come from anywhere. */
export function findOpeningPage(): string | undefined {
  const parameters = new URLSearchParams(location.search);
  for (const asked of [parameters.get("return"), parameters.get("returnUrl"), document.referrer]) {
    const address = asked ? readAddress(asked, location.href) : undefined;
    if (address?.origin === location.origin && address.pathname !== location.pathname) return address.href;
  }
  return undefined;
}
