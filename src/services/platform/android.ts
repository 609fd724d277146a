import { readText, writeText } from "../../base/store";
import { readFlag } from "../../base/text";
import { detectHost } from "./host";

const APK_MODE = "ps:panelApkMode";

/** Card payments and printing take other ways on Android. A frame sees no app, so it goes by the shell's mark. */
export function isOnAndroid(): boolean {
  const { isAndroid, isAppBridge } = detectHost();
  return isAndroid || isAppBridge || readFlag(readText(APK_MODE));
}

/** Leaves the mark for the device's other screens, also when the app's bridge comes some seconds late. */
export function markAndroid(): void {
  const look = () => {
    window.CorvantaPlatform?.refresh();
    const { isAndroid, isAppBridge } = detectHost();
    if (isAndroid || isAppBridge) writeText(APK_MODE, "1");
    return isAppBridge;
  };
  look();
  document.addEventListener("deviceready", look);
  let looks = 0;
  const timer = setInterval(() => {
    looks += 1;
    if (look() || looks === 24) clearInterval(timer);
  }, 250);
}
