import { onAuthStateChanged, signInWithEmailAndPassword, signOut, type User } from "firebase/auth";
import { textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { askConfirm, showMessage } from "../../ui/overlays/dialog";
import { mayDiscardAll, startPageAnew } from "../../ui/overlays/unsaved";
import { listWaitingLines } from "../cart/cart";
import { getCloud, keepSignInToPage } from "../cloud/client";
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
import type { ManagerRestaurantEntry } from "../identity/rules/restaurant-record";
import { noteBranchOfDrafts } from "../orders/older-drafts";
import { makeRoom } from "../outbox/headroom";
import { hurry, QUEUES } from "../outbox/tasks";
import { isShellDevice, isWebWithoutDevice } from "../platform/place";
import { mayLoadPage } from "../platform/served";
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
  enterSetup,
  isSetupOpen,
  keepRestaurantOpen,
  leaveSetup,
  NOT_OPENED,
  openChosenRestaurant,
  openRestaurant,
  setDeviceUpFor,
  takeNextRestaurant,
} from "./manager-session";
import { type DeviceNeed, findNextStep, findStepInto, type NextStep } from "./next-step";
import type { SignInScreen } from "./screen";
import { afterStep, type Here, type Shown, type Stage } from "./stage";
import { leftWorkText, mayLeaveUnsentWork } from "./unsent-work";
import { createGate, type Gate } from "./views/gate";
import { type LoginView, loginView } from "./views/login";
import { stepView, stripBelow, type Taps } from "./views/steps";

/** The kit usually knows by then whether somebody is signed in. */
const LOGIN_AFTER = 1.5 * SECOND;
const CONFIRM_AGAIN_AFTER = 30 * SECOND;

/** The sign-in of this page. What it shows, and for whom, its stage says. */
interface Page {
  screen: SignInScreen;
  need: DeviceNeed;
  takesOrders: boolean;
  gate: Gate;
  stage: Stage;
  login?: LoginView;
  /** The question to the cloud that is on its way. */
  asking?: { uid: string; answer: Promise<LoginFailure | undefined> };
  nextTry?: ReturnType<typeof setTimeout>;
  /** Once a former sign-in has ended, where a fresh one is wanted. */
  ready: Promise<void>;
}

/**
 * Brings the screen to work. A device that worked before starts at once with what it knows, and the cloud confirms
 * it whenever it can; otherwise the person signs in, a manager chooses the restaurant, and the device is set up.
 */
export function startOwnSignIn(screen: SignInScreen): void {
  noteBranchOfDrafts();
  const { auth } = getCloud();
  const isGuest = screen.device === "registered" && isShellDevice() && isWebWithoutDevice();
  const need = isGuest ? "none" : screen.device;
  const takesOrders = isGuest || screen.takesOrders === true;
  const into = need === "registered" ? takeNextRestaurant() : "";
  const stage: Stage = { shown: { kind: "nothing" }, isAtWork: false, into };
  const known = screen.freshLogin || isSignedOut() ? undefined : findAccount();
  if (!findAccount()) forgetLeftDatabaseCopy();
  const gate = createGate(screen.element);
  const page: Page = { screen, need, takesOrders, gate, stage, ready: Promise.resolve() };
  setTimeout(() => {
    if (page.stage.shown.kind === "nothing") goTo(page, { kind: known ? "waiting" : "login" });
  }, LOGIN_AFTER);
  const branch = known && (need === "none" ? knownBranchOf(known, takesOrders) : known.branch);
  if (known && branch && into === "" && (need !== "registered" || getStoredDeviceId() !== "")) {
    take(page, { kind: "work", account: { ...known, branch }, isConfirmed: true });
  }
  if (screen.freshLogin) page.ready = startAfresh();
  else if (into !== "") page.ready = enterSetup();
  page.ready.then(() => onAuthStateChanged(auth, (user) => onReport(page, user)));
  onRestaurantChosenElsewhere(() => proceedAgain(page));
  onDeviceBoundElsewhere(() => proceedAgain(page));
  keepRestaurantOpen(
    () => page.stage.isAtWork && page.stage.into === "",
    () => {
      for (const queue of Object.values(QUEUES)) hurry(queue);
    },
  );
}

