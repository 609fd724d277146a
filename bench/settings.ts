import { openDemoTill, spreadOf } from "./page";

/** From the tap on Settings until its tiles are drawn, over a board of 500 orders on a slow till: one frame, 16 ms of work. */

const till = await openDemoTill({ ordersToday: 500 });
const { page, devtools } = till;
await page.waitForTimeout(8_000);
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

const times: number[] = [];
for (let run = 0; run < 11; run++) {
  times.push(
    await page.evaluate(async () => {
      const begin = performance.now();
      document.querySelector<HTMLElement>("[title=Settings]")!.click();
      // the task after a frame begins when that frame is drawn
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      if (!document.querySelector("#psSettingsHome"))
        throw new Error("Settings were not there in the next frame.");
      return performance.now() - begin;
    }),
  );
  await page.keyboard.press("Escape");
  await page.waitForTimeout(500);
}
const [first = 0, ...others] = times;
console.log(`Settings: first ${first.toFixed(0)} ms, then ${spreadOf(others)}`);
await till.close();
