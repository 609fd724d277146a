/**
 * What today's orders cost on a day with 1,000 of them. Work between two drawings has 16 ms; taking an order has to
 * cost in the evening what it costs in the morning.
 */
import { resolve } from "node:path";
import { chromium } from "playwright";
import { build, type Rolldown } from "vite";
import { findChromium } from "../tests/chromium";

declare const bench: typeof import("./today-page");

const built = await build({
  configFile: false,
  logLevel: "error",
  build: { write: false, lib: { entry: resolve("bench/today-page.ts"), formats: ["es"], fileName: "bench" } },
});
const script = (built as Rolldown.RolldownOutput[])[0]!.output[0].code;
const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
await page.route("http://localhost/**", (route) =>
  route.request().url().endsWith(".js")
    ? route.fulfill({ contentType: "text/javascript", body: script })
    : route.fulfill({
        contentType: "text/html",
        body: `<script type="module">window.bench = await import("/bench.js");</script>`,
      }),
);
await page.goto("http://localhost/");
await page.waitForFunction(() => "bench" in window);
for (const [name, time] of Object.entries(await page.evaluate(() => bench.measure()))) {
  console.log(`today's orders, ${name}: ${time.toFixed(2)} ms`);
}
await browser.close();
