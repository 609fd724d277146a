import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { openDemoTill, spreadOf } from "./page";

/**
 * What a device waits for when the shell starts: at most 350 KB of compressed script, and a board of 500 orders within
 * a second when the cloud does not answer.
 */

const till = await openDemoTill({ ordersToday: 500 });
const { page, local, pagesDir } = till;
const pages = readdirSync(pagesDir).filter((file) => file.endsWith(".html"));
const scripts = new Map(pages.map((file) => [file, scriptsOf(file)]));
const sizeOf = (some: string[]) =>
  Math.round(some.reduce((sum, script) => sum + gzipSync(readFileSync(script)).length, 0) / 1_024);
for (const [file, all] of scripts) {
  const others = new Set([...scripts].flatMap(([other, theirs]) => (other === file ? [] : theirs)));
  const own = sizeOf(all.filter((script) => !others.has(script)));
  console.log(`compressed script of ${file}: ${sizeOf(all)} KB, ${own} KB of it for this page alone`);
}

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
console.log(`the board without an answer of the cloud: ${spreadOf(times)}`);

await till.close();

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
