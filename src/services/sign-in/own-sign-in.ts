import {
  inMemoryPersistence,
  onAuthStateChanged,
  setPersistence,
  signInWithEmailAndPassword,
  signOut,
  type User,
} from "firebase/auth";
import { textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { pageState } from "../../ui/content/page-state";
import { askConfirm, showMessage } from "../../ui/overlays/dialog";
import { mayDiscardAll, startPageAnew } from "../../ui/overlays/unsaved";
import { listWaitingLines } from "../cart/cart";
import { getCloud } from "../cloud/client";
import { isLikelyTransientNetworkError } from "../cloud/rules/connection";
import {
  cacheDeviceRuntimeBindings,
  getStoredDeviceId,
  isForGuests,
  onDeviceBoundElsewhere,
} from "../devices/binding";
import {
  type Account,
  findAccount,
  getChosenRestaurant,
  isForgotten,
  isSignedOut,
  isVisitOver,
  noteChosenBranch,
  noteSignedOut,
  onRestaurantChosenElsewhere,
  prepareAccount,
  type RestaurantContext,
  saveChosenRestaurant,
  setAccount,
} from "../identity/context";
import {
  getManagerRestaurantsList,
  type ManagerRestaurantEntry,
  type RestaurantRecord,
} from "../identity/rules/restaurant-record";
import { noteBranchOfDrafts } from "../orders/older-drafts";
import { makeRoom } from "../outbox/headroom";
import { isShellDevice, isWebWithoutDevice } from "../platform/place";
import { knownBranchOf } from "./account";
import { type Credentials, persistDesktopCredentials } from "./credentials";
import { FULL, type LoginFailure, loginFailure, RECONNECT } from "./failures";
import {
  forgetFormerAccount,
  forgetLeftDatabaseCopy,
  handleLogout,
  isLoggingOut,
  keepDatabaseCopy,
  requireAdminPinForLogout,
} from "./logout";
import {
  NOT_OPENED,
  openChosenRestaurant,
  openRestaurant,
  setDeviceUpFor,
  takeNextRestaurant,
} from "./manager-session";
import { findNextStep, findStepInto, type NextStep } from "./next-step";
import type { SignInScreen } from "./sign-in";
import { leftWorkText, mayLeaveUnsentWork } from "./unsent-work";
import { branchesView } from "./views/branches";
import { deviceSetupView } from "./views/device-setup";
import type { Exits } from "./views/exits";
import { createGate } from "./views/gate";
import { type LoginView, loginView } from "./views/login";
import { restaurantStrip, restaurantsView } from "./views/restaurants";

/** The kit usually knows by then whether somebody is signed in. */
const LOGIN_AFTER = 1.5 * SECOND;
const CONFIRM_AGAIN_AFTER = 30 * SECOND;

/**
 * Brings the screen to work. A device that worked before starts at once with what it knows, and the cloud confirms
 * it whenever it can; otherwise the person signs in, a manager chooses the restaurant, and the device is set up.
 */
export function startOwnSignIn(screen: SignInScreen): void {
  noteBranchOfDrafts();
  const { logOut, leave } = waysOut(screen);
  const isGuest = screen.device === "registered" && isShellDevice() && isWebWithoutDevice();
  const need = isGuest ? "none" : screen.device;
  const takesOrders = isGuest || screen.takesOrders === true;
  const { auth } = getCloud();
  const gate = createGate(screen.element);
  /** The restaurant that this page is to work for, while the device still works for another one. */
  let next = need === "registered" ? takeNextRestaurant() : "";
  let here: (RestaurantContext & { deviceId: string }) | undefined;
  let isStarted = false;
  let login: LoginView | undefined;
  let nextTry: ReturnType<typeof setTimeout> | undefined;
  let asking: { uid: string; answer: Promise<LoginFailure | undefined> } | undefined;

  /** Answers false when the page has to start anew, for another account, branch or device. */
  function adopt(account: Account): boolean {
    setAccount(account);
    keepDatabaseCopy();
    const { uid, branch } = account;
    if (need === "none") noteChosenBranch(branch, takesOrders);
    const deviceId = need === "registered" ? getStoredDeviceId() : "";
    const isSame =
      here?.uid === uid && here.branch === branch && here.deviceId === deviceId && !isVisitOver();
    if (isStarted && !isSame) startPageAnew();
    here = { uid, branch, deviceId };
    return !isStarted || isSame;
  }

  function enter(account: Account): void {
    const { record } = account;
    // guests would make the screen a counter of another restaurant
    const canSwitch = getManagerRestaurantsList(record).length > 1 && !isForGuests();
    const goBack = () => enter(account);
    // the screen that the device is for has its orders there
    const isElsewhere = need === "none" && getStoredDeviceId() !== "";
    const onSwitch = isElsewhere ? undefined : () => showRestaurants(record, goBack);
    gate.open(canSwitch ? restaurantStrip(record, onSwitch) : undefined);
    if (isStarted) return;
    isStarted = true;
    screen.onSignedIn(here!, logOut);
  }

  function showLogin(failure?: LoginFailure): void {
    gate.show("login", (redraw) => {
      login = loginView({ ...screen.login, notice: leftWorkText() }, logIn, redraw);
      return login;
    });
    login?.fail(failure);
  }

  /** In place of the login, while somebody is signed in but the cloud is slow to say so. */
  function showWaiting(): void {
    gate.show("waiting", () => ({ content: waiting }));
  }

  /** `goBack` leads to the screen that is at work, without asking the cloud. */
  function showRestaurants(record: RestaurantRecord, goBack?: () => void): void {
    const choose = async (restaurant: ManagerRestaurantEntry) => {
      const uid = textOf(restaurant.uid);
      const isOther = uid !== getChosenRestaurant();
      if (goBack && !isOther) goBack();
      else if (isOther && !(await mayLeaveUnsentWork("Switch"))) return;
      else if (!(await openChosenRestaurant(restaurant))) return;
      else if (isOther && need === "registered" && getStoredDeviceId() !== "") setDeviceUpFor(uid);
      else {
        if (isOther && isStarted) next = uid;
        else saveChosenRestaurant(uid);
        await proceedAgain();
      }
    };
    // who has no restaurant left has nobody's PIN either
    const isAtWork = isStarted && getManagerRestaurantsList(record).length > 0;
    gate.show(goBack ? "otherRestaurant" : "restaurant", (redraw) =>
      restaurantsView(record, { choose, logOut: isAtWork ? logOut : leave, goBack }, redraw),
    );
  }

  function setDeviceUp(account: Account): void {
    if (next !== "") prepareAccount(account);
    else if (!adopt(account)) return;
    const bound = async () => {
      next = "";
      await proceedAgain();
    };
    const exits = exitsOf(account, logOut);
    gate.show("device", (redraw) => deviceSetupView({ ...exits, bound }, redraw));
  }

  function showBranches(account: Account): void {
    const choose = (branch: string) => {
      const chosen = { ...account, branch };
      if (adopt(chosen)) enter(chosen);
    };
    // before the first one is chosen there is nobody whose PIN could be asked for
    const exits = exitsOf(account, isStarted ? logOut : leave);
    gate.show("branch", () => branchesView(account.branchCodes, { ...exits, choose }));
  }

  function exitsOf({ record }: Account, logOut: () => void): Exits {
    if (next !== "") return { goBack: goBackToWork };
    const canSwitch = getManagerRestaurantsList(record).length > 1;
    return { logOut, goBack: canSwitch ? () => showRestaurants(record) : undefined };
  }

  /** The other restaurant was not taken up after all, so everything stands as it was. */
  async function goBackToWork(): Promise<void> {
    showWaiting();
    // else the board's first questions to the cloud would be refused
    await withLimit(openRestaurant(getChosenRestaurant()), 3 * SECOND).catch(() => undefined);
    startPageAnew();
  }

  async function logIn(credentials: Credentials): Promise<LoginFailure | undefined> {
    // the kit hears nothing of the cloud on a full device, and would call that a missing connection
    if (!makeRoom()) return FULL;
    try {
      await ready;
      const signingIn = signInWithEmailAndPassword(auth, credentials.email, credentials.password);
      const { user } = await withLimit(signingIn, 10 * SECOND);
      const failure = await proceed(user.uid);
      if (!failure) await persistDesktopCredentials(credentials);
      return failure;
    } catch (error) {
      console.error("[AUTH] Login failed:", error);
      return loginFailure(error);
    }
  }

  /** The form and the kit's report both come here with a new sign-in: they share one answer. */
  function proceed(uid: string): Promise<LoginFailure | undefined> {
    if (asking?.uid !== uid) {
      const answer = askCloud(uid).finally(() => {
        if (asking?.answer === answer) asking = undefined;
      });
      asking = { uid, answer };
    }
    return asking.answer;
  }

  /** After a step: an answer that is already on its way knows nothing of it. */
  async function proceedAgain(): Promise<void> {
    // what comes by itself takes no form away from somebody who types into it
    if (isTyping()) return askAgainLater();
    await asking?.answer;
    const user = auth.currentUser;
    if (user && !isLoggingOut()) await proceed(user.uid);
  }

  const isTyping = () => gate.isShowing("login") && login?.isInUse() === true;

  function askAgainLater(): void {
    clearTimeout(nextTry);
    // while another restaurant is being opened, the question would open this one again
    const isChoosing = () => gate.isShowing("otherRestaurant");
    nextTry = setTimeout(() => (isChoosing() ? askAgainLater() : proceedAgain()), CONFIRM_AGAIN_AFTER);
  }

  async function askCloud(uid: string): Promise<LoginFailure | undefined> {
    await forgetFormerAccount(uid);
    const into = next;
    const step = await (into === ""
      ? findNextStep(uid, need, takesOrders)
      : findStepInto(into, uid, need, takesOrders));
    // the kit hears of another window's logout only after a while
    if (auth.currentUser?.uid !== uid || isLoggingOut() || isForgotten()) return undefined;
    // another restaurant was chosen meanwhile, for which this is no answer
    if (into !== next) return undefined;
    try {
      return take(step);
    } catch (error) {
      return take({ kind: "failed", error });
    }
  }

  function take(step: NextStep): LoginFailure | undefined {
    if (next !== "" && (step.kind === "chooseRestaurant" || step.kind === "failed")) {
      showMessage(NOT_OPENED).then(goBackToWork);
      return undefined;
    }
    if (step.kind === "chooseRestaurant") showRestaurants(step.record);
    if (step.kind === "chooseBranch") showBranches(step.account);
    if (step.kind === "setUpDevice") setDeviceUp(step.account);
    if (step.kind === "work") {
      if (step.device) cacheDeviceRuntimeBindings(step.device);
      // the answer of the start must not take the choice away from somebody who is making it
      if (adopt(step.account) && !gate.isShowing("otherRestaurant")) enter(step.account);
      if (!step.isConfirmed) askAgainLater();
    }
    if (step.kind !== "failed") return undefined;
    const isOffline = isLikelyTransientNetworkError(step.error);
    if (isOffline) askAgainLater();
    const failure = !makeRoom() ? FULL : isOffline ? RECONNECT : loginFailure(step.error);
    showLogin(failure);
    return failure;
  }

  function onReport(user: User | null): void {
    if (isLoggingOut()) return;
    if (user && (!here || here.uid === user.uid)) {
      if (isTyping()) askAgainLater();
      else proceed(user.uid);
      return;
    }
    // what the screen has read of the account goes with the page
    if (here && user) void forgetFormerAccount(user.uid).finally(startPageAnew);
    else if (here && noteSignedOut()) startPageAnew();
    else showLogin();
  }

  const known = screen.freshLogin || isSignedOut() ? undefined : findAccount();
  if (!findAccount()) forgetLeftDatabaseCopy();
  setTimeout(() => {
    if (isStarted || gate.isShowing()) return;
    if (known) showWaiting();
    else showLogin();
  }, LOGIN_AFTER);
  const branch = known && (need === "none" ? knownBranchOf(known, takesOrders) : known.branch);
  if (known && branch && next === "" && (need !== "registered" || getStoredDeviceId() !== "")) {
    const account = { ...known, branch };
    adopt(account);
    enter(account);
  }
  const ready = screen.freshLogin ? startAfresh() : Promise.resolve();
  ready.then(() => onAuthStateChanged(auth, onReport));
  onRestaurantChosenElsewhere(proceedAgain);
  onDeviceBoundElsewhere(proceedAgain);
}

/** The first one asks for the PIN of somebody who may. */
export function waysOut({ device }: SignInScreen): Record<"logOut" | "leave", () => Promise<void>> {
  const leave = async () => {
    const questions = [mayDiscardAll, () => mayLeaveUnsentWork("Log out"), mayEmptyCarts];
    for (const mayLeave of questions) if (!(await mayLeave())) return;
    await handleLogout({ keepsDevice: device === "none" });
  };
  const logOut = async () => {
    if (await requireAdminPinForLogout()) await leave();
  };
  return { logOut, leave };
}

/** A guest may be ordering in another window. */
async function mayEmptyCarts(): Promise<boolean> {
  const names = [...new Set(listWaitingLines().map(({ name, note }) => name || note))];
  if (names.length === 0) return true;
  const dishes = names.length > 3 ? `${names.slice(0, 3).join(", ")}, …` : names.join(", ");
  return askConfirm({
    title: "Log out?",
    message: `An order on this device is not finished and would be lost: ${dishes}.`,
    confirmLabel: "Log out anyway",
    dangerous: true,
  });
}

const waiting = () =>
  pageState({
    state: "loading",
    title: "Signing in…",
    message: "With a slow connection this takes up to a minute.",
  });

async function startAfresh(): Promise<void> {
  const { auth } = getCloud();
  // what is stored stays until it is known who signs in: then it is theirs, or goes as a whole
  noteSignedOut();
  await setPersistence(auth, inMemoryPersistence);
  await signOut(auth);
}
