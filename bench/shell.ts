import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { gzipSync } from "node:zlib";
import { build } from "vite";
import { PASSWORD } from "../local/demo/accounts";
import { DEVICES, OWNER } from "../local/demo/restaurant";
import { seedDemo } from "../local/demo/seed";
import { startLocal } from "../local/server/start";
import { logIn, openBrowser } from "../tests/browser";

/**
 * What a device waits for when the shell starts: at most 350 KB of compressed script, and a board of 500 orders within
 * a second when the cloud does not answer.
 */

const folder = mkdtempSync(join(tmpdir(), "bench-"));
const pagesDir = join(folder, "pages");
await build({ configFile: resolve("vite.config.ts"), logLevel: "error", build: { outDir: pagesDir } });
for (const page of readdirSync(pagesDir).filter((file) => file.endsWith(".html"))) {
  const size = scriptsOf(page).reduce((sum, script) => sum + gzipSync(readFileSync(script)).length, 0);
  console.log(`compressed script of ${page}: ${Math.round(size / 1_024)} KB`);
}

const local = await startLocal({
  dataDir: join(folder, "data"),
  pagesDir,
  fill: (database) => seedDemo({ database, now: Date.now(), ordersToday: 500 }),
});
const browser = await openBrowser();
const page = await browser.newPage();
await page.goto(`${local.address}/zuriz-ivere.html`);
await logIn(page, { email: OWNER.email, password: PASSWORD });
await page.getByRole("button", { name: DEVICES[0]!.name }).click();
await page.getByRole("option").nth(400).waitFor();

local.switches.set({ connection: "silent" });
const times: number[] = [];
for (let run = 0; run < 7; run++) {
  await page.reload({ waitUntil: "commit" });
  // counted by the page itself, from the moment at which it was asked for
  times.push(
    await page
      .waitForFunction(() => document.querySelector(".order-card") && performance.now())
      .then((time) => time.jsonValue() as Promise<number>),
  );
}
times.sort((one, other) => one - other);
console.log(
  `the board without an answer of the cloud: ${times[3]!.toFixed(0)} ms, slowest ${times[6]!.toFixed(0)} ms`,
);

await browser.close();
await local.close();
rmSync(folder, { recursive: true });

/** All that the page loads at its start. */
function scriptsOf(page: string): string[] {
  const found = new Set<string>();
  const follow = (file: string, pattern: RegExp) => {
    for (const [, name = ""] of readFileSync(file, "utf8").matchAll(pattern)) {
      const script = join(pagesDir, "assets", name);
      if (found.has(script)) continue;
      found.add(script);
      follow(script, /(?:from|import)\s*["']\.\/([^"']+\.js)["']/g);
    }
  };
  follow(join(pagesDir, page), /"\/assets\/([^"]+\.js)"/g);
  return [...found];
}
