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
import { askConfirm, showMessage } from "../../ui/overlays/dialog";
import { mayDiscardAll, startPageAnew } from "../../ui/overlays/unsaved";
import { listWaitingLines } from "../cart/cart";
import { getCloud } from "../cloud/client";
import { isLikelyTransientNetworkError } from "../cloud/rules/connection";
import { cacheDeviceRuntimeBindings, getStoredDeviceId, onDeviceBoundElsewhere } from "../devices/binding";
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
  saveChosenRestaurant,
  setAccount,
} from "../identity/context";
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
import { type DeviceNeed, findNextStep, findStepInto, type NextStep } from "./next-step";
import type { SignInScreen } from "./screen";
import { afterStep, type Here, type Stage } from "./stage";
import { leftWorkText, mayLeaveUnsentWork } from "./unsent-work";
import { createGate } from "./views/gate";
import { type LoginView, loginView } from "./views/login";
import { stepView, stripBelow, type Taps } from "./views/steps";

/** The kit usually knows by then whether somebody is signed in. */
const LOGIN_AFTER = 1.5 * SECOND;
const CONFIRM_AGAIN_AFTER = 30 * SECOND;

/**
 * Brings the screen to work. A device that worked before starts at once with what it knows, and the cloud confirms
 * it whenever it can; otherwise the person signs in, a manager chooses the restaurant, and the device is set up.
 */
