import { firstText, readFlag } from "../../base/text";
import { isInDesktopHost } from "../../services/platform/host";
import { isHostedDashboard, isWebWithoutDevice } from "../../services/platform/place";
import { isPrinterSetupOnly } from "./start/printer-setup";

/** The shell as a web page in somebody's own browser, on a computer, a tablet or a phone. */

const FRESH_LOGIN = "ps:v2:web:freshLogin";

/**
 * Whether every page load begins with a login. The address asks for it and is cleaned right after, so the answer
 * holds for the tab.
 */
export function needsFreshLogin(): boolean {
  const asked = new URLSearchParams(location.search);
  const wish = firstText(
    ...["forceFreshLogin", "freshLogin", "requireFreshLogin"].map((name) => asked.get(name)),
  );
  if (wish !== "") sessionStorage.setItem(FRESH_LOGIN, readFlag(wish) ? "1" : "0");
  return isWebWithoutDevice() && sessionStorage.getItem(FRESH_LOGIN) === "1";
}

/**
 * The dashboard's address stays short, and what it asked for is in no bookmark. In another app's frame nobody sees it, and it
 * alone says what that app wants. A counter keeps it too: by its address the page tells what kind of device it sets up.
 */
export function cleanDashboardAddress(): void {
  if (isPrinterSetupOnly() || !isWebWithoutDevice()) return;
  if (isHostedDashboard() && /zuriz-ivere(-v2)?\.html$/i.test(location.pathname)) {
    history.replaceState(history.state, "", "/");
  }
}

const MOBILE_WIDTH = 900;
const SETTLED_AFTER = 120;

/** Marks the page while the board has to fit a phone; turning it or changing the window's size changes that. */
export function followMobileLayout(): void {
  const apply = () => document.documentElement.classList.toggle("ps-hosted-web-mobile", isMobile());
  let timer: ReturnType<typeof setTimeout> | undefined;
  const settle = () => {
    clearTimeout(timer);
    timer = setTimeout(apply, SETTLED_AFTER);
  };
  apply();
  addEventListener("resize", settle, { passive: true });
  addEventListener("orientationchange", settle, { passive: true });
}

function isMobile(): boolean {
  if (isInDesktopHost() || !isWebWithoutDevice() || innerWidth > MOBILE_WIDTH) return false;
  return (
    matchMedia("(pointer: coarse)").matches ||
    navigator.maxTouchPoints > 0 ||
    /android|iphone|ipad|ipod|mobile|windows phone/i.test(navigator.userAgent)
  );
}
