import { messageOf } from "../../base/text";
import { awaitWrite } from "../cloud/branch";
import { deviceChanges } from "../devices/preferences";
import { chooseView, isCardView, type Place } from "./place";
import { getM2QuickMenu, refreshM2QuickMenuFromFirestore } from "./quick-menu";
import { startAutoSync } from "./sync";

/** For a view whose menu this device has never shown. */
export async function fetchQuickMenu(place: Place): Promise<void> {
  if (!isCardView(place.viewId) && !getM2QuickMenu(place)) await refreshM2QuickMenuFromFirestore(place);
}

/**
 * From which view this device's New Order sells. A menu that is not on the device yet comes first: else there would be
 * nothing to sell from. Call it with an empty cart only, as the lines in it stand in the menu that they began with.
 * `chosen` is called as soon as it holds; that the cloud knows of it can take longer.
 */
export async function sellFromView(
  place: Place,
  name: string,
  chosen = () => {},
): Promise<{ isChosen: boolean; says: string }> {
  try {
    await fetchQuickMenu(place);
  } catch (error) {
    const says = `New Order keeps its menu, as "${name}" could not be loaded: ${messageOf(error)}`;
    return { isChosen: false, says };
  }
  if (!chooseView(place.viewId)) {
    return { isChosen: false, says: "This device's storage is full, so nothing was saved." };
  }
  chosen();
  deviceChanges.add({ viewId: place.viewId });
  try {
    await awaitWrite(deviceChanges.send());
    return { isChosen: true, says: `Saved: ${name}. New Order sells from it now.` };
  } catch (error) {
    return { isChosen: true, says: `This device uses ${name} now. ${messageOf(error)}` };
  } finally {
    // asked any sooner, the cloud names the view that was set before
    startAutoSync();
  }
}
