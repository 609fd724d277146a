/*
 * Checks the working day worked out from stored settings by readHours and workingDay together, so
 * a change in either can fail a case. The cases cover missing, overnight, closed, early and
 * unreadable hours.
 */
import { expect, test } from "vitest";
import { readHours } from "../../../../services/channels/rules/opening-hours";
import { workingDay } from "./hours";

/**
 * 18 January 2026 is a Sunday, so these times meet the hours set under sunday.
 */
const at = (hours: number, minutes = 0) => new Date(2026, 0, 18, hours, minutes).getTime();
const sunday = (day: object) => ({ onlineOrder: { weeklySchedule: { sunday: day } } });

// Overnight, 18:00 to 02:00 gives 120 - 1080 + 1440 = 480 minutes, and 20:30 is 1230 - 1080 = 150
// minutes in.
test.each([
  ["nothing set", {}, at(13), { elapsed: 180, total: 720, part: 0.25, isUsual: true }],
  ["past midnight", sunday({ start: "18:00", end: "02:00" }), at(20, 30), { elapsed: 150, total: 480 }],
  ["closed", sunday({ enabled: false, start: "11:00", end: "21:00" }), at(8), { closed: true, part: 1 }],
  ["before the doors open", sunday({ start: "11:00", end: "21:00" }), at(8), { part: 0, isUsual: false }],
  ["older fields", { onlineOrderStart: "9:00", onlineOrderEnd: "noon" }, at(9), { opens: 540, closes: 1320 }],
])("the working day: %s", (_, view, now, day) => {
  expect(workingDay(readHours(view, "onlineOrder"), now)).toMatchObject(day);
});
