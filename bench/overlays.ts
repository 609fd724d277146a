import { openDemoTill, spreadOf } from "./page";
import { tapThrough } from "./taps-page";

/**
 * From the tap until what it opens, or the board behind it, stands there and takes the next one: within 60 ms on a slow
 * till. Settings open, and a dish is in the cart, in the next frame. Ten rounds hold no more memory than one.
 */

const ROUNDS = 11;
const till = await openDemoTill();
const { page, devtools } = till;
// by then the shell has loaded all of it ahead
await page.waitForTimeout(12_000);
await page.getByRole("option").filter({ hasText: "Unpaid" }).first().click();
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

await tapThrough(page);
const held = await memory();
const rounds: Map<string, number>[] = [];
while (rounds.length < ROUNDS) rounds.push(await tapThrough(page));
for (const name of rounds[0]!.keys()) {
  console.log(`${name}: ${spreadOf(rounds.map((round) => round.get(name)!))}`);
}
console.log(`${ROUNDS} more rounds hold ${((await memory()) - held).toFixed(1)} MB more`);
await till.close();

async function memory(): Promise<number> {
  await devtools.send("HeapProfiler.collectGarbage");
  const { usedSize } = await devtools.send("Runtime.getHeapUsage");
  return usedSize / 1_048_576;
}
