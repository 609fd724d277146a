import { keysWith, readText, remove } from "../../../base/store";
import { textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import {
  customerTextFields,
  resetCustomerTexts,
  takeCustomerTexts,
} from "../../../services/devices/customer-screen";
import { deviceChanges, lookFields, resetLook, takeSizes } from "../../../services/devices/preferences";
import {
  forgetLentDevice,
  getLentDeviceId,
  readSettingsDevice,
} from "../../../services/devices/settings-device";
import { chooseView, forgetChosenView } from "../../../services/menu/place";
import {
  endPaymentTests,
  getPaymentProvider,
  paymentTypeFields,
  takePaymentType,
} from "../../../services/payments/card/test-mode";
import { isPageServed, PAGE_STAYS } from "../../../services/platform/served";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { forgetMenusIfCloudAnswers } from "../header/refresh";
import type { Settings } from "./page";

/** The document of the branch that its devices are set back to, where a technician names none on the device. */
const PRESET = "ps:factoryResetProfileDeviceId";

const QUESTION = `Factory Reset will restore default settings on this device.

This will clear:
  • Display sizes, item color, layout
  • Customer screen / printer / payment preferences
  • Edit Menu mode, out-of-stock drafts
  • Local caches and saved positions

It will NOT log you out and will NOT change branch/device.
It will then load the branch default device preset.

Continue?`;

/**
 * Back to the beginning, but for the work: orders, payments, carts and everything else that is still to be sent stay, and
 * so do the sign-in and whatever the branch has set. So each setting is taken back by name, by whoever keeps it.
 */
export async function factoryReset(settings: Settings): Promise<void> {
  const isWanted = await askConfirm({
    title: "Factory Reset",
    message: QUESTION,
    dangerous: true,
    work: async () => ((await isPageServed()) ? reset() : PAGE_STAYS),
  });
  if (!isWanted) return;
  settings.close();
  await delay(SECOND);
  location.reload();
}

async function reset(): Promise<void> {
  // before the frames go: one of them may be the one that talks to the cloud, and its place is empty for seconds
  const preset = await findPreset([textOf(readText(PRESET)), getLentDeviceId(), "default"]);
  // they would write their settings again
  for (const frame of document.querySelectorAll("iframe")) frame.remove();
  const before = keysWith("").length;
  deviceChanges.forget();
  forgetLentDevice();
  forgetChosenView();
  endPaymentTests();
  resetLook();
  resetCustomerTexts();
  for (const key of keysWith("ps:v2:eventStore")) remove(key);

  const { fields = {} } = preset ?? {};
  takeSizes(fields);
  takeCustomerTexts(fields);
  takePaymentType(fields);
  const viewId = textOf(fields.viewId);
  if (viewId !== "") chooseView(viewId);
  // else the device's own document would bring the old ones back
  deviceChanges.add({
    ...lookFields(),
    ...customerTextFields(),
    ...paymentTypeFields(getPaymentProvider()),
    ...(viewId !== "" && { viewId }),
  });
  const menus = await forgetMenusIfCloudAnswers();
  const cleared = Math.max(menus ?? 0, before - keysWith("").length);
  const how = preset ? `preset "${preset.id}" loaded` : "hardcoded defaults applied (UI:6, customer:10)";
  showToast(`Factory reset complete (${cleared} keys cleared · ${how}) — reloading…`, "success", {
    ttlMs: 1_800,
  });
}

/** The first that there is. Without an answer of the cloud there is none. */
async function findPreset(
  candidates: readonly string[],
): Promise<{ id: string; fields: Record<string, unknown> } | undefined> {
  for (const id of new Set(candidates.filter((candidate) => candidate !== ""))) {
    try {
      const fields = await readSettingsDevice(id);
      if (Object.keys(fields).length > 0) return { id, fields };
    } catch (error) {
      console.warn("[FACTORY-RESET] The preset cannot be read:", error);
      return undefined;
    }
  }
  return undefined;
}
