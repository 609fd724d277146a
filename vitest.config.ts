import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./tests/chromium.ts";
import { LongestFirst } from "./tests/longest-first.ts";
import { PATIENCE } from "./tests/patience.ts";

/**
 * Tests run at a restaurant's noon, wherever the machine stands: after midnight an order of an hour ago is one of yesterday, and
 * before it one for later is one of tomorrow.
 */
const hoursToNoon = 12 - new Date().getUTCHours();
process.env.TZ = `Etc/GMT${hoursToNoon > 0 ? "-" : "+"}${Math.abs(hoursToNoon)}`;

/** The gate must not refuse what a stalled machine has slowed. Everywhere else a failure shows at once. */
const retry = process.env.CI ? 1 : 0;

const shared = {
  exclude: ["**/node_modules/**", "**/dist/**"],
  // a busy machine takes longer than the runner's own second; what is there is found at once all the same
  expect: { poll: { timeout: 15_000 } },
  hookTimeout: 90_000,
};

/**
 * Three kinds of tests: plain files in Node.js, `*.browser.test.ts` in Chromium, and the journeys of tests/,
 * which drive whole screens served by the local cloud.
 */
export default defineConfig({
  test: {
    reporters: ["dot", "./tests/count-reporter.ts"],
    // what a module says to the console is worth reading when its test fails
    silent: "passed-only",
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          ...shared,
          name: "plain",
          include: ["{src,local,bench}/**/*.test.ts", "tests/shop/**/*.test.ts"],
          exclude: [...shared.exclude, "**/*.browser.test.ts"],
          // loading all modules anew for each file was a third of the work
          isolate: false,
          setupFiles: "./tests/real-world.ts",
          testTimeout: 90_000,
        },
      },
      {
        // named here, as one that is found while tests run reloads the page under them
        optimizeDeps: {
          include: [
            ...["app", "app-check", "auth", "firestore", "firestore/lite", "functions", "storage"].map(
              (part) => `firebase/${part}`,
            ),
            ...["guard", "keyed", "live", "repeat"].map((name) => `lit-html/directives/${name}.js`),
            "lit-html",
            // a copy of its own would not be the one that signs in
            "@firebase/auth/internal",
          ],
        },
        test: {
          ...shared,
          name: "browser",
          include: ["{src,local}/**/*.browser.test.ts"],
          globalSetup: "./tests/local-cloud.ts",
          setupFiles: "./tests/new-device.ts",
          testTimeout: 90_000,
          retry,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: findChromium(), args: ["--disable-quic"] },
            }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      {
        test: {
          ...shared,
          name: "journeys",
          include: ["tests/*.test.ts"],
          globalSetup: "./tests/demo-restaurant.ts",
          // each drives whole browsers and a cloud of its own, which keeps one processor busy: more at once, and people's
          // time limits run out
          maxWorkers: "100%",
          // loading the cloud anew for each file took an eighth of all work; each starts one of its own all the same
          isolate: false,
          retry,
          sequence: { groupOrder: 1 },
          expect: { poll: { timeout: PATIENCE } },
          // the longer: a wait that ends first says what for
          hookTimeout: 300_000,
          testTimeout: 300_000,
        },
      },
    ],
  },
});
