import { render } from "lit-html";
import { readText, writeText } from "../../../base/store";
import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { isOnAndroid } from "../android";
import { type CardReader, findCardReader } from "../card-reader";
import { type CardActions, guideCard, type Mode } from "./card";
import { COPY, DEFAULT_LANG, type Language } from "./texts";

/**
 * The card reader needs Android's permission for the location, and the location switched on. While either is
 * missing the guide covers the screen, and it goes by itself.
 */

const LANGUAGE = "ps:apkLocGuideLang";
const CHECK_MS = 4 * SECOND;
const FIRST_CHECK_MS = 1.2 * SECOND;

interface LocationStatus {
  pluginAvailable: boolean;
  locationEnabled: boolean;
  permissionGranted: boolean;
}

type LocationCheck =
  | { ok: true; skipped: true }
  | { ok: true; status: LocationStatus }
  | { ok: false; status: LocationStatus; mode: Mode };

/** For whoever looks into a tablet at its console. */
const guide = {
  __ready: true,
  check,
  show: () => check(true),
  hide,
  setLang,
  getLang,
};

declare global {
  interface Window {
    ApkLocationPermissionGuide?: typeof guide;
  }
}

export function startLocationGuide(): void {
  window.ApkLocationPermissionGuide = guide;
  setTimeout(check, FIRST_CHECK_MS);
  setInterval(check, CHECK_MS);
}

/** Shows the guide or takes it away. One that is shown already keeps its words, unless `anew`. */
async function check(anew = false): Promise<LocationCheck> {
  if (!isOnAndroid()) {
    hide();
    return { ok: true, skipped: true };
  }
  const status = await readStatus();
  if (status.permissionGranted && status.locationEnabled) {
    hide();
    return { ok: true, status };
  }
  const mode = status.permissionGranted ? "location_off" : "permission";
  if (anew || mode !== shown?.mode) show(mode);
  return { ok: false, status, mode };
}

/** A reader that cannot tell counts as ready: nobody could do anything about it here. */
async function readStatus(): Promise<LocationStatus> {
  const reader = findCardReader();
  const answer = await reader?.getLocationServicesEnabled?.({}).catch(() => undefined);
  return {
    pluginAvailable: reader !== undefined,
    locationEnabled: !answer || answer.enabled === true,
    permissionGranted: !answer || answer.permissionGranted === true,
  };
}

interface Shown {
  mode: Mode;
  status: string;
  isGranted: boolean;
  isAsking: boolean;
}

let shown: Shown | undefined;
let overlay: HTMLElement | undefined;

function show(mode: Mode): void {
  shown = { mode, status: "", isGranted: false, isAsking: false };
  draw();
}

function hide(): void {
  shown = undefined;
  draw();
}

function draw(): void {
  if (!shown && !overlay) return;
  overlay ??= createOverlay();
  overlay.hidden = !shown;
  document.body.inert = shown !== undefined;
  if (shown) render(guideCard({ ...shown, language: getLang() }, actions), overlay);
}

/** Beside the page's body, so that it stays in use while dialogs put everything else to sleep. */
function createOverlay(): HTMLElement {
  const element = document.createElement("div");
  element.id = "apkLocationPermissionGuideOverlay";
  element.className = "location-guide";
  document.documentElement.append(element);
  return element;
}

function say(status: string, change: Partial<Shown> = {}): void {
  if (!shown) return;
  Object.assign(shown, { status }, change);
  draw();
}

const actions: CardActions = {
  choose: (language) => setLang(language),
  async askPermission() {
    const { statusWaiting, statusGranted, statusDenied } = COPY[getLang()].permission;
    say(statusWaiting, { isAsking: true });
    const answer = await findCardReader()
      ?.requestLocationPermission?.({})
      .catch(() => undefined);
    if (!answer?.granted) {
      say(statusDenied, { isAsking: false });
      return;
    }
    say(statusGranted, { isAsking: false, isGranted: true });
    await delay(1.2 * SECOND);
    hide();
    await check(true);
  },
  openLocationSettings: () =>
    openSettings("openLocationSettings", COPY[getLang()].location_off.statusOpeningLoc, 4 * SECOND),
  openAppSettings: () =>
    openSettings("openAppSettings", COPY[getLang()].permission.statusOpeningSettings, 3 * SECOND),
  checkAgain: () => check(true),
};

async function openSettings(
  operation: "openAppSettings" | "openLocationSettings",
  status: string,
  checkAfter: number,
): Promise<void> {
  say(status);
  const reader: Partial<CardReader> = findCardReader() ?? {};
  await reader[operation]?.({}).catch(() => undefined);
  await delay(checkAfter);
  await check(true);
}

function getLang(): Language {
  const stored = readText(LANGUAGE) ?? "";
  return isLanguage(stored) ? stored : DEFAULT_LANG;
}

/** For all screens of the device. */
function setLang(language: string): boolean {
  if (!isLanguage(language)) return false;
  writeText(LANGUAGE, language);
  if (shown) show(shown.mode);
  return true;
}

function isLanguage(code: string): code is Language {
  return Object.hasOwn(COPY, code);
}
