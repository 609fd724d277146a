/**
 * A week of the kiosks' log on a slow till: the longest task, for which a tap has to wait, while the log is read, and while its
 * payments are put on screen. A tap that is answered after 100 ms feels late. The middle of three readings.
 */
import { openDemoTill } from "./page";

const till = await openDemoTill();
const { page, devtools, local } = till;

async function longestTask(work: () => Promise<void>): Promise<number> {
  await page.evaluate(() => {
    const tasks: number[] = [];
    new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({ entryTypes: ["longtask"] });
    Object.assign(window, { tasks });
  });
  await work();
  await page.waitForTimeout(4_000);
  // shorter ones are not told
  return page.evaluate(() => Math.max(50, ...(window as unknown as { tasks: number[] }).tasks));
}

const times: { read: number; drawn: number }[] = [];
for (let run = 0; run < 3; run++) {
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 1 });
  await page.goto(`${local.address}/new-panel.html`);
  await page.waitForTimeout(4_000);
  // the first reading fails, so that the second shows what the log alone costs
  await page.route(/runQuery/, (route) =>
    route.request().postData()?.includes("kioskLogs") ? route.abort() : route.continue(),
  );
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("button", { name: "Kiosk (Local)" }).click();
  await page.locator("#kioskPaymentDiagShowBtn").click();
  await page.getByRole("button", { name: "Try again", exact: true }).waitFor();
  await page.waitForTimeout(2_000);
  await page.unroute(/runQuery/);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const read = await longestTask(() => page.locator("#kioskPaymentDiagRefreshBtn").click());
  const drawn = await longestTask(async () => {
    await page.locator("#kioskPaymentDiagRangeSelect").selectOption("168");
  });
  times.push({ read, drawn });
}
const middle = (name: "read" | "drawn") =>
  times.map((time) => time[name]).sort((one, other) => one - other)[1]!;
const counts = await page.locator("#kioskPaymentDiagBody .log-counts").innerText();
console.log(`kiosk logs: a tap waits ${middle("read").toFixed(0)} ms at most while a week is read`);
console.log(
  `kiosk logs: and ${middle("drawn").toFixed(0)} ms for its payments (${counts.split("— ").at(-1)})`,
);
await till.close();
