import { signInWithEmailAndPassword } from "firebase/auth";
import { inject } from "vitest";
import type { Settings } from "../platform/settings";
import { type Cloud, getCloud } from "./client";
import type { TestRestaurant } from "./test-restaurant";

export interface SignedInForTest extends TestRestaurant {
  cloud: Cloud;
  /** Of the local cloud, which no other test file uses. */
  address: string;
  /** What goes wrong in it from now on; `{}` makes everything work again. */
  setFaults(faults: object): Promise<unknown>;
  /** What only the cloud's functions write into an order: that it was voided, split or merged. */
  markOrder(id: string, fields: object): Promise<unknown>;
}

/**
 * Signs this test file in to a cloud and a restaurant of its own. Called once, before anything else asks for the cloud.
 * Screens that keep a copy of the database connect by another `start`.
 */
export async function signInForTest(start = getCloud): Promise<SignedInForTest> {
  const answer = await fetch(inject("clouds"), { method: "POST" });
  const { address, settings, ...restaurant } = (await answer.json()) as TestRestaurant & {
    address: string;
    settings: Settings;
  };
  const element = document.createElement("script");
  element.type = "application/json";
  element.id = "settings";
  element.textContent = JSON.stringify({ ...settings, localCloud: { ...settings.localCloud, address } });
  document.head.append(element);
  const cloud = start();
  await signInWithEmailAndPassword(cloud.auth, restaurant.email, restaurant.password);
  const setFaults = (faults: object) =>
    fetch(`${address}/switches`, { method: "POST", body: JSON.stringify(faults) });
  const markOrder = (id: string, fields: object) => {
    const path = `branches/${restaurant.branch}/orders/${id}`;
    return fetch(`${address}/test/marks`, { method: "POST", body: JSON.stringify({ path, fields }) });
  };
  return { ...restaurant, cloud, address, setFaults, markOrder };
}

/**
 * Another window of this device: they share the copy of the cloud's data. It runs `code`, with the database and the path of
 * its branch, and this answers what the code says.
 */
export async function openOtherWindow(branch: string, code: string): Promise<unknown[]> {
  const heard: unknown[] = [];
  const frame = document.createElement("iframe");
  addEventListener("message", ({ data, source }) => source === frame.contentWindow && heard.push(data));
  frame.srcdoc = `${document.getElementById("settings")!.outerHTML}
    <script type="module">
      import * as kit from "/src/services/cloud/test-window.ts";
      // the test runner has this in its own window only
      globalThis.__vitest_browser_runner__ = { wrapDynamicImport: (load) => load() };
      const { auth, database } = kit.startOfflineCloud();
      const branch = "branches/${branch}";
      const say = (text) => parent.postMessage(text, "*");
      await auth.authStateReady();
      ${code}
    </script>`;
  document.body.append(frame);
  return heard;
}