export function startOwnSignIn(screen: SignInScreen): void {
  noteBranchOfDrafts();
  const ways = waysOut(screen);
  const isGuest = screen.device === "registered" && isShellDevice() && isWebWithoutDevice();
  const need = isGuest ? "none" : screen.device;
  const takesOrders = isGuest || screen.takesOrders === true;
  const { auth } = getCloud();
  const gate = createGate(screen.element);
  const into = need === "registered" ? takeNextRestaurant() : "";
  let stage: Stage = { shown: { kind: "nothing" }, isAtWork: false, into };
  let login: LoginView | undefined;
  let nextTry: ReturnType<typeof setTimeout> | undefined;
  let asking: { uid: string; answer: Promise<LoginFailure | undefined> } | undefined;

  /** Shows the page where it stands now. */
  function enter(next: Stage): void {
    const isStart = next.isAtWork && !stage.isAtWork;
    stage = next;
    const { shown } = next;
    if (shown.kind === "startsAnew") startPageAnew();
    else if (shown.kind === "notOpened") showMessage(NOT_OPENED).then(taps.goBackToWork);
    else if (shown.kind === "work") gate.open(stripBelow(shown.account, need, taps.goTo));
    else if (shown.kind === "login") showLogin(shown.failure);
    else gate.show(shown.kind, (redraw) => stepView(next, taps, redraw));
    if (isStart) screen.onSignedIn(next.here!, ways.logOut);
  }

  function showLogin(failure?: LoginFailure): void {
    gate.show("login", (redraw) => {
      login = loginView({ ...screen.login, notice: leftWorkText() }, logIn, redraw);
      return login;
    });
    login?.fail(failure);
  }

  const taps: Taps = {
    ...ways,
    goTo: (shown) => enter({ ...stage, shown }),
    async chooseRestaurant(restaurant) {
      const { shown, isAtWork } = stage;
      const uid = textOf(restaurant.uid);
      const isOther = uid !== getChosenRestaurant();
      if (shown.kind === "otherRestaurant" && !isOther) return taps.goTo({ ...shown, kind: "work" });
      if (isOther && !(await mayLeaveUnsentWork("Switch"))) return;
      if (!(await openChosenRestaurant(restaurant))) return;
      if (isOther && need === "registered" && getStoredDeviceId() !== "") return setDeviceUpFor(uid);
      if (isOther && isAtWork) stage = { ...stage, into: uid };
      else saveChosenRestaurant(uid);
      await proceedAgain();
    },
    chooseBranch: (account) => void take({ kind: "work", account, isConfirmed: true }),
    async bound() {
      stage = { ...stage, into: "" };
      await proceedAgain();
    },
    async goBackToWork() {
      taps.goTo({ kind: "waiting" });
      // else the board's first questions to the cloud would be refused
      await withLimit(openRestaurant(getChosenRestaurant()), 3 * SECOND).catch(() => undefined);
      startPageAnew();
    },
  };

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

  const isTyping = () => stage.shown.kind === "login" && login?.isInUse() === true;

  function askAgainLater(): void {
    clearTimeout(nextTry);
    // while another restaurant is being opened, the question would open this one again
    const isChoosing = () => stage.shown.kind === "otherRestaurant";
    nextTry = setTimeout(() => (isChoosing() ? askAgainLater() : proceedAgain()), CONFIRM_AGAIN_AFTER);
  }

  async function askCloud(uid: string): Promise<LoginFailure | undefined> {
    await forgetFormerAccount(uid);
    const { into } = stage;
    const step = await (into === ""
      ? findNextStep(uid, need, takesOrders)
      : findStepInto(into, uid, need, takesOrders));
    // the kit hears of another window's logout only after a while
    if (auth.currentUser?.uid !== uid || isLoggingOut() || isForgotten()) return undefined;
    // another restaurant was chosen meanwhile, for which this is no answer
    if (into !== stage.into) return undefined;
    try {
      return take(step);
    } catch (error) {
      return take({ kind: "failed", error });
    }
  }

  function take(step: NextStep): LoginFailure | undefined {
    if (step.kind === "failed") return fail(step.error);
    if (step.kind === "work" && step.device) cacheDeviceRuntimeBindings(step.device);
    // a power cut before the device is set up there leaves it to the former restaurant
    if (step.kind === "setUpDevice" && stage.into !== "") prepareAccount(step.account);
    const isTakenUp = step.kind === "work" || (step.kind === "setUpDevice" && stage.into === "");
    enter(afterStep(stage, step, isTakenUp ? takeUp(step.account, need, takesOrders) : undefined));
    if (step.kind === "work" && !step.isConfirmed) askAgainLater();
    return undefined;
  }

  function fail(error: unknown): LoginFailure | undefined {
    const isOffline = isLikelyTransientNetworkError(error);
    const failure = !makeRoom() ? FULL : isOffline ? RECONNECT : loginFailure(error);
    enter(afterStep(stage, { kind: "login", failure }));
    if (stage.shown.kind !== "login") return undefined;
    if (isOffline) askAgainLater();
    return failure;
  }

  function onReport(user: User | null): void {
    const { here } = stage;
    if (isLoggingOut()) return;
    if (user && (!here || here.uid === user.uid)) {
      if (isTyping()) askAgainLater();
      else proceed(user.uid);
      return;
    }
    // what the screen has read of the account goes with the page
    if (here && user) void forgetFormerAccount(user.uid).finally(startPageAnew);
    else if (here && noteSignedOut()) startPageAnew();
    else taps.goTo({ kind: "login" });
  }

  const known = screen.freshLogin || isSignedOut() ? undefined : findAccount();
  if (!findAccount()) forgetLeftDatabaseCopy();
  setTimeout(() => {
    if (stage.shown.kind === "nothing") taps.goTo({ kind: known ? "waiting" : "login" });
  }, LOGIN_AFTER);
  const branch = known && (need === "none" ? knownBranchOf(known, takesOrders) : known.branch);
  if (known && branch && into === "" && (need !== "registered" || getStoredDeviceId() !== "")) {
    taps.chooseBranch({ ...known, branch });
  }
  const ready = screen.freshLogin ? startAfresh() : Promise.resolve();
  ready.then(() => onAuthStateChanged(auth, onReport));
  onRestaurantChosenElsewhere(proceedAgain);
  onDeviceBoundElsewhere(proceedAgain);
}

/** From now on this device works for the account. */
function takeUp(account: Account, need: DeviceNeed, takesOrders: boolean): Here {
  setAccount(account);
  keepDatabaseCopy();
  const { uid, branch } = account;
  if (need === "none") noteChosenBranch(branch, takesOrders);
  const deviceId = need === "registered" ? getStoredDeviceId() : "";
  return { uid, branch, deviceId, isVisitOver: isVisitOver() };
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

async function startAfresh(): Promise<void> {
  const { auth } = getCloud();
  // what is stored stays until it is known who signs in: then it is theirs, or goes as a whole
  noteSignedOut();
  await setPersistence(auth, inMemoryPersistence);
  await signOut(auth);
}
