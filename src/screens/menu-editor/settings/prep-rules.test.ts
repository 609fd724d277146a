/*
 * Checks how stored prep rules are read, put right and ordered, which rule is proposed after the
 * last one, and how the usual minutes are read. Rules are written as rows of three, which stored
 * turns into objects for both the given and the expected side.
 */
import { expect, test } from "vitest";
import { nextPrepRule, readPrepRules, readUsualPrep } from "./prep-rules";

type Row = [min: unknown, max: unknown, minutes: unknown];
const stored = (rows: Row[]) =>
  rows.map(([minInProgress, maxInProgress, prepMinutes]) => ({ minInProgress, maxInProgress, prepMinutes }));

test.each<[string, Row[], Row[]]>([
  [
    "in the order of their ranges, an open one last",
    [
      [5, null, 20],
      [0, 10, 12],
      [5, 8, 14],
    ],
    [
      [0, 10, 12],
      [5, 8, 14],
      [5, null, 20],
    ],
  ],
  ["an end before its start", [[30, 25, 9]], [[30, 30, 9]]],
  ["below the least", [[-4, 3, 0]], [[0, 3, 1]]],
  ["in whole numbers", [["2.6", 9.9, 12.5]], [[2, 9, 12]]],
  [
    "what is no rule",
    [
      [1, "many", 5],
      [1, 5, ""],
      ["", 5, 5],
    ],
    [],
  ],
  ["an empty end is none", [[1, " ", 5]], [[1, null, 5]]],
])("prep times by load: %s", (_, rows, read) => {
  expect(readPrepRules(stored(rows))).toEqual(stored(read));
});

// In the second case the last range ends at 20, so the next starts at 21. In the third it is open
// from 21, so the next starts at 22, and zero minutes become 10.
test.each<[Row[], unknown, Row]>([
  [[], "", [0, null, 10]],
  [[[11, 20, 15]], "8.5", [21, null, 8]],
  [[[21, null, 15]], "0", [22, null, 10]],
])("after %j comes the next range", (rows, minutes, next) => {
  expect(nextPrepRule(readPrepRules(stored(rows)), minutes)).toEqual(stored([next])[0]);
});

test("the usual time is at least a minute, and ten where there is none", () => {
  expect([7.9, 0, -3, "soon", undefined].map(readUsualPrep)).toEqual([7, 10, 10, 10, 10]);
});
