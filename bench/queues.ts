import { openDemoTill } from "./page";
import { tellStandstills } from "./standstills-page";

/**
 * A long evening without the Internet, with 300 paid orders waiting, and the minutes after it: on a till that is four times
 * slower a tap shows its effect in the next frame, so nothing else may take longer than 16 ms at a time.
 */

const ORDERS = 300;
const QUEUES = "zel:outbox:";
const { page, local, close } = await openDemoTill({ isReadable: true });
const [order, payment] = ["#m2Frame", "#paymentFrame"].map((frame) => page.frameLocator(frame));

await order!.getByText("Cheeseburger").waitFor({ state: "attached" });
local.switches.set({ connection: "closed" });
await page.getByRole("button", { name: "New Order" }).click();
await order!.getByText("Cheeseburger").click();
await order!.getByRole("button", { name: "Checkout" }).click();
await payment!.getByRole("button", { name: /^Cash/ }).click();
await payment!.getByRole("button", { name: "Done" }).click();

// the others are as this one, under ids of their own, each taken a second before the next
await page.evaluate(
  ([prefix, count]) => {
    const tasks = Object.entries(localStorage).filter(([key]) => key.startsWith(prefix));
    const ids = [...new Set(JSON.stringify(tasks).match(/\b(loc|task)_[\w-]+/g))];
    const earlier = (time: number, copy: number) => time - copy * 1_000;
    for (let copy = 1; copy < count; copy++) {
      for (const entry of tasks) {
        const [key, text] = entry.map((part) =>
          ids
            .reduce((all, id) => all.replaceAll(id, `${id}x${copy}`), part)
            .replace(/\b\d{13}\b/g, (time: string) => `${earlier(Number(time), copy)}`)
            .replace(/\b\d{4}-\d\d-\d\dT[\d:.]+Z/g, (time: string) =>
              new Date(earlier(Date.parse(time), copy)).toISOString(),
            ),
        );
        localStorage.setItem(key!, text!);
      }
    }
  },
  [QUEUES, ORDERS] as const,
);
await page.reload();
// by then the shell has loaded all that it loads ahead
await page.waitForTimeout(15_000);

await tellStandstills(page, "a tap waits while cut off", () => page.waitForTimeout(20_000));
let begin = 0;
const hasWork = (prefix: string) => Object.keys(localStorage).some((key) => key.startsWith(prefix));
await tellStandstills(page, "once the cloud is back", async () => {
  begin = Date.now();
  local.switches.set({});
  while (await page.evaluate(hasWork, QUEUES)) await page.waitForTimeout(1_000);
});
console.log(`all is sent after ${Math.round((Date.now() - begin) / 1_000)} s`);
await close();
