/*
 * Saves online hours from an outdated copy of a menu and checks that the save merges day by day
 * with what the cloud holds by then, for online ordering and for the kiosks' menus alike.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { saveOnlineMenu } from "./online-ordering";
import { readOnlineMenu } from "./rules/online-order";
import { readHours, type ScheduleDay } from "./rules/opening-hours";

test("hours that were typed over an older copy leave the days that another till has changed since", async () => {
  const { cloud, uid, branch, setFaults } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const view = doc(cloud.database, `branches/${branch}/views/main`);
  const day = (start: string): ScheduleDay => ({ enabled: true, closed: false, start, end: "22:00" });
  const old = { onlineOrder: { weeklySchedule: { monday: day("08:00"), tuesday: day("08:00") } } };
  const closed = { ...day("08:00"), enabled: false, closed: true };
  // The cloud differs from `old` only in Monday, and `typed` differs from it only in Tuesday, so
  // both changes can survive.
  await setDoc(view, { onlineOrder: { weeklySchedule: { monday: closed, tuesday: day("08:00") } } });
  const { hours } = readOnlineMenu(old);
  const typed = { hours: { ...hours, tuesday: day("09:00") }, paymentLink: "" };
  // "main" is named as a kiosk menu too, so one document gets the merged week under both
  // `onlineOrder` and `kiosk`.
  await saveOnlineMenu({ branch, viewId: "main" }, old, typed, ["main", "kiosk"]);
  const kiosk = await getDoc(doc(cloud.database, `branches/${branch}/views/kiosk`));
  const stored = (await getDoc(view)).data();
  for (const week of [
    readHours(stored, "onlineOrder"),
    readHours(stored, "kiosk"),
    readHours(kiosk.data(), "kiosk"),
  ])
    expect(week).toMatchObject({ monday: { closed: true }, tuesday: { start: "09:00" } });
  // whoever saves only what stands beside unchanged hours needs no cloud for them
  await setFaults({ documents: [{ path: view.path, refuse: "write" }] });
  // With no kiosk menus named and every field already stored, the save returns before it writes,
  // so the refusal is never met.
  await saveOnlineMenu({ branch, viewId: "main" }, stored!, readOnlineMenu(stored!));
});
