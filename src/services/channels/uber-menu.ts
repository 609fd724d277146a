import { currentTime } from "../../base/clock";
import { readNumber } from "../../base/money";
import { pause } from "../../base/pause";
import { MINUTE, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { addressOfFunction, NO_ANSWER } from "../cloud/client";
import type { FunctionName } from "../cloud/rules/functions";
import { readMenu } from "../menu/branch-menus";
import { quickMenuMetaPathFor, readDocument } from "../menu/documents";
import type { Place } from "../menu/place";
import type { MenuDocument } from "../menu/rules/stock/stock-list";
import { PLATFORM_LIMIT } from "./functions";
import type { UberMenuSyncPlan } from "./rules/uber/compare";
import type { Unsaid } from "./rules/uber/from-cards";
import type { ViewMenu } from "./rules/uber/pages";
import type { UberStep } from "./uber-worker";

/** A view's menu on its way to a store at the platform. The menu itself stays in a worker. */
export interface UberPublication {
  items: number;
  categories: number;
  groups: number;
  /** What the platform's form has no words for. */
  unsaid: Unsaid[];
  /** With what the store has by now. Comes before both ways to send. */
  compare(): Promise<UberDifference>;
  upload(): Promise<{ status?: number; requestId?: string }>;
  /** One of the changed items. */
  update(itemId: string): Promise<{ requestId?: string }>;
  /** Ends the worker. */
  close(): void;
}

export type UberDifference = Omit<UberMenuSyncPlan, "changedItemUpdates"> & {
  changedItemIds: string[];
  requestId?: string;
};

/** Documents that go to the worker at once: packing them is work of the page. */
const PART = 100;

/** Fails when the menu cannot be read whole or has a price that nobody can read. */
export async function prepareUberMenu(
  documents: readonly MenuDocument[],
  view: Pick<ViewMenu, "viewId" | "systemType" | "requiredLevels">,
  store: { branchCode: string; storeId: string },
): Promise<UberPublication> {
  const worker = new Worker(new URL("./uber-worker.ts", import.meta.url), { type: "module" });
  const ask = askWorker(worker);
  const callOf = async (name: FunctionName, limitMs = PLATFORM_LIMIT) => {
    return { ...(await addressOfFunction(name)), request: store, limitMs };
  };
  try {
    for (let at = 0; at < documents.length; at += PART) {
      await pause();
      await ask({ does: "take", documents: documents.slice(at, at + PART) });
    }
    const built = await ask<Pick<UberPublication, "items" | "categories" | "groups" | "unsaid">>({
      does: "build",
      view,
    });
    return {
      ...built,
      compare: async () => ask({ does: "compare", call: await callOf("uberGetMenu") }),
      upload: async () => ask({ does: "upload", call: await callOf("uberUploadMenu") }),
      update: async (itemId) => {
        // one dish is quick, and those after it wait for the answer
        const call = await callOf("uberUpdateMenuItem", MINUTE);
        return ask({ does: "update", call, itemId });
      },
      close: () => worker.terminate(),
    };
  } catch (error) {
    worker.terminate();
    throw error;
  }
}

interface Answer {
  number: number;
  result?: unknown;
  error?: { message: string; details?: unknown };
}

function askWorker(worker: Worker): <Result>(step: UberStep) => Promise<Result> {
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();
  let last = 0;
  worker.addEventListener("message", ({ data: { number, result, error } }: MessageEvent<Answer>) => {
    const { resolve, reject } = waiting.get(number)!;
    waiting.delete(number);
    if (error) reject(Object.assign(new Error(error.message), { details: error.details }));
    else resolve(result);
  });
  // its script could not be loaded
  worker.addEventListener("error", () => {
    for (const { reject } of waiting.values()) reject(new Error(NO_ANSWER));
  });
  return (step) =>
    new Promise((resolve, reject) => {
      waiting.set(++last, { resolve: resolve as (result: unknown) => void, reject });
      worker.postMessage({ number: last, step });
    });
}

/** All documents of a view's menu. Half of an import would take dishes out of the store, so its end is waited for. */
export async function readSettledMenu(place: Place): Promise<MenuDocument[]> {
  const readState = async () => {
    const meta = (await readDocument(quickMenuMetaPathFor(place))).data();
    const isChanging = (readNumber(meta?.changingUntilMs) ?? 0) > currentTime();
    return { version: readNumber(meta?.menuVersion), isChanging };
  };
  for (;;) {
    const before = await readState();
    const documents = before.isChanging ? [] : await readMenu(place.branch, { id: place.viewId });
    const after = await readState();
    if (!before.isChanging && !after.isChanging && before.version === after.version) return documents;
    await delay(SECOND);
  }
}
