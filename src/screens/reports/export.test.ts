/*
 * Pins down how tableText quotes cells and disarms formulas, while negative amounts stay plain
 * numbers.
 */
import { expect, test } from "vitest";
import { tableText } from "./export";

test("names with commas and quotes stay in their cells, and none is a formula", () => {
  const rows = [
    ["#1", 'Fish, "large"', "=1+1", "-cmd"],
    ["#2", "Tea", "-5.00", "12.50"],
  ];
  expect(tableText(rows)).toBe(`#1,"Fish, ""large""",'=1+1,'-cmd\r\n#2,Tea,-5.00,12.50`);
});
