/**
 * The local cloud for tests, on a free port and in a temporary folder.
 *
 * A journey starts its own, which serves the built pages (`npx vite build` first):
 *
 *   const cloud = await startTestCloud();
 *   const { email, password, branch } = await addRestaurant(cloud.database);
 *   await page.goto(`${cloud.address}/zuriz-ivere.html`);
 *   cloud.switches.set({ connection: "silent" });   // {} makes everything work again
 *   await cloud.close();
 *
 * Tests in the browser (`*.browser.test.ts`) run side by side, so `signInForTest()` of
 * src/services/cloud/test-cloud.ts gives each file a cloud of its own, with a restaurant that it is signed in to.
 */
import { cp, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import type { TestProject } from "vitest/node";
import { addAccount } from "../local/auth/accounts";
import type { Database, Fields } from "../local/database/types";
import { saveEmployee } from "../local/functions/employees";
import { deleteOrderByPin } from "../local/functions/orders/delete-order";
import { type Service, sendJson } from "../local/http";
import { type LocalOptions, type RunningLocal, startLocal } from "../local/server/start";
import { randomText } from "../src/base/ids";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";

/** Its database can begin as a copy of the one in a folder. */
export async function startTestCloud(
  options: Partial<LocalOptions> = {},
  filledWith?: string,
): Promise<RunningLocal> {
  const dataDir = options.dataDir ?? (await mkdtemp(join(tmpdir(), "local-cloud-")));
  if (filledWith) await cp(filledWith, join(dataDir, "database"), { recursive: true });
  const cloud = await startLocal({
    dataDir,
    pagesDir: PAGES,
    switches: true,
    ...options,
  });
  return {
    ...cloud,
    async close() {
      await cloud.close();
      // a folder that the test has given is the test's own
      if (!options.dataDir) await rm(dataDir, { recursive: true, force: true });
    },
  };
}

const PAGES = resolve(import.meta.dirname, "../dist/pages");

/**
 * A folder of pages, for `pagesDir`, that each have what a module of this folder exports as `window.device`. They can
 * stand beside the real ones.
 */
export async function buildTestPages(
  module: string,
  names = ["index"],
  { besideScreens = false } = {},
): Promise<string> {
  const pagesDir = await mkdtemp(join(tmpdir(), "pages-"));
  const lib = { entry: resolve(import.meta.dirname, module), formats: ["es" as const], fileName: "device" };
  await build({ configFile: false, publicDir: false, logLevel: "error", build: { outDir: pagesDir, lib } });
  const page = `<script type="application/json" id="settings"></script>
    <script type="module">window.device = await import("/device.js");</script>`;
  if (besideScreens) await cp(PAGES, pagesDir, { recursive: true });
  for (const name of names) await writeFile(join(pagesDir, `${name}.html`), page);
  return pagesDir;
}

/** Fields of the restaurant's record can be replaced, as for a manager. */
export async function addRestaurant(database: Database, record: Fields = {}): Promise<TestRestaurant> {
  const name = randomText(8);
  const restaurant = {
    uid: `owner_${name}`,
    email: `${name}@example.com`,
    password: `password of ${name}`,
    branch: `BRANCH_${name.toUpperCase()}`,
    bossPin: "4711",
  };
  const { branch, bossPin } = restaurant;
  const own = { name, branchCode: branch, branchCodes: [branch], ...record };
  await addAccount(database, { ...restaurant, restaurant: own });
  await database.transaction((transaction) => {
    transaction.set(`branches/${branch}`, { systemType: "m2" });
    transaction.set(`branches/${branch}/settings/config`, { taxRate: 8 });
  });
  await saveEmployee(database, branch, { name: "Boss", roleId: "boss", pin: bossPin, isActive: true });
  return restaurant;
}

/** As somebody does in the reports. Without a trace an order goes only when an older copy of the data is put back. */
export function deleteOrder(
  { database, settings }: Pick<RunningLocal, "database" | "settings">,
  { branch, bossPin: pin }: Pick<TestRestaurant, "branch" | "bossPin">,
  orderId: string,
) {
  const caller = { uid: "owner", email: "", claims: {}, branches: [branch] };
  return deleteOrderByPin(
    { orderId, branchCode: branch, pin },
    { database, settings, caller, now: Date.now },
  );
}

/** Writes fields that only the cloud's functions may, like those of a voided order. */
const marks = (database: () => Database): Service => ({
  name: "marks for tests",
  takes: ({ request, url }) => request.method === "POST" && url.pathname === "/test/marks",
  async answer({ response, text }) {
    const { path, fields } = JSON.parse(await text()) as { path: string; fields: Fields };
    await database().transaction((transaction) => transaction.merge(path, fields));
    sendJson(response, 200, {});
  },
});

/** Runs before the tests in the browser, and tells them by `inject("clouds")` where they get a cloud. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const clouds: RunningLocal[] = [];
  // the test runner serves these pages
  const pageHosts = ["localhost"];
  const newCloud: Service = {
    name: "clouds for tests",
    takes: ({ request, url }) => request.method === "POST" && url.pathname === "/test/clouds",
    async answer({ response }) {
      const cloud: RunningLocal = await startTestCloud({
        pageHosts,
        services: [marks(() => cloud.database)],
      });
      clouds.push(cloud);
      const { address, pageSettings: settings } = cloud;
      sendJson(response, 200, { ...(await addRestaurant(cloud.database)), address, settings });
    },
  };
  const first = await startTestCloud({ services: [newCloud], pageHosts });
  clouds.push(first);
  project.provide("clouds", `${first.address}/test/clouds`);
  return async () => {
    for (const cloud of clouds) await cloud.close();
  };
}