/** From now on the page stands there, and shows it. */
function enter(page: Page, next: Stage): void {
  const isStart = next.isAtWork && !page.stage.isAtWork;
  page.stage = next;
  const { gate, screen } = page;
  const { shown } = next;
  const taps = tapsOf(page);
  if (shown.kind === "startsAnew") startPageAnew();
  else if (shown.kind === "notOpened") showMessage(NOT_OPENED).then(taps.goBackToWork);
  else if (shown.kind === "work") gate.open(stripBelow(shown.account, page.need, taps.goTo));
  else if (shown.kind === "login") showLogin(page, shown.failure);
  else gate.show(shown.kind, (redraw) => stepView(next, taps, redraw));
  if (isStart) screen.onSignedIn(next.here!, taps.logOut);
}

const goTo = (page: Page, shown: Shown) => enter(page, { ...page.stage, shown });

function showLogin(page: Page, failure?: LoginFailure): void {
  page.gate.show("login", (redraw) => {
    const card = { ...page.screen.login, notice: leftWorkText() };
    page.login = loginView(card, (credentials) => logIn(page, credentials), redraw);
    return page.login;
  });
  page.login?.fail(failure);
}

const tapsOf = (page: Page): Taps => ({
  ...waysOut(page.screen),
  goTo: (shown) => goTo(page, shown),
  chooseRestaurant: (restaurant) => chooseRestaurant(page, restaurant),
  chooseBranch: (account) => void take(page, { kind: "work", account, isConfirmed: true }),
  async bound() {
    page.stage = { ...page.stage, into: "" };
    leaveSetup();
    await proceedAgain(page);
  },
  async goBackToWork() {
    goTo(page, { kind: "waiting" });
    // else the board's first questions to the cloud would be refused
    await withLimit(openRestaurant(getChosenRestaurant()), 3 * SECOND).catch(() => undefined);
    startPageAnew();
  },
});

async function chooseRestaurant(page: Page, restaurant: ManagerRestaurantEntry): Promise<void> {
  const { shown, isAtWork } = page.stage;
  const uid = textOf(restaurant.uid);
  const isOther = uid !== getChosenRestaurant();
  if (shown.kind === "otherRestaurant" && !isOther) return goTo(page, { ...shown, kind: "work" });
  // it is set up there by a new start of the page
  if (isOther && isAtWork && !(await mayLoadPage())) return;
  if (isOther && !(await mayLeaveUnsentWork("Switch"))) return;
  if (isOther && isAtWork) await enterSetup();
  if (!(await openChosenRestaurant(restaurant))) return leaveSetup();
  if (isOther && page.need === "registered" && getStoredDeviceId() !== "") return setDeviceUpFor(uid);
  if (isOther && isAtWork) page.stage = { ...page.stage, into: uid };
  else saveChosenRestaurant(uid);
  await proceedAgain(page);
}

async function logIn(page: Page, credentials: Credentials): Promise<LoginFailure | undefined> {
  // the kit hears nothing of the cloud on a full device, and would call that a missing connection
  if (!makeRoom()) return FULL;
  try {
    await page.ready;
    const signingIn = signInWithEmailAndPassword(getCloud().auth, credentials.email, credentials.password);
    const { user } = await withLimit(signingIn, 10 * SECOND);
    const failure = await proceed(page, user.uid);
    if (!failure) await persistDesktopCredentials(credentials);
    return failure;
  } catch (error) {
    console.error("[AUTH] Login failed:", error);
    return loginFailure(error);
  }
}

/** The form and the kit's report both come here with a new sign-in: they share one answer. */
function proceed(page: Page, uid: string): Promise<LoginFailure | undefined> {
  if (page.asking?.uid !== uid) {
    const answer = askCloud(page, uid).finally(() => {
      if (page.asking?.answer === answer) delete page.asking;
    });
    page.asking = { uid, answer };
  }
  return page.asking.answer;
}

