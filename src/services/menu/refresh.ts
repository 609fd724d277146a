import { getCloud } from "../cloud/client";
import { isOnline } from "../platform/online";
import { refreshConfigs } from "./configs";
import { recordSuccess } from "./events";
import { refreshMenuFromFirestore } from "./menus";
import { cloudPlaceOf, type Place } from "./place";

type BrainRefreshResult =
  | (Place & { ok: true; menu: "view" | "legacy" | "none" })
  | { ok: false; reason: "offline" | "unauthenticated" };

/** Asks the cloud for everything but the quick menu and the layouts of contexts. Fails when the menu cannot be read. */
export async function refreshOnce(wanted: Partial<Place> = {}): Promise<BrainRefreshResult> {
  if (!isOnline()) return { ok: false, reason: "offline" };
  const { auth } = getCloud();
  await auth.authStateReady();
  if (!auth.currentUser) return { ok: false, reason: "unauthenticated" };
  const place = cloudPlaceOf(wanted);
  await refreshConfigs(place);
  const menu = await refreshMenuFromFirestore(place);
  recordSuccess();
  return { ok: true, ...place, menu };
}
