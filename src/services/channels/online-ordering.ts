import { readText, writeText } from "../../base/store";
import { SECOND } from "../../base/time";
import { changeViews } from "../menu/configs";
import type { Place } from "../menu/place";
import { callChannel } from "./functions";
import { hoursStay } from "./kiosks";
import { kioskFields } from "./rules/kiosk-menu";
import { type OnlineMenu, onlineFields, readOnlineMenu } from "./rules/online-order";
import { changedHours, hasFields } from "./rules/opening-hours";

/** What holds for a menu while guests order from it online, and how they get there. */

/**
 * Saves what was changed of the menu since it was shown, and gives these hours to the kiosks' menus named. Without the cloud
 * nothing changes.
 */
export async function saveOnlineMenu(
  place: Place,
  view: Record<string, unknown>,
  menu: OnlineMenu,
  kioskViews: readonly string[] = [],
): Promise<void> {
  if (kioskViews.length === 0 && hasFields(view, onlineFields(view, menu))) return;
  const shown = readOnlineMenu(view);
  let { hours } = menu;
  const online = {
    place,
    fieldsOf(now: Record<string, unknown>) {
      const there = readOnlineMenu(now);
      hours = changedHours(shown.hours, menu.hours, there.hours);
      const { paymentLink } = menu.paymentLink === shown.paymentLink ? there : menu;
      return onlineFields(now, { hours, paymentLink });
    },
  };
  const kiosks = kioskViews.map((viewId) => ({
    place: { ...place, viewId },
    fieldsOf: (now: Record<string, unknown>) => kioskFields(now, { hours, tips: undefined }),
  }));
  await changeViews([online, ...kiosks]).catch(hoursStay);
}

/** These are answered by the cloud itself, not by a platform behind it. */
const OWN_LIMIT = 20 * SECOND;

/** The token is told once. `rotate` ends the links with the older one. */
export function makeOrderToken({ branch, viewId }: Place, rotate: boolean) {
  return callChannel("generateOnlineOrderToken", { branchCode: branch, viewId, rotate }, OWN_LIMIT);
}

const hostKey = ({ branch, viewId }: Place) => `onlineOrderHost:${branch}:${viewId}`;

/** The domain that this device has last led to the menu: no document that a screen may read says so. */
export const boundHostOf = (place: Place): string => readText(hostKey(place)) ?? "";

export async function bindHost(place: Place, host: string): Promise<{ host: string; viewId: string }> {
  const request = { branchCode: place.branch, host, viewId: place.viewId };
  const answer = await callChannel("setOnlineDomainMapping", request, OWN_LIMIT);
  const bound = { host: answer.host || host, viewId: answer.viewId || place.viewId };
  writeText(hostKey(place), bound.host);
  return bound;
}
