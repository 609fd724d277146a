/**
 * A week of the kiosks' log on a slow till: the longest time for which the page hears no tap while it reads the log, and while the payments of a week are put on screen. A tap that is answered after 100 ms feels late.
 */
import { openDemoTill } from "./page";

const till = await openDemoTill();
const { page, devtools, local } = till;
await page.goto(`${local.address}/new-panel.html`);
await page.waitForTimeout(5_000);
await page.getByRole("button", { name: "Settings" }).click();
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

/** The longest wait of a task from the tap until the page has been quiet for two seconds. */
async function longestWait(tap: () => void): Promise<number> {
  await page.evaluate(() => {
    const watch = { longest: 0, isOver: false };
    Object.assign(window, { watch });
    let last = performance.now();
    const beat = new MessageChannel();
    beat.port1.onmessage = () => {
      const now = performance.now();
      watch.longest = Math.max(watch.longest, now - last);
      last = now;
      if (!watch.isOver) setTimeout(() => beat.port2.postMessage(0), 1);
    };
    beat.port2.postMessage(0);
  });
  await page.evaluate(tap);
  await page.waitForTimeout(8_000);
  return page.evaluate(() => {
    const { watch } = window as unknown as { watch: { longest: number; isOver: boolean } };
    watch.isOver = true;
    return watch.longest;
  });
}

// the first reading fails, so that the second shows what the log alone costs
const log = /runQuery/;
await page.route(log, (route) =>
  route.request().postData()?.includes("kioskLogs") ? route.abort() : route.continue(),
);
await page.getByRole("button", { name: "Kiosk (Local)" }).click();
await page.locator("#kioskPaymentDiagShowBtn").click();
await page.getByRole("button", { name: "Try again" }).waitFor();
await page.waitForTimeout(3_000);
await page.unroute(log);

const read = await longestWait(() =>
  document.querySelector<HTMLElement>("#kioskPaymentDiagRefreshBtn")!.click(),
);
const drawn = await longestWait(() => {
  const range = document.querySelector<HTMLSelectElement>("#kioskPaymentDiagRangeSelect")!;
  range.value = "168";
  range.dispatchEvent(new Event("change"));
});
const counts = await page.locator("#kioskPaymentDiagBody .log-counts").innerText();
console.log(`kiosk logs: no tap for ${read.toFixed(0)} ms while a week is read`);
console.log(`kiosk logs: no tap for ${drawn.toFixed(0)} ms for its payments (${counts.split("— ").at(-1)})`);
await till.close();
