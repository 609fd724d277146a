/*
 * Pins down how loosely stored kiosk settings, tips and hours are read, and how little is written
 * back. The functions get plain objects shaped like stored documents and return new values, so no
 * cloud has to be imitated. Reading fills gaps from older fields, while writing leaves out what
 * both copies in a view already say.
 */
import { expect, test } from "vitest";
import { kioskFields, readKioskMenu, readTipEntry } from "./kiosk-menu";
import { readCashKiosks, readerSideOf, withCashKiosk, withReaderSide } from "./kiosks";
import { offsetFields, readClockTime, readHours, readSchedule } from "./opening-hours";

test("a kiosk is found whatever capitals its id has, and the others stay as they are", () => {
  // " door " is "Door" again once trimmed and compared without capitals, the number becomes text
  // and the empty entry is dropped.
  const cash = ["Door", "patio", " door ", 7, ""];
  expect(readCashKiosks(cash)).toEqual(["Door", "patio", "7"]);
  expect(withCashKiosk(cash, "DOOR", true)).toEqual(["Door", "patio", "7"]);
  expect(withCashKiosk(cash, "PATIO", false)).toEqual(["Door", "7"]);
  // Anything but "left" reads as "right", and so does a kiosk that has no entry.
  const sides = { Door: " LEFT ", patio: "up" };
  expect([readerSideOf(sides, "door"), readerSideOf(sides, "patio"), readerSideOf({}, "x")]).toEqual([
    "left",
    "right",
    "right",
  ]);
  // The entry takes the spelling of the id passed in, so "Door" is replaced rather than kept
  // beside "door".
  expect(withReaderSide(sides, "door", "right")).toEqual({ patio: "right", door: "right" });
});

// An empty entry is a valid list of no tips, but one bad piece makes the whole entry undefined.
test.each([
  ["0, 10, 15", [0, 10, 15]],
  ["10%, 12.5 %,, ", [10, 12.5]],
  ["", []],
  ["15, -5", undefined],
  ["15, twenty", undefined],
])("tips typed as %j", (text, tips) => {
  expect(readTipEntry(text)).toEqual(tips);
});

test.each([
  ["7:05", "07:05"],
  [" 23:59 ", "23:59"],
  ["24:00", ""],
  ["12:60", ""],
  ["7:5", ""],
  [undefined, ""],
])("the time %j", (stored, time) => {
  expect(readClockTime(stored)).toBe(time);
});

test("hours of older views and half a week make a whole one", () => {
  // What a day without an entry of its own becomes: the start inside `kiosk` wins over the older
  // `kioskStart`.
  const day = { enabled: true, closed: false, start: "10:00", end: "" };
  const view = {
    kiosk: { start: "10:00" },
    kioskStart: "9:00",
    kioskWeeklySchedule: {
      monday: { closed: true, start: "8:00" },
      tuesday: { closed: "true", start: "25:00" },
      holiday: {},
    },
  };
  // Monday keeps its start although it is closed. Tuesday stays open, as only a real `true` closes
  // a day, and its "25:00" is no time but still keeps the usual "10:00" from stepping in.
  // "holiday" is no day of the week and is dropped.
  expect(readHours(view, "kiosk")).toEqual({
    sunday: day,
    monday: { enabled: false, closed: true, start: "08:00", end: "" },
    tuesday: { ...day, start: "" },
    wednesday: day,
    thursday: day,
    friday: day,
    saturday: day,
  });
});

test("only the days that were changed are written, and all of them where a copy is missing", () => {
  const hours = readSchedule({});
  const changed = { ...hours, friday: { ...hours.friday, start: "12:00" } };
  const view = { kiosk: { weeklySchedule: hours, tzOffsetMinutes: 60 }, kioskWeeklySchedule: hours };
  // Both copies of the week agree here, so Friday alone is written, to each of them.
  const write = kioskFields(view, { hours: changed, tips: undefined });
  expect(write).toMatchObject({ kioskEnabled: true, kioskStart: null, kioskTzOffsetMinutes: 60 });
  expect([write.kiosk, write.kioskWeeklySchedule]).toEqual([
    {
      enabled: true,
      start: null,
      end: null,
      withoutPayment: false,
      tzOffsetMinutes: 60,
      weeklySchedule: { friday: changed.friday },
    },
    { friday: changed.friday },
  ]);
  // tips that somebody else is changing
  const withTips = { ...view, kiosk: { ...view.kiosk, tipPercents: [5] }, kioskTipPercents: [5] };
  expect(kioskFields(withTips, { hours: changed, tips: [5] })).not.toHaveProperty("kioskTipPercents");
  // an empty record would take the week away
  expect(kioskFields(view, readKioskMenu(view))).not.toHaveProperty("kioskWeeklySchedule");
  // With the week only in the older field the copies differ, so all seven days are written.
  const older = { kioskWeeklySchedule: hours };
  expect(kioskFields(older, { hours: changed, tips: [5] })).toMatchObject({
    kiosk: { weeklySchedule: changed, tipPercents: [5] },
  });
});

// An offset in either place counts as known, and both places are then written; a match or no
// offset at all gives undefined.
test.each([
  ["the clocks have changed", { kiosk: { tzOffsetMinutes: 60 } }, { kiosk: { tzOffsetMinutes: 120 } }],
  ["older fields", { onlineOrderTzOffsetMinutes: 60 }, { onlineOrder: { tzOffsetMinutes: 120 } }],
  ["the same", { kiosk: { tzOffsetMinutes: 120 } }, undefined],
  ["a menu without hours", { name: "Bar" }, undefined],
])("the counter's clock: %s", (_, view, fields) => {
  const told = offsetFields(view, 120);
  if (fields) expect(told).toMatchObject(fields);
  else expect(told).toBe(undefined);
});
