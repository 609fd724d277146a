/*
 * Checks how warnings stack, how they are dismissed and how they travel between windows. An iframe
 * plays the second window: it shares localStorage, and its writes reach this one as storage
 * events. The tests share one list of warnings and must run in this order, since each later one
 * counts what the one before left standing.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { noteClockSlowBy } from "../../../base/clock";
import { DAY } from "../../../base/time";
import { tellOfPriceMismatches } from "./price-mismatch";
import { initPanelWarningBanner, showPanelWarningBanner } from "./warning-banner";
import { warnOfWrongClock } from "./wrong-clock";

test("a warning that is dismissed in one window does not come back in another", async () => {
  const shown = () => document.querySelector(".warning-banner")?.textContent;
  initPanelWarningBanner(document.body);
  showPanelWarningBanner("Order #44 was not voided.");
  await expect.poll(shown).toContain("#44");
  const other = document.body.appendChild(document.createElement("iframe"));
  const [key] = Object.keys(localStorage).filter((name) => name.startsWith("ps:warningBanner"));
  other.contentWindow!.localStorage.removeItem(key!);
  await expect.poll(shown).toBeUndefined();
  // which warns itself before it has heard of this window's warning
  showPanelWarningBanner("Order #40 was not voided.");
  // The text of a warning is part of its key, so a changed key is another warning. It lands on top
  // of #40, although its empty entry gives it the time 0.
  other.contentWindow!.localStorage.setItem(key!.replace("#44", "#41"), "{}");
  await expect.poll(shown).toMatch(/#41.*1 more/s);
  for (const _ of [41, 40]) document.querySelector<HTMLElement>(".warning-banner [title=Dismiss]")!.click();
  expect(shown()).toBeUndefined();
  showPanelWarningBanner("Order #45 was not voided.");
  await expect.poll(shown).toContain("#45");
  expect(shown()).not.toContain("more");
  other.remove();
});

test("a wrong clock is told of under warnings about orders, not instead of them, and all can be read at once", async () => {
  showPanelWarningBanner("Order #46 was not voided.");
  noteClockSlowBy(2 * DAY);
  warnOfWrongClock();
  const banner = page.getByRole("status");
  // The 2 more are #45, left by the test before, and the clock, which goes beneath both orders
  // though it is told last.
  await expect.element(banner).toHaveTextContent(/#46.* 2 more/);
  await banner.getByRole("button", { name: "2 more notices" }).click();
  await expect.element(page.getByRole("dialog")).toHaveTextContent(/#46.*#45.*clock is 2 days slow/s);
  await page.getByRole("button", { name: "OK" }).click();
  // a hurried second tap leaves what nobody has read
  for (const left of ["#45", "clock is 2 days slow"]) {
    // Each double tap may take away one warning only: first #46, which leaves #45, then #45, which
    // leaves the clock.
    await banner.getByRole("button", { name: "Dismiss" }).dblClick();
    await expect.element(banner).toHaveTextContent(left);
  }
});

test("a price that differs stands under what cannot wait, also after the next start", async () => {
  const shown = () => document.querySelector(".warning-banner")?.textContent;
  tellOfPriceMismatches();
  showPanelWarningBanner("Ticket #30 did not print.");
  const result = { priceMismatch: true, orderNumber: "31", total: 10, cloudTotal: 12 };
  const detail = { event: "task_success", result, task: { type: "placeOrder" } };
  dispatchEvent(new CustomEvent("zel:outbox", { detail }));
  // Under #30 wait the clock from the test before and the price mismatch, which was told later but
  // is marked to stand last.
  expect(shown()).toMatch(/#30.*2 more/s);
  const kept = Object.entries(localStorage).filter(([key]) => key.startsWith("ps:warningBanner"));
  const other = document.body.appendChild(document.createElement("iframe"));
  for (const [key] of kept) other.contentWindow!.localStorage.removeItem(key);
  await expect.poll(shown).not.toContain("more");
  // The mismatch is newer and is also written last, so only the mark kept in its entry puts it
  // beneath #30 again.
  for (const [key, value] of kept.sort()) other.contentWindow!.localStorage.setItem(key, value);
  await expect.poll(shown).toMatch(/#30.*2 more/s);
  other.remove();
});
