import { MINUTE, SECOND } from "../../../base/time";
import { readBranchSettings } from "../../../services/cloud/branch-settings";
import { getCloud } from "../../../services/cloud/client";
import { customerTextChanges, takeCustomerTexts } from "../../../services/devices/customer-screen";
import { deviceChanges, takeSizes } from "../../../services/devices/preferences";
import { readSettingsDevice } from "../../../services/devices/settings-device";
import { getRestaurantContext } from "../../../services/identity/context";
import { applyPanelPrintViaKitchenFromCloud } from "../../../services/kitchen-print/jobs/via-kitchen";
import { brainEvents } from "../../../services/menu/events";
import { forgetChosenView, getCachedDeviceConfig } from "../../../services/menu/place";
import { startAutoSync } from "../../../services/menu/sync";
import { takePaymentType } from "../../../services/payments/card/test-mode";
import { refreshM2IfBranchChanged } from "./frames";

/**
 * What was chosen for this device stands in its document as well, and so comes back after a reset or on a new computer;
 * what somebody sets for it elsewhere comes from there. A choice made here holds until the cloud has it.
 */

const EVERY = 5 * MINUTE;
let askedAt = Number.NEGATIVE_INFINITY;
let nextTry: ReturnType<typeof setTimeout> | undefined;

export function startSettingsLoad(): void {
  followView();
  loadSettingsFromCloud();
}

/** Nothing waits for it. Asked more often, it asks the cloud every few minutes. */
export async function loadSettingsFromCloud(): Promise<void> {
  if (performance.now() < askedAt + EVERY) return;
  askedAt = performance.now();
  try {
    await getCloud().auth.authStateReady();
    for (const changes of [deviceChanges, customerTextChanges]) {
      changes.ask();
      changes.send().catch((error) => console.warn("[SETTINGS] Not in the cloud yet:", error));
    }
    const [device, branch] = await Promise.all([
      readSettingsDevice(),
      readBranchSettings(getRestaurantContext().branch),
    ]);
    const ofDevice = { ...branch, ...device };
    takeSizes(ofDevice);
    if (!deviceChanges.isWaiting("psPaymentProvider")) takePaymentType(ofDevice);
    takeCustomerTexts(branch);
    if (!deviceChanges.isWaiting("psPanelPrintViaKitchenEnabled")) applyPanelPrintViaKitchenFromCloud(device);
  } catch (error) {
    console.warn("[SETTINGS] The cloud's settings cannot be read:", error);
    askedAt = Number.NEGATIVE_INFINITY;
    // somebody may open Settings again and again meanwhile
    clearTimeout(nextTry);
    nextTry = setTimeout(loadSettingsFromCloud, 30 * SECOND);
  }
}

/** Somebody has set another menu for this device: it counts from the next order on. */
function followView(): void {
  let known = getCachedDeviceConfig()?.viewId;
  brainEvents.listen((news) => {
    if (news.event !== "device_config_updated") return;
    const isNew = known !== undefined && news.viewId !== known && !deviceChanges.isUnsent("viewId");
    known = news.viewId;
    if (isNew) {
      forgetChosenView();
      startAutoSync();
    }
    refreshM2IfBranchChanged();
  });
}
