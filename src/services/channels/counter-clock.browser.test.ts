/*
 * Runs the counter's clock keeper against a test cloud and reads back the offset stored for a
 * menu, as minutes away from this device's own. One keeper runs through the whole test, so later
 * steps rest on what it has already told each menu.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { noteClockSlowBy } from "../../base/clock";
import { HOUR, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { signInForTest } from "../cloud/test-cloud";
import { keepCounterClock } from "./counter-clock";

const { uid, branch, cloud } = await signInForTest();
Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });

const view = (id: string) => doc(cloud.database, `branches/${branch}/views/${id}`);
/**
 * JavaScript counts minutes west of Greenwich as positive, hence the minus: two hours east gives
 * -120, kept here as 120.
 */
const here = -new Date().getTimezoneOffset();
const saveAt = (id: string, tzOffsetMinutes: number) =>
  setDoc(view(id), { kiosk: { tzOffsetMinutes } }, { merge: true });
const minutesFromHere = async (id: string) => (await getDoc(view(id))).get("kiosk.tzOffsetMinutes") - here;

test("hours that an owner saves on a journey are meant by the counter's clock, and two counters do not argue", async () => {
  keepCounterClock(branch);
  noteClockSlowBy(-HOUR);
  await saveAt("bar", here + 540);
  // A write that must not happen cannot be polled for, so this gives it time to show.
  await delay(SECOND);
  expect(await minutesFromHere("bar"), "told by a device that may have a wrong zone").toBe(540);
  noteClockSlowBy(0);
  await saveAt("bar", here + 480);
  await expect.poll(() => minutesFromHere("bar")).toBe(0);

  await saveAt("bar", here + 60);
  await saveAt("patio", here + 540);
  // The bar was already told this offset, so its 60 stays. Patio's correction proves that the
  // keeper has acted since that save.
  await expect.poll(() => minutesFromHere("patio")).toBe(0);
  expect(await minutesFromHere("bar")).toBe(60);
});
