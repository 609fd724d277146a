import { readText, writeText } from "../../base/store";
import { readFlag } from "../../base/text";
import { detectHost } from "./host";

const APK_MODE = "ps:panelApkMode";

/** Card payments and printing take other ways on Android. A frame sees no app, so it goes by the shell's mark. */
export function isOnAndroid(): boolean {
  const { isAndroid, isAppBridge } = detectHost();
  return isAndroid || isAppBridge || readFlag(readText(APK_MODE));
}

/** For the device's other screens. */
export function markAndroid(): void {
  const { isAndroid, isAppBridge } = detectHost();
  if (isAndroid || isAppBridge) writeText(APK_MODE, "1");
}
