/*
 * Checks how a long day is cut down to its summary and how elapsed time is worded, with numbers
 * chosen at the edges where the result changes.
 */
import { expect, test } from "vitest";
import { DAY, HOUR, MINUTE, SECOND } from "../../../../base/time";
import { type OrderReport, psHealthRelTime, summarizeDay } from "./summary";

/**
 * The fields are part of the id to keep the groups apart. `checkedAtMs` rises with the index, so
 * the last report made is the newest, which is why "#2" comes first below.
 */
const reports = (count: number, fields: OrderReport["fields"]): OrderReport[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `${JSON.stringify(fields)} ${index}`,
    fields: { orderNumber: index + 1, checkedAtMs: index, ...fields },
  }));

test("a long day shows what needs review first, and counts the rest", () => {
  const six = ["totalCents", "tipCents", "taxCents", "paidCents", "cashCents", "items"];
  const { rows, ...summary } = summarizeDay({
    reports: [
      ...reports(31, { match: true, alertable: true }),
      ...reports(16, { match: false }),
      ...reports(2, { alertable: true, mismatchFields: six }),
    ],
    checked: 49,
    matching: 31,
    lastCheckedAt: 1,
  });
  // 49 less 31 leaves 18 flagged, and without the 2 new ones 16 old. Only 30 of the 31 OK rows are
  // listed, hence 1 more.
  expect(summary).toEqual({
    areItemsEnforced: true,
    counts: "49 checked · 31 OK · 18 flagged (16 old/test)",
    hint: "+ 1 more OK",
  });
  expect(rows.map(({ state }) => state).join(" ")).toMatch(/^new new( old){15}( ok){30}$/);
  // Four of the six fields are named, and `tipCents` keeps its raw name because it has no label.
  expect(rows[0]).toMatchObject({ order: "#2", detail: "Total, tipCents, Tax, Paid" });
});

// Rounding happens at each unit: 89.5 minutes become 90, then 1.5 hours, then 2.
test.each([
  [29 * SECOND, "moments ago"],
  [30 * SECOND, "1 min ago"],
  [59.5 * MINUTE, "1 hr ago"],
  [89.5 * MINUTE, "2 hrs ago"],
  [23 * HOUR + 29.5 * MINUTE, "1 day ago"],
  [1.5 * DAY - 0.5 * HOUR, "2 days ago"],
  [-SECOND, "just now"],
])("%i ms: %s", (elapsed, text) => {
  const now = Date.UTC(2026, 2, 10, 12);
  expect(psHealthRelTime(now - elapsed, now)).toBe(text);
});
