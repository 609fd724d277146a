import { openDemoTill } from "./page";

/** From the tap on Settings of the menu editor until its page is drawn, over a page of cards on a slow till: one frame. */

const till = await openDemoTill();
const { page, devtools, local } = till;
await page.goto(`${local.address}/new-panel.html`);
await page.getByRole("main").getByText("Burgers").first().click();
await page.waitForTimeout(5_000);
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

const times: number[] = [];
for (let run = 0; run < 11; run++) {
  times.push(
    await page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const begin = performance.now();
          document.querySelector<HTMLElement>("#settingsIcon")!.click();
          requestAnimationFrame(function look() {
            // the task after a frame begins when that frame is drawn
            if (document.querySelector("#settingsModal"))
              setTimeout(() => resolve(performance.now() - begin));
            else requestAnimationFrame(look);
          });
        }),
    ),
  );
  await page.keyboard.press("Escape");
  await page.waitForTimeout(500);
}
const [first = 0, ...others] = times;
others.sort((one, other) => one - other);
console.log(
  `Settings of the menu editor: first ${first.toFixed(0)} ms, then ${others[5]!.toFixed(0)} ms, least ${others[0]!.toFixed(0)} ms`,
);
await till.close();
