import { openDemoTill } from "./page";

/**
 * A long evening without the Internet, with 300 paid orders waiting: on a till that is four times slower a tap never waits
 * longer than 50 ms. Once the cloud is back, nothing stands still for more than 100 ms.
 */

const ORDERS = 300;
const SLOWER = 4;
const QUEUES = "zel:outbox:";
const { page, local, close } = await openDemoTill();
const [order, payment] = ["#m2Frame", "#paymentFrame"].map((frame) => page.frameLocator(frame));

await order!.getByText("Cheeseburger").waitFor({ state: "attached" });
local.switches.set({ connection: "closed" });
await page.getByRole("button", { name: "New Order" }).click();
await order!.getByText("Cheeseburger").click();
await order!.getByRole("button", { name: "Checkout" }).click();
await payment!.getByRole("button", { name: /^Cash/ }).click();
await payment!.getByRole("button", { name: "Done" }).click();

// the others are as this one, under ids of their own
await page.evaluate(
  ([prefix, count]) => {
    const tasks = Object.entries(localStorage).filter(([key]) => key.startsWith(prefix));
    const ids = [...new Set(JSON.stringify(tasks).match(/\b(loc|task)_[\w-]+/g))];
    for (let copy = 1; copy < count; copy++) {
      for (const entry of tasks) {
        const [key, text] = entry.map((part) =>
          ids.reduce((all, id) => all.replaceAll(id, `${id}x${copy}`), part),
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

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds of the processor. */
  tdur?: number;
  args: { name?: string };
}

/**
 * How long the page could take no tap, the worst first. What a task took of the processor says it also on a busy machine,
 * where clocks and a slowed browser do not.
 */
async function standstills(isOver: () => Promise<unknown>): Promise<number[]> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ["disabled-by-default-devtools.timeline"] });
  await isOver();
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };
  const threads = traceEvents.filter(({ args }) => args.name === "CrRendererMain");
  return traceEvents
    .filter(
      ({ name, pid, tid }) =>
        name === "RunTask" && threads.some((main) => main.pid === pid && main.tid === tid),
    )
    .map(({ tdur = 0 }) => (tdur / 1_000) * SLOWER)
    .sort((one, other) => other - one);
}

const told = (times: number[]) =>
  times
    .slice(0, 5)
    .map((time) => `${time.toFixed(0)} ms`)
    .join(", ");

/** A longer record is more than the browser can hand over. */
const watch = () => standstills(() => page.waitForTimeout(20_000));

console.log(`a tap waits while cut off, at worst: ${told(await watch())}`);
local.switches.set({});
const begin = Date.now();
console.log(`once the cloud is back, at worst: ${told(await watch())}`);
const hasWork = (prefix: string) => Object.keys(localStorage).some((key) => key.startsWith(prefix));
while (await page.evaluate(hasWork, QUEUES)) await page.waitForTimeout(1_000);
console.log(`all is sent after ${Math.round((Date.now() - begin) / 1_000)} s`);
await close();