/** After a step: an answer that is already on its way knows nothing of it. */
async function proceedAgain(page: Page): Promise<void> {
  // what comes by itself takes no form away from somebody who types into it
  if (isTyping(page)) return askAgainLater(page);
  await page.asking?.answer;
  const user = getCloud().auth.currentUser;
  if (user && !isLoggingOut()) await proceed(page, user.uid);
}

const isTyping = ({ stage, login }: Page) => stage.shown.kind === "login" && login?.isInUse() === true;

function askAgainLater(page: Page): void {
  clearTimeout(page.nextTry);
  page.nextTry = setTimeout(async () => {
    // while another restaurant is being opened, also in another window, the question would open this one again
    if (page.stage.shown.kind === "otherRestaurant" || (await isSetupOpen())) askAgainLater(page);
    else proceedAgain(page);
  }, CONFIRM_AGAIN_AFTER);
}

async function askCloud(page: Page, uid: string): Promise<LoginFailure | undefined> {
  await forgetFormerAccount(uid);
  const { need, takesOrders } = page;
  const { into } = page.stage;
  const step = await (into === ""
    ? findNextStep(uid, need, takesOrders)
    : findStepInto(into, uid, need, takesOrders));
  // the kit hears of another window's logout only after a while
  if (getCloud().auth.currentUser?.uid !== uid || isLoggingOut() || isForgotten()) return undefined;
  // another restaurant was chosen meanwhile, for which this is no answer
  if (into !== page.stage.into) return undefined;
  try {
    return take(page, step);
  } catch (error) {
    return take(page, { kind: "failed", error });
  }
}

function take(page: Page, step: NextStep): LoginFailure | undefined {
  const { stage } = page;
  if (step.kind === "failed") return fail(page, step.error);
  if (step.kind === "work" && step.device) cacheDeviceRuntimeBindings(step.device);
  // a power cut before the device is set up there leaves it to the former restaurant
  if (step.kind === "setUpDevice" && stage.into !== "") prepareAccount(step.account);
  const isTakenUp = step.kind === "work" || (step.kind === "setUpDevice" && stage.into === "");
  enter(page, afterStep(stage, step, isTakenUp ? takeUp(page, step.account) : undefined));
  if (step.kind === "work" && !step.isConfirmed) askAgainLater(page);
  return undefined;
}

function fail(page: Page, error: unknown): LoginFailure | undefined {
  const isOffline = isLikelyTransientNetworkError(error);
  const failure = !makeRoom() ? FULL : isOffline ? RECONNECT : loginFailure(error);
  enter(page, afterStep(page.stage, { kind: "login", failure }));
  if (page.stage.shown.kind !== "login") return undefined;
  if (isOffline) askAgainLater(page);
  return failure;
}

/** From now on this device works for the account. */
function takeUp({ need, takesOrders }: Page, account: Account): Here {
  setAccount(account);
  keepDatabaseCopy();
  const { uid, branch } = account;
  if (need === "none") noteChosenBranch(branch, takesOrders);
  const deviceId = need === "registered" ? getStoredDeviceId() : "";
  return { uid, branch, deviceId, isVisitOver: isVisitOver() };
}

/** The kit says who is signed in. */
function onReport(page: Page, user: User | null): void {
  const { here } = page.stage;
  if (isLoggingOut()) return;
  if (user && (!here || here.uid === user.uid)) {
    if (isTyping(page)) askAgainLater(page);
    else proceed(page, user.uid);
    return;
  }
  // what the screen has read of the account goes with the page
  if (here && user) void forgetFormerAccount(user.uid).finally(startPageAnew);
  else if (here && noteSignedOut()) startPageAnew();
  else goTo(page, { kind: "login" });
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
  // what is stored stays until it is known who signs in: then it is theirs, or goes as a whole
  noteSignedOut();
  await keepSignInToPage();
  await signOut(getCloud().auth);
}
