import type { Page } from "playwright";
import { openDemoTill, spreadOf } from "./page";

/**
 * From its address until a page can be used, on a slow till: the first time on this device, and then within a second. What
 * it loads by then is counted as it comes over the line.
 */

const PAGES = {
  "zuriz-ivere": ".order-card",
  m2: ".menu-card",
  "new-panel": ".photo-card",
  register: ".register-row",
};
const ROUNDS = 5;

const till = await openDemoTill({ ordersToday: 500 });
for (const [name, usable] of Object.entries(PAGES)) {
  const page = await till.page.context().newPage();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  await page.goto(`${till.local.address}/${name}.html`, { waitUntil: "commit" });
  const first = await timeUntil(page, usable);
  const times: number[] = [];
  while (times.length < ROUNDS) {
    await page.waitForTimeout(4_000);
    await page.reload({ waitUntil: "commit" });
    times.push((await timeUntil(page, usable)).ms);
  }
  console.log(
    `${name}: first ${Math.round(first.ms)} ms with ${first.kilobytes} KB, then ${spreadOf(times)}`,
  );
  await page.close();
}
await till.close();

/** Counted by the page itself, from the moment at which it was asked for. */
async function timeUntil(page: Page, usable: string): Promise<{ ms: number; kilobytes: number }> {
  const found = await page.waitForFunction((selector) => {
    if (!document.querySelector(selector)) return undefined;
    const loaded = performance.getEntriesByType("resource") as PerformanceResourceTiming[];
    const bytes = loaded.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0);
    return { ms: performance.now(), kilobytes: Math.round(bytes / 1_024) };
  }, usable);
  return found.jsonValue() as Promise<{ ms: number; kilobytes: number }>;
}
