/** A large menu on its way to a platform, for bench/uber-menu.ts. */

import { delay } from "../src/base/wait";
import { prepareUberMenu } from "../src/services/channels/uber-menu";
import { getCloud } from "../src/services/cloud/client";
import type { Figures } from "./page";
import { largeMenu } from "./uber-menu-data-page";

export async function measure(): Promise<Figures> {
  const settings = document.createElement("script");
  settings.type = "application/json";
  settings.id = "settings";
  settings.textContent = JSON.stringify({
    firebase: { apiKey: "bench", appId: "bench", projectId: "bench" },
    localCloud: { ports: {} },
  });
  document.head.append(settings);

  const documents = largeMenu();
  // a screen is connected long before
  getCloud();
  await delay(1_000);

  // what a tap has to wait for at most; a timer that comes again leaves the page its pauses
  let longest = 0;
  let due = performance.now() + 10;
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - due);
    due = performance.now() + 10;
  }, 10);

  const view = { viewId: "main", systemType: "m2" };
  const runs: Record<"building" | "whileBuilding" | "comparing" | "whileComparing", number>[] = [];
  for (let run = 0; run < 5; run++) {
    const start = performance.now();
    longest = 0;
    const menu = await prepareUberMenu(documents, view, { branchCode: "B", storeId: "S" });
    const [built, whileBuilding] = [performance.now(), longest];
    longest = 0;
    const { hasChanges, unchangedCount } = await menu.compare();
    const comparing = performance.now() - built;
    menu.close();
    runs.push({ building: built - start, whileBuilding, comparing, whileComparing: longest });
    if (hasChanges || unchangedCount === 0) throw new Error("The same menu differs.");
  }
  clearInterval(timer);
  // other programs only add to it
  const least = (name: keyof (typeof runs)[0]) => Math.min(...runs.map((run) => run[name]));
  return {
    "built after": least("building"),
    "compared after": least("comparing"),
    "the longest wait of a tap while it is built": least("whileBuilding"),
    "the longest wait of a tap while it is compared": least("whileComparing"),
  };
}
