import { ifFree, inOneWindow, onStoreChange, remove, writeText } from "../../base/store";
import { messageOf, textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { delay, withLimit } from "../../base/wait";
import { showMessage } from "../../ui/overlays/dialog";
import { startPageAnew } from "../../ui/overlays/unsaved";
import { callFunction, getCloud, NO_ANSWER } from "../cloud/client";
import { findAccount, getChosenRestaurant } from "../identity/context";
import {
  branchCodesOf,
  distinctTexts,
  type ManagerRestaurantEntry,
} from "../identity/rules/restaurant-record";
import { loadRestaurantRecord } from "./account";

/**
 * A manager's sign-in reaches the branches of one restaurant at a time. The cloud writes them into the sign-in's
 * token, which every later request carries.
 */

const TESTS = 6;
const BETWEEN_TESTS = 250;

/** Opens a restaurant that was chosen, and says so when the cloud does not agree. */
export async function openChosenRestaurant(restaurant: ManagerRestaurantEntry): Promise<boolean> {
  if (branchCodesOf(restaurant).length === 0) {
    await showMessage("This restaurant has no branch configured yet. Contact Corvanta support.");
    return false;
  }
  try {
    await openRestaurant(textOf(restaurant.uid));
    return true;
  } catch (error) {
    console.error("[AUTH] Manager session scope failed:", error);
    await showMessage(NOT_OPENED);
    return false;
  }
}

export const NOT_OPENED = "Could not lock session to this restaurant. Try again.";

const NEXT_RESTAURANT = "nextRestaurant";

/**
 * Starts the page anew to set the device up for another restaurant. Until that is done, the device stays with the
 * one that it works for: the next start after this one leads back to it.
 */
export function setDeviceUpFor(restaurantUid: string): void {
  sessionStorage.setItem(NEXT_RESTAURANT, restaurantUid);
  startPageAnew();
}

/** The restaurant that this page was started for; empty for one that just goes on with its work. */
export function takeNextRestaurant(): string {
  const uid = sessionStorage.getItem(NEXT_RESTAURANT) ?? "";
  sessionStorage.removeItem(NEXT_RESTAURANT);
  return uid;
}

/** All windows of the device share the sign-in, and with it the restaurant that was opened last. */
const OPENED = "openedRestaurant";

/** Opens the restaurant's branches to this sign-in. Fails when the cloud refuses or cannot be reached. */
export async function openRestaurant(restaurantUid: string): Promise<void> {
  const opening = callFunction("setManagerSessionScope", { restaurantUid });
  await withLimit(opening, 10 * SECOND, NO_ANSWER);
  await renewToken();
  writeText(OPENED, restaurantUid);
}

/** Held by the window that takes a manager to another restaurant, for as long as it stands there. */
const SETUP = "otherRestaurant";
let endSetup = () => {};

/** Until this page is left, or `leaveSetup()`, no window at work opens its own restaurant again. */
export function enterSetup(): Promise<void> {
  const held = new Promise<void>((resolve) => {
    endSetup = inOneWindow(SETUP, () => {
      resolve();
      return () => {};
    });
  });
  // two windows may stand there, and the second one does not wait until the first one is closed
  return withLimit(held, 5 * SECOND).catch(() => {});
}

export const leaveSetup = (): void => endSetup();

/** Whether one stands there now. */
export async function isSetupOpen(): Promise<boolean> {
  let isOpen = true;
  await ifFree(SETUP, async () => {
    isOpen = false;
  });
  return isOpen;
}

/**
 * For a window at work: once no other one stands at the setup for another restaurant, its own is opened again, and `opened`
 * is called. Until then the cloud refuses what it sends.
 */
export function keepRestaurantOpen(isAtWork: () => boolean, opened: () => void): void {
  let isWaiting = false;
  const openAgain = async () => {
    const restaurant = getChosenRestaurant();
    await openRestaurant(restaurant);
    await ensureManagerSession(restaurant, findAccount()?.branchCodes ?? []);
    opened();
  };
  const wait = () => {
    isWaiting = true;
    const end = inOneWindow(SETUP, () => {
      openAgain()
        .catch((error) => {
          console.warn("[AUTH] This window's restaurant is not open yet:", messageOf(error));
          setTimeout(wait, 10 * SECOND);
        })
        .finally(end);
      isWaiting = false;
      return () => {};
    });
  };
  onStoreChange(OPENED, ({ foreign, value }) => {
    if (foreign && value && value !== getChosenRestaurant() && isAtWork() && !isWaiting) wait();
  });
}

/** Makes sure that these branches, of the restaurant that was chosen, are open. */
export async function ensureManagerSession(restaurantUid: string, branchCodes: string[]): Promise<void> {
  if (await areOpen(branchCodes)) return;
  await openRestaurant(restaurantUid);
  for (let test = 0; test < TESTS; test++) {
    if (await areOpen(branchCodes)) return;
    await renewToken().catch(() => undefined);
    await delay(BETWEEN_TESTS);
  }
  throw new Error("manager-session-scope-not-ready");
}

/** Part of the sign-out, while the account may still ask for it. */
export async function closeRestaurant(): Promise<void> {
  await withLimit(callFunction("clearManagerSessionScope", {}), 3 * SECOND).catch(() => undefined);
  remove(OPENED);
}

async function areOpen(branchCodes: string[]): Promise<boolean> {
  const user = getCloud().auth.currentUser;
  if (!user) return false;
  const { claims } = await withLimit(user.getIdTokenResult(), 10 * SECOND);
  const inToken = textsOf(claims.managerBranchCodes);
  // a cloud that leaves the token alone says it in the record
  const open =
    inToken.length > 0 ? inToken : textsOf((await loadRestaurantRecord(user.uid)).activeSessionBranchCodes);
  return open.length > 0 && branchCodes.every((code) => open.includes(code));
}

async function renewToken(): Promise<void> {
  const renewed = getCloud().auth.currentUser?.getIdToken(true);
  await withLimit(renewed ?? Promise.resolve(""), 10 * SECOND);
}

function textsOf(codes: unknown): string[] {
  return Array.isArray(codes) ? distinctTexts(codes) : [];
}
