/*
 * Checks that a page's own type decides whether staff use it, and that the opener counts only when
 * the page has none.
 */
import { expect, test } from "vitest";
import { isStaffPage } from "./page-types";

// "/payment.html" matches no page type, so "/zuriz-ivere.html" decides: "register", hence true.
test.each([
  ["a register", "/register.html", "", true],
  ["a payment in the shell, or opened by a register", "/payment.html", "/zuriz-ivere.html", true],
  ["the guests' menu, to which somebody came from the board", "/new-panel.html", "/zuriz-ivere.html", false],
  ["a guest's payment", "/payment.html", "/new-panel.html", false],
  ["a payment of which nobody knows who has opened it", "/payment.html", "", false],
])("where guests order, staff stand at %s: %s after %s is %s", (_, path, openedFrom, isOfStaff) => {
  expect(isStaffPage(path, openedFrom)).toBe(isOfStaff);
});
