/**
 * A menu of 2,000 dishes with 12 options each is translated for a delivery platform and compared with what the store has, on
 * a slow till. Somebody may be tapping meanwhile: no step holds the page up for more than 16 ms.
 */
import { buildUberMenuPayloadFromViewState } from "../src/services/channels/rules/uber/from-cards";
import { viewMenuOf } from "../src/services/channels/rules/uber/view-menu";
import { measureInPage } from "./page";
import { largeMenu } from "./uber-menu-data-page";

const view = { viewId: "main", systemType: "m2" };
const { payload: menu } = buildUberMenuPayloadFromViewState(viewMenuOf(largeMenu(), view));
const body = JSON.stringify({ result: { menu } });
console.log(`menu for a platform, as text: ${(body.length / 1024 / 1024).toFixed(1)} MB`);
await measureInPage("uber-menu-page.ts", "menu for a platform", {
  slowedBy: 4,
  answers: { uberGetMenu: body },
});
