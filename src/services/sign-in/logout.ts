import { signOut } from "firebase/auth";
import { clearIndexedDbPersistence, terminate } from "firebase/firestore";
import { keysWith, readText, remove, withLock, writeText } from "../../base/store";
import { messageOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { askSecret, showMessage } from "../../ui/overlays/dialog";
import { showToast } from "../../ui/overlays/toast";
import { startPageAnew } from "../../ui/overlays/unsaved";
import { forgetCarts } from "../cart/cart";
import { areWritesSaved } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { hasUnsentWrites } from "../cloud/copy";
import { clearDeviceId, forgetDeviceSecrets, noteFormerDevice } from "../devices/binding";
import { noteLoggedOut } from "../devices/heartbeat";
import { getPageLockedDeviceType } from "../devices/rules/page-types";
import { forgetLentDevice } from "../devices/settings-device";
import {
  findRestaurantContext,
  forgetAccount,
  forgetChosenRestaurant,
  isStoredForOther,
} from "../identity/context";
import { forgetCopiedCards } from "../menu/copied-cards";
import { forgetCustomerInfoDrafts } from "../orders/customer-draft";
import { forgetTodayOrders } from "../orders/today";
import { endPaymentTests } from "../payments/card/test-mode";
import { forgetRecordedPayouts } from "../payments/payouts";
import { forgetDevicePins } from "../permissions/device-pins";
import { findFirstPinHelp } from "../permissions/first-pin";
import { approvalOf, verifyEmployeePinCloud } from "../permissions/pin-check";
import { isUnchecked } from "../permissions/rules/guesses";
import { forgetEmployeeSessions } from "../permissions/session";
import { closeRestaurant } from "./manager-session";

/** Other applications of the restaurant keep these on the same device. */
const LEFT_BY_OTHERS = ["ps:v2:today-", "ps:localDeletedOrders:", "devicePin", "securityPin"];

/** From a logout, or a change of the account without one, until the next sign-in: the database's copy belongs to nobody here. */
const COPY_LEFT = "ps:databaseCopyLeft";
const BY_LOGOUT = "1";
const BY_CHANGE = "2";

/** Only a shell has one from its start. */
const loadLedger = () => import("../ledger/op-log");

let isLeaving = false;

/** The sign-out under way ends with a new start of the screen, so nothing else has to answer it. */
export function isLoggingOut(): boolean {
  return isLeaving;
}

/**
 * Signs the restaurant out of this device and takes away what the device holds of it. Orders and payments that
 * are still to be sent stay, and wait for the same account.
 */
export async function handleLogout({ keepsDevice = false } = {}): Promise<void> {
  if (isLeaving) return;
  isLeaving = true;
  const { auth } = getCloud();
  const slow = setTimeout(() => showToast("Logging out…", "info", { ttlMs: 10 * SECOND }), SECOND / 2);
  try {
    // without it nobody is signed out, as the ledger would stay behind
    const { forgetLedger } = await loadLedger();
    // the database's own copy goes only when nothing waits in it
    const [isSaved] = await Promise.all([areWritesSaved(), noteLoggedOut()]);
    // after that the cloud takes nothing from this sign-in
    await closeRestaurant();
    await signOut(auth);
    forgetAccountOnDevice({ keepsDevice });
    // also where the cloud has only been slow to say that it has all: a later start finds nothing that waits
    writeText(COPY_LEFT, BY_LOGOUT);
    await Promise.allSettled([forgetTodayOrders(), forgetLedger(), isSaved && forgetDatabaseCopy()]);
    startPageAnew();
  } catch (error) {
    isLeaving = false;
    clearTimeout(slow);
    console.error("[AUTH] Logout error:", error);
    await showMessage(`You are still signed in: ${messageOf(error)}`);
  }
}

/**
 * When somebody else signs in, without a sign-out in between. To be waited for before this window uses the database, as its
 * copy can only go before that: where another window was the first to notice, it has left that to this one.
 */
export async function forgetFormerAccount(uid: string): Promise<void> {
  if (isStoredForOther(uid)) {
    forgetAccountOnDevice({ keepsDevice: false });
    writeText(COPY_LEFT, BY_CHANGE);
    const ledger = loadLedger().then(({ forgetLedger }) => forgetLedger());
    await Promise.all([forgetTodayOrders(), ledger, forgetCopiedCards()]).catch((error) =>
      console.error("[AUTH] Orders or copied cards not taken from the device:", error),
    );
  }
  if (readText(COPY_LEFT) === BY_CHANGE) await forgetLeftDatabaseCopy();
}

function forgetAccountOnDevice({ keepsDevice }: { keepsDevice: boolean }): void {
  forgetAccount();
  forgetChosenRestaurant();
  if (keepsDevice) noteFormerDevice();
  else clearDeviceId();
  forgetDeviceSecrets();
  // the next restaurant's guests would pay nobody
  endPaymentTests();
  forgetLentDevice();
  forgetDevicePins();
  forgetEmployeeSessions();
  forgetCustomerInfoDrafts();
  forgetCarts();
  forgetRecordedPayouts();
  for (const key of LEFT_BY_OTHERS.flatMap(keysWith)) remove(key);
}

async function forgetDatabaseCopy(): Promise<void> {
  const { database } = getCloud();
  await terminate(database);
  // another window that holds on to it would keep this one waiting
  await withLimit(clearIndexedDbPersistence(database), 3 * SECOND);
}

/**
 * A frame of another window that was still loading during the logout makes the copy anew. So each window takes it away
 * once more when it starts with nobody signed in, before it uses the database itself.
 */
export async function forgetLeftDatabaseCopy(): Promise<void> {
  if (readText(COPY_LEFT) === undefined) return;
  const forget = async () => {
    // another window may have done it meanwhile, and be using its new copy
    const left = readText(COPY_LEFT);
    if (left === undefined || (await withLimit(hasUnsentWrites(), 3 * SECOND))) return;
    // one that holds on to the copy would keep this one waiting
    await withLimit(clearIndexedDbPersistence(getCloud().database), 3 * SECOND);
    if (left === BY_CHANGE) remove(COPY_LEFT);
  };
  await withLock("databaseCopy", forget).catch((error) =>
    console.warn("[AUTH] The copy of the former account stays until the next start:", error),
  );
}

/** Whoever has signed in has a copy of their own. */
export function keepDatabaseCopy(): void {
  remove(COPY_LEFT);
}

/** Asks for the PIN of somebody who may end the sign-in. The kitchen's staff leaves without one. */
export async function requireAdminPinForLogout(): Promise<boolean> {
  if (getPageLockedDeviceType() === "kitchen") return true;
  if (!findRestaurantContext()) {
    await showMessage("Branch context missing. Logout requires admin PIN.");
    return false;
  }
  const pin = await askSecret({
    title: "Logout",
    message: "Enter admin PIN to logout:",
    emptyText: "Enter PIN.",
    help: findFirstPinHelp(),
    keypad: true,
    work: checkPin,
  });
  return pin !== undefined;
}

async function checkPin(pin: string): Promise<string | undefined> {
  const request = { pin, requiredPermissionKey: "logout", action: "logout", reason: "Logout" } as const;
  try {
    const answer = await verifyEmployeePinCloud(request);
    if (approvalOf(answer, request)) return undefined;
    return isUnchecked(answer.error) ? answer.error : "This PIN is not authorized to logout.";
  } catch (error) {
    return `Could not verify admin PIN: ${messageOf(error)}`;
  }
}
