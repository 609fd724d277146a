import { startOfflineCloud } from "../../../services/cloud/offline";
import { startHeartbeat } from "../../../services/devices/heartbeat";
import { makeRoom } from "../../../services/outbox/headroom";
import { publishPlatform } from "../../../services/platform/adapter";
import { isOnAndroid } from "../../../services/platform/android";
import { relayCardReader } from "../../../services/platform/card-reader";
import { keepFocusFromFrames } from "../../../services/platform/desktop-focus";
import { tellAppOfStart } from "../../../services/platform/updates";
import { findFrame } from "../find-frame";
import { lockAddress, lockDevice } from "./lock-in";
import { isPrinterSetupOnly } from "./printer-setup";
import { quietConsole } from "./quiet-console";
import { runSteps } from "./steps";

/**
 * The shell's main module imports this one before all others, so that they begin with the shell set up: nothing may
 * ask for the cloud earlier. Services do nothing by being imported, as the build is free to load shared ones first.
 * No step may keep the next one from running.
 */
runSteps([
  quietConsole,
  lockAddress,
  lockDevice,
  makeRoom,
  startOfflineCloud,
  publishPlatform,
  () => relayCardReader(() => [findFrame("paymentFrame")?.contentWindow]),
  keepFocusFromFrames,
  // it says what the device is for
  () => isPrinterSetupOnly() || startHeartbeat(),
  watchLocation,
  tellAppOfStart,
]);

/** Only Android asks the person for the location before it lets the card reader work. */
async function watchLocation(): Promise<void> {
  if (!isOnAndroid()) return;
  const { startLocationGuide } = await import("../../../services/platform/location-guide/guide");
  startLocationGuide();
}
