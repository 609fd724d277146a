import { expect, test } from "vitest";
import { lacksHolidays } from "./holidays";

const closed = { open_time_periods: [{ start_time: "00:00", end_time: "00:00" }] };
const newYear = { "2027-01-01": closed };
const sent = { storeId: "pier", holidayHours: newYear };

test.each([
  ["there is no store", "", newYear, undefined, false],
  ["the dates were saved before there was a store", "pier", newYear, undefined, true],
  ["no dates were ever set", "pier", {}, undefined, false],
  ["it has got them", "pier", newYear, sent, false],
  ["the store is another one", "dock", newYear, sent, true],
  ["it refused a further date", "pier", { ...newYear, "2027-07-04": closed }, sent, true],
  ["it refused that the last one was removed", "pier", {}, sent, true],
])("whether Uber lacks the holidays: %s", (_, uberStoreId, dates, uberHolidayHoursLastSent, lacks) => {
  const settings = { uberStoreId, onlineOrderHolidayHours: dates, uberHolidayHoursLastSent };
  expect(lacksHolidays(settings)).toBe(lacks);
});
