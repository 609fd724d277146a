import { BRANCH } from "../local/demo/restaurant";
import { openAdminMode, openDemoTill, spreadOf } from "./page";

/**
 * From the tap that changes a card until the cloud has it, in a menu editor beside the open shell, on a slow till: within a
 * second, also the first one.
 */

const till = await openDemoTill({ ordersToday: 500 });
const page = await till.page.context().newPage();
const editor = await page.context().newCDPSession(page);
for (const devtools of [till.devtools, editor])
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
await page.goto(`${till.local.address}/new-panel.html`);
await openAdminMode(page, "kiosk");
await page.getByText("Burgers").first().waitFor();

await page.locator(".card-more-button").first().click();
const stored = () => JSON.stringify(till.local.database.get(`branches/${BRANCH}/views/kiosk/menu/menustate`));
const times: number[] = [];
for (let run = 0; run < 11; run++) {
  const before = stored();
  const begin = performance.now();
  await page.locator(".card-font-inc-button").click();
  while (stored() === before) await page.waitForTimeout(5);
  times.push(performance.now() - begin);
  await page.waitForTimeout(1_000);
}
const [first = 0, ...others] = times;
console.log(`a change of the menu is saved: first ${first.toFixed(0)} ms, then ${spreadOf(others)}`);
await till.close();
