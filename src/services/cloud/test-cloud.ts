import { signInWithEmailAndPassword } from "firebase/auth";
import { inject } from "vitest";
import { type Cloud, getCloud } from "./client";
import type { Settings } from "./settings";
import type { TestRestaurant } from "./test-restaurant";

export interface SignedInForTest extends TestRestaurant {
  cloud: Cloud;
  /** Of the local cloud; a POST to its /switches makes it fail. */
  address: string;
}

/**
 * Signs this test file in with a restaurant of its own. Called once, before anything else asks for the cloud.
 * Screens that keep a copy of the database connect by another `start`.
 */
export async function signInForTest(start = getCloud): Promise<SignedInForTest> {
  const address = inject("cloud");
  const answer = await fetch(`${address}/test/restaurants`, { method: "POST" });
  const { settings, ...restaurant } = (await answer.json()) as TestRestaurant & { settings: Settings };
  const element = document.createElement("script");
  element.type = "application/json";
  element.id = "settings";
  element.textContent = JSON.stringify({ ...settings, localCloud: { ...settings.localCloud, address } });
  document.head.append(element);
  const cloud = start();
  await signInWithEmailAndPassword(cloud.auth, restaurant.email, restaurant.password);
  return { ...restaurant, cloud, address };
}
