import { openDemoTill } from "./page";
import { tellStandstills } from "./standstills-page";

/**
 * A week of the kiosks' log on a till that is four times slower: a tap waits no longer than a frame, which has 16 ms, while
 * the log is read, and while its payments are put on screen.
 */

const { page, local, close } = await openDemoTill({ isReadable: true });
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

await tellStandstills(page, "a tap waits while a week is read", async () => {
  await page.locator("#kioskPaymentDiagRefreshBtn").click();
  await page.waitForTimeout(3_000);
});
await tellStandstills(page, "and while its payments are drawn", async () => {
  await page.locator("#kioskPaymentDiagRangeSelect").selectOption("168");
  await page.waitForTimeout(3_000);
});
await close();
