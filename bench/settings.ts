import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import { PASSWORD } from "../local/demo/accounts";
import { DEVICES, OWNER } from "../local/demo/restaurant";
import { seedDemo } from "../local/demo/seed";
import { startLocal } from "../local/server/start";
import { logIn, openBrowser } from "../tests/browser";

/** From the tap on Settings until its tiles are drawn, over a board of 500 orders on a slow till: one frame, 16 ms of work. */

const folder = mkdtempSync(join(tmpdir(), "bench-"));
const pagesDir = join(folder, "pages");
await build({ configFile: resolve("vite.config.ts"), logLevel: "error", build: { outDir: pagesDir } });
const local = await startLocal({
  dataDir: join(folder, "data"),
  pagesDir,
  fill: (database) => seedDemo({ database, now: Date.now(), ordersToday: 500 }),
});
const browser = await openBrowser();
const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
const devtools = await page.context().newCDPSession(page);
await page.goto(`${local.address}/zuriz-ivere.html`);
await logIn(page, { email: OWNER.email, password: PASSWORD });
await page.getByRole("button", { name: DEVICES[0]!.name }).click();
await page.getByRole("option").nth(400).waitFor();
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
others.sort((one, other) => one - other);
console.log(
  `Settings: first ${first.toFixed(0)} ms, then ${others[5]!.toFixed(0)} ms, slowest ${others[9]!.toFixed(0)} ms`,
);
await browser.close();
await local.close();
rmSync(folder, { recursive: true });
