import { onAuthStateChanged } from "firebase/auth";
import { collection, type DocumentSnapshot } from "firebase/firestore";
import { pause as pauseForTaps } from "../../base/pause";
import { MINUTE, SECOND } from "../../base/time";
import { getCloud } from "../cloud/client";
import { followDocument, followQuery } from "../cloud/follow";
import { findRestaurantContext } from "../identity/context";
import { isOnline } from "../platform/online";
import { refreshConfigs, takeView } from "./configs";
import { legacyMenuPathFor, menuPathFor, quickMenuMetaPathFor, viewPathFor } from "./documents";
import { getMeta, recordFailure, recordSuccess } from "./events";
import { contextPathFor, knownContexts, readFirstLayoutContexts, takeLayoutContexts } from "./layouts";
import { getMenuState, refreshMenuFromFirestore, takeMenu, takeMenuNews, tellOfSubmenus } from "./menus";
import { getActiveViewIdSafe, getEffectiveSystemType, mayHaveCards, type Place } from "./place";
import { getM2QuickMenu, refreshM2QuickMenuFromFirestore } from "./quick-menu";
import { refreshOnce } from "./refresh";
import type { QuickMenuMeta } from "./rules/menu-types";
import { followSubmenus } from "./submenus";

/**
 * Keeps this device's copies as the cloud has them, for the account that is signed in and for the branch and view
 * that the screen is at. Menus are followed live; what changes rarely is asked for every few minutes.
 */

const LOOK_AROUND_EVERY = 5 * SECOND;
const CONFIGS_EVERY = 5 * MINUTE;
/** For whatever the live queries may have missed. */
const LISTEN_SAFETY_INTERVAL_MS = 15 * MINUTE;
/** A till that starts on a bad line has nothing to sell until the menu is there. */
const QUICK_MENU_RETRY = 10 * SECOND;

let running: { target: string; end(): void } | undefined;
let lastSeen: string | undefined;
let endings: (() => void)[] = [];
let hasOnlyQuickViews = false;

interface SyncOptions {
  /** For a page that shows every view as a quick one, also those whose documents name no type or another one. */
  hasOnlyQuickViews?: boolean;
}

/**
 * Begins as soon as somebody is signed in, and then goes where the screen goes, five to ten seconds later. Called
 * again it goes there at once.
 */
export function startAutoSync(options: SyncOptions = {}): void {
  hasOnlyQuickViews = options.hasOnlyQuickViews ?? hasOnlyQuickViews;
  if (endings.length === 0) {
    const isNew = getMeta().lastSyncAtRaw === undefined;
    // a new till has nothing to sell yet, so nobody is tapping
    (isNew ? Promise.resolve() : pauseForTaps())
      .then(() => import("./first-copies"))
      .then(({ guardFirstMenu }) => guardFirstMenu(isNew))
      .catch(console.warn);
    const timer = setInterval(keepUp, LOOK_AROUND_EVERY);
    endings = [() => clearInterval(timer), onAuthStateChanged(getCloud().auth, keepUp), () => running?.end()];
  }
  lastSeen = nameOf(currentTarget());
  keepUp();
}

export function stopAutoSync(): void {
  for (const end of endings.splice(0)) end();
  running = undefined;
}

/** Moves when the screen has been elsewhere twice in a row: a choice that is taken back costs nothing. */
function keepUp(): void {
  const place = currentTarget();
  const target = nameOf(place);
  const isSettled = !running || !place || target === lastSeen;
  lastSeen = target;
  if (!isSettled || target === running?.target) return;
  running?.end();
  running = place && { target, end: follow(place) };
}

function currentTarget(): (Place & { uid: string }) | undefined {
  const context = findRestaurantContext();
  // while another account signs in, the device still has the branch of the one before
  if (!context || context.uid !== getCloud().auth.currentUser?.uid) return undefined;
  const viewId = getActiveViewIdSafe();
  return viewId === "" ? undefined : { ...context, viewId };
}

const nameOf = (target: object | undefined) => JSON.stringify(target) ?? "";

function follow({ branch, viewId }: Place): () => void {
  const place = { branch, viewId };
  let isOver = false;
  let comeBack: ReturnType<typeof setTimeout> | undefined;

  async function readQuickMenu(news?: QuickMenuMeta): Promise<void> {
    if (!hasOnlyQuickViews && getEffectiveSystemType(place) !== "m2") return;
    let pause = QUICK_MENU_RETRY;
    try {
      pause = await refreshM2QuickMenuFromFirestore(place, news);
    } finally {
      clearTimeout(comeBack);
      if (pause > 0 && !isOver) comeBack = setTimeout(attempt, pause, readQuickMenu);
    }
  }
  const refresh = () =>
    refreshOnce(place)
      .then(() => readQuickMenu())
      .catch(recordFailure);
  const followLive = (path: string, take: (document: DocumentSnapshot) => unknown) =>
    followDocument(path, (document) => attempt(() => take(document)), recordFailure);

  // whoever looks at a till without a menu waits for nothing else
  if (hasOnlyQuickViews && !getM2QuickMenu(place)) attempt(readQuickMenu);
  // a step that asks the cloud nothing would be noted as one that went well
  if (knownContexts(place).length === 0) attempt(() => readFirstLayoutContexts(place));
  addEventListener("online", refresh);
  const endings = [
    () => removeEventListener("online", refresh),
    every(CONFIGS_EVERY, () => refreshConfigs(place, "poll")),
    every(LISTEN_SAFETY_INTERVAL_MS, refresh),
  ];
  // which kind of view it is decides how its menu is read
  const begin = async () => {
    // what the device has is drawn first
    if (getMenuState(place)) await pauseForTaps();
    await refreshConfigs(place);
  };
  attempt(begin).then(() => {
    if (isOver) return;
    // a device learns only now which view it is set to
    if (getActiveViewIdSafe() !== viewId) {
      startAutoSync();
      return;
    }
    // a live channel is long in coming to a window that has just opened beside others
    if (mayHaveCards(place) && !getMenuState(place)) attempt(() => refreshMenuFromFirestore(place));
    attempt(async () => (await import("./edits/quick-records")).sendQuickChanges());
    const contexts = collection(getCloud().database, contextPathFor(place, "").slice(0, -1));
    const submenus =
      !hasOnlyQuickViews && mayHaveCards(place)
        ? followSubmenus(place, () => tellOfSubmenus(place, "snapshot"), recordFailure)
        : undefined;
    if (submenus) endings.push(submenus.end);
    endings.push(
      followLive(viewPathFor(place), (document) => takeView(place, document, "snapshot")),
      followQuery(
        contexts,
        ({ docs }) => attempt(() => takeLayoutContexts(place, docs, "snapshot")),
        recordFailure,
      ),
      followLive(menuPathFor(place), async (document) => {
        // what has changed with it comes first
        await submenus?.settled();
        if (!isOver) await takeMenuNews(place, document);
      }),
      followLive(legacyMenuPathFor(branch), (document) => takeMenu(place, document, "snapshot")),
      followLive(quickMenuMetaPathFor(place), (document) => readQuickMenu(document.data() ?? {})),
    );
  });
  return () => {
    isOver = true;
    clearTimeout(comeBack);
    for (const end of endings) end();
  };
}

function every(period: number, work: () => Promise<unknown>): () => void {
  const timer = setInterval(() => isOnline() && attempt(work), period);
  return () => clearInterval(timer);
}

async function attempt(work: () => unknown): Promise<void> {
  try {
    await work();
    recordSuccess();
  } catch (error) {
    recordFailure(error);
  }
}
