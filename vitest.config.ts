import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./tests/chromium.ts";

const excluded = ["**/node_modules/**", "**/dist/**"];

/**
 * Three kinds of tests: plain files in Node.js, `*.browser.test.ts` in Chromium, and the journeys of tests/,
 * which drive whole screens served by the local cloud.
 */
export default defineConfig({
  test: {
    reporters: ["default", "./tests/count-reporter.ts"],
    projects: [
      {
        test: {
          name: "plain",
          include: ["{src,local,bench}/**/*.test.ts", "tests/shop/**/*.test.ts"],
          exclude: [...excluded, "**/*.browser.test.ts"],
          testTimeout: 20_000,
        },
      },
      {
        // named here, as one that is found while tests run reloads the page under them
        optimizeDeps: {
          include: [
            ...["app", "app-check", "auth", "firestore", "functions", "storage"].map(
              (part) => `firebase/${part}`,
            ),
            ...["guard", "keyed", "live", "repeat"].map((name) => `lit-html/directives/${name}.js`),
            "lit-html",
          ],
        },
        test: {
          name: "browser",
          include: ["{src,local}/**/*.browser.test.ts"],
          exclude: excluded,
          globalSetup: "./tests/local-cloud.ts",
          testTimeout: 30_000,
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
          name: "journeys",
          include: ["tests/*.test.ts"],
          exclude: excluded,
          testTimeout: 90_000,
          hookTimeout: 90_000,
        },
      },
    ],
  },
});
