/** An older application of the restaurant, with a client kit of its own, for tests/technicians.test.ts. */
import firebase from "firebase/compat/app";
import "firebase/compat/auth";
import "firebase/compat/firestore";
import { databaseAddress, pageName } from "../src/services/cloud/local";
import type {} from "../src/services/menu/outside/menu-bundle-cache";
import { readSettings } from "../src/services/platform/settings";

const settings = readSettings();
firebase.initializeApp(settings.firebase);
const here = new URL(location.origin);
const { host, port } = databaseAddress(here, pageName(), settings.localCloud!);
firebase.firestore().useEmulator(host, port);
firebase.auth().useEmulator(here.origin);

const script = document.createElement("script");
script.src = "/shared/menu-bundle-cache.js";
document.head.append(script);
await new Promise((resolve) => script.addEventListener("load", resolve, { once: true }));

export async function signIn(email: string, password: string): Promise<void> {
  await firebase.auth().signInWithEmailAndPassword(email, password);
}

/** How the menu was refreshed, and the price of its tea as the device then has it. */
export async function refresh(path: string): Promise<[reason: string, price: unknown]> {
  const cache = window.MenuBundleCache!;
  const menuDocRef = firebase.firestore().doc(path);
  const { reason, cacheKey } = await cache.refreshMenuBundle({ menuDocRef });
  const { menuData } = cache.readCache(cacheKey) as { menuData?: { cards: { price: number }[] } };
  return [reason, menuData?.cards[0]?.price];
}
