import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { extname, join, resolve } from "node:path";
import type { CDPSession, Page } from "playwright";
import { build, type Rolldown } from "vite";
import { PASSWORD } from "../local/demo/accounts";
import { DEVICES, OWNER } from "../local/demo/restaurant";
import { seedDemo } from "../local/demo/seed";
import { type RunningLocal, startLocal } from "../local/server/start";
import { logIn, openBrowser } from "../tests/browser";

/** Numbers are milliseconds. */
export type Figures = Record<string, number | string>;

interface Measurement {
  /** A counter's processor is about four times slower than a developer's: this makes one so. */
  slowedBy?: number;
  /** The same code can take 11 ms in one start of a browser and 19 in the next: then the middle of so many counts. */
  starts?: number;
  /** Those of cloud functions, by their names. */
  answers?: Record<string, string>;
}

const TYPES: Record<string, string> = { "": "text/html", ".js": "text/javascript", ".css": "text/css" };

/** Runs `measure` of a file of this folder in the browser, where storage is the real one, and prints its figures. */
export async function measureInPage(
  file: string,
  subject: string,
  { starts = 1, ...measurement }: Measurement = {},
): Promise<void> {
  const lib = { entry: resolve("bench", file), formats: ["es" as const], fileName: "bench" };
  const built = await build({
    configFile: false,
    logLevel: "error",
    build: { write: false, lib, rolldownOptions: { output: { codeSplitting: false } } },
  });
  const files = new Map(
    (built as Rolldown.RolldownOutput[])[0]!.output.map((part) => [
      `/${part.fileName}`,
      part.type === "chunk" ? part.code : String(part.source),
    ]),
  );
  const styles = [...files.keys()].filter((path) => path.endsWith(".css"));
  files.set(
    "/",
    `<!doctype html>${styles.map((path) => `<link rel="stylesheet" href="${path}" />`).join("")}`,
  );
  const figures: Figures[] = [];
  while (figures.length < starts) figures.push(await measureOnce(files, measurement));
  for (const [name, figure] of Object.entries(figures[0]!)) {
    const times = figures.map((each) => Number(each[name])).sort((one, other) => one - other);
    const text = typeof figure === "number" ? `${times[starts >> 1]!.toFixed(2)} ms` : figure;
    console.log(`${subject}, ${name}: ${text}`);
  }
}

async function measureOnce(
  files: ReadonlyMap<string, string>,
  { slowedBy = 1, answers = {} }: Measurement,
): Promise<Figures> {
  const browser = await openBrowser();
  try {
    const page = await browser.newPage();
    await page.route("http://localhost/**", (route) => {
      const { pathname } = new URL(route.request().url());
      const file = files.get(pathname);
      const answer = answers[pathname.split("/").at(-1)!];
      if (file !== undefined) return route.fulfill({ contentType: TYPES[extname(pathname)]!, body: file });
      if (answer !== undefined) return route.fulfill({ contentType: "application/json", body: answer });
      return route.fulfill({ contentType: "text/html", body: "" });
    });
    await page.goto("http://localhost/");
    const devtools = await page.context().newCDPSession(page);
    await devtools.send("Emulation.setCPUThrottlingRate", { rate: slowedBy });
    // as text, which no bundler rewrites
    return await page.evaluate<Figures>(`import("/bench.js").then((bench) => bench.measure())`);
  } finally {
    await browser.close();
  }
}

/** The time in the middle and the slowest one. */
export function spreadOf(times: readonly number[]): string {
  const sorted = times.toSorted((one, other) => one - other);
  return `${sorted[sorted.length >> 1]!.toFixed(0)} ms, slowest ${sorted.at(-1)!.toFixed(0)} ms`;
}

/** A counter of the demo restaurant at its board, with today's pages. */
export interface DemoTill {
  page: Page;
  devtools: CDPSession;
  local: RunningLocal;
  pagesDir: string;
  close(): Promise<void>;
}

export async function openDemoTill({
  ordersToday,
  isReadable = false,
  now = Date.now,
}: {
  ordersToday?: number;
  /** The cloud's clock. */
  now?: () => number;
  /** For a profile, which names functions as the pages do. */
  isReadable?: boolean;
} = {}): Promise<DemoTill> {
  const folder = mkdtempSync(join(tmpdir(), "bench-"));
  const pagesDir = join(folder, "pages");
  await build({
    configFile: resolve("vite.config.ts"),
    logLevel: "error",
    build: { outDir: pagesDir, minify: !isReadable },
  });
  const local = await startLocal({
    dataDir: join(folder, "data"),
    pagesDir,
    now,
    fill: (database) => seedDemo({ database, now: now(), ordersToday }),
  });
  const browser = await openBrowser();
  const context = await browser.newContext({ viewport: { width: 1920, height: 1080 } });
  const page = await context.newPage();
  const devtools = await page.context().newCDPSession(page);
  await page.goto(`${local.address}/zuriz-ivere.html`);
  await logIn(page, { email: OWNER.email, password: PASSWORD });
  await page.getByRole("button", { name: DEVICES[0]!.name }).click();
  // some of a day's orders are no cards of their own
  await page
    .getByRole("option")
    .nth(Math.floor((ordersToday ?? 0) * 0.8))
    .waitFor();
  return {
    page,
    devtools,
    local,
    pagesDir,
    async close() {
      await browser.close();
      await local.close();
      rmSync(folder, { recursive: true });
    },
  };
}

/** The menu editor's, with one of the branch's views. */
export async function openAdminMode(page: Page, view: string): Promise<void> {
  await page.locator("#adminToggle").click();
  await page.locator("#viewSelect").selectOption(view);
}
