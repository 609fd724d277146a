import { resolve } from "node:path";
import { build, type Rolldown } from "vite";
import { openBrowser } from "../tests/browser";

/** Numbers are milliseconds. */
export type Figures = Record<string, number | string>;

/**
 * Runs `measure` of a file of this folder in the browser, where storage is the real one, and prints its figures. A
 * counter's processor is about four times slower than a developer's: `slowedBy` makes this one so.
 */
export async function measureInPage(file: string, subject: string, slowedBy = 1): Promise<void> {
  const lib = { entry: resolve("bench", file), formats: ["es" as const], fileName: "bench" };
  const built = await build({
    configFile: false,
    logLevel: "error",
    build: { write: false, lib, rolldownOptions: { output: { codeSplitting: false } } },
  });
  const script = (built as Rolldown.RolldownOutput[])[0]!.output[0].code;
  const browser = await openBrowser();
  try {
    const page = await browser.newPage();
    await page.route("http://localhost/**", (route) =>
      route.request().url().endsWith(".js")
        ? route.fulfill({ contentType: "text/javascript", body: script })
        : route.fulfill({ contentType: "text/html", body: "" }),
    );
    await page.goto("http://localhost/");
    const devtools = await page.context().newCDPSession(page);
    await devtools.send("Emulation.setCPUThrottlingRate", { rate: slowedBy });
    // as text, which no bundler rewrites
    const figures = await page.evaluate<Figures>(`import("/bench.js").then((bench) => bench.measure())`);
    for (const [name, figure] of Object.entries(figures))
      console.log(`${subject}, ${name}: ${typeof figure === "number" ? `${figure.toFixed(2)} ms` : figure}`);
  } finally {
    await browser.close();
  }
}
