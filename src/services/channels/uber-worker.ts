import { isRecord, messageOf, recordOf } from "../../base/text";
import type { MenuDocument } from "../menu/rules/stock/stock-list";
import { buildUberMenuSyncPlan, type UberMenuSyncPlan } from "./rules/uber/compare";
import { buildUberMenuPayloadFromViewState, refuseUnreadable, type UberMenu } from "./rules/uber/from-cards";
import type { ViewMenu } from "./rules/uber/pages";
import { viewMenuOf } from "./rules/uber/view-menu";

/**
 * Builds, compares and sends a menu beside the page. A large one has tens of megabytes as text: making it alone would hold up
 * taps, so the menu never leaves this worker but for the platform.
 */

/** One step of it. Each but the first needs those before. */
export type UberStep =
  | { does: "take"; documents: readonly MenuDocument[] }
  | { does: "build"; view: Pick<ViewMenu, "viewId" | "systemType" | "requiredLevels"> }
  | { does: "compare"; call: UberCall }
  | { does: "upload"; call: UberCall }
  | { does: "update"; call: UberCall; itemId: string };

interface UberCall {
  address: string;
  headers: Record<string, string>;
  /** What the request says beside the menu. */
  request: object;
  limitMs: number;
}

const documents: MenuDocument[] = [];
let menu: UberMenu | undefined;
let plan: UberMenuSyncPlan | undefined;

async function take(step: UberStep): Promise<unknown> {
  switch (step.does) {
    case "take":
      documents.push(...step.documents);
      return undefined;
    case "build": {
      menu = buildUberMenuPayloadFromViewState(viewMenuOf(documents, step.view));
      refuseUnreadable(menu.unreadable);
      const { items, categories, modifier_groups } = menu.payload;
      return {
        items: items.length,
        categories: categories.length,
        groups: modifier_groups.length,
        unsaid: menu.unsaid,
      };
    }
    case "compare": {
      const { menu: currentMenu, requestId } = recordOf(await call(step.call, {}));
      plan = buildUberMenuSyncPlan({ currentMenu, desiredMenu: menu!.payload });
      const { changedItemUpdates, ...counts } = plan;
      return { ...counts, changedItemIds: changedItemUpdates.map(({ itemId }) => itemId), requestId };
    }
    case "upload":
      return call(step.call, { menuPayload: menu!.payload });
    case "update":
      return call(step.call, plan!.changedItemUpdates.find(({ itemId }) => itemId === step.itemId)!);
  }
}

/** As the kit calls a function. Fails with what the cloud said. */
async function call({ address, headers, request, limitMs }: UberCall, more: object): Promise<unknown> {
  const body = JSON.stringify({ data: { ...request, ...more } });
  const signal = AbortSignal.timeout(limitMs);
  const response = await fetch(address, { method: "POST", headers, body, signal });
  const { result, error }: Record<string, unknown> = recordOf(await response.json());
  if (isRecord(error)) throw error;
  return result;
}

self.addEventListener("message", async ({ data }: MessageEvent<{ number: number; step: UberStep }>) => {
  const { number, step } = data;
  const answer = await take(step).then(
    (result) => ({ number, result }),
    (error) => ({ number, error: { message: messageOf(error), details: recordOf(error).details } }),
  );
  self.postMessage(answer);
});
