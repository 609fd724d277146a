import { readText, writeText } from "../../../base/store";
import { recordOf, textOf } from "../../../base/text";
import { MENU_CACHE_PREFIX } from "../rules/menu-bundle";

/**
 * For the restaurant's older applications, which load it as a plain script and bring a client kit of their own: they keep a
 * menu document on the device and read it anew only when the menu's manifest says so. The copies are those of this system.
 */

/** As their client kit gives it. */
interface DocumentReference {
  path: string;
  parent: { doc(id: string): DocumentReference };
  get(): Promise<{ data(): Fields | undefined }>;
}

type Fields = Record<string, unknown>;

interface TextStore {
  getItem(key: string): string | null | undefined;
  setItem(key: string, text: string): unknown;
}

const STORE: TextStore = {
  getItem: readText,
  setItem(key, text) {
    if (writeText(key, text) !== "stored") throw new Error("The device has no room.");
  },
};

function safeParse(text?: string | null): unknown {
  try {
    return JSON.parse(text ?? "");
  } catch {
    return undefined;
  }
}

const buildCacheKey = (menuPath = "") => MENU_CACHE_PREFIX + menuPath;

/** The older names hold here, as in the applications that read them. */
function extractMenuAndSubmenus(data?: Fields) {
  const raw = recordOf(data);
  return {
    menuData: raw.menuData ?? raw.kioskMenuData ?? null,
    submenus: raw.submenus ?? raw.kioskSubmenus ?? null,
    submenus1: raw.submenus1 ?? null,
    submenus2: raw.submenus2 ?? null,
    kioskSubmenus: raw.kioskSubmenus ?? null,
    raw,
  };
}

function manifestOf({ bundleVersion = null, bundleHash = null, updatedAt = null }: Fields) {
  return { bundleVersion, bundleHash, updatedAt };
}
type MenuManifest = ReturnType<typeof manifestOf>;

async function fetchRemoteManifest(menu: DocumentReference): Promise<MenuManifest | undefined> {
  try {
    const data = (await menu.parent.doc("manifest").get()).data();
    return data && manifestOf(data);
  } catch {
    return undefined;
  }
}

/** The system's own copies have the document alone, so what older applications read is taken out of it here. */
function readCache(key: string, store?: TextStore | null): Fields | undefined {
  let text: string | null | undefined;
  try {
    text = (store ?? STORE).getItem(key);
  } catch {
    return undefined;
  }
  const bundle = safeParse(text);
  return bundle
    ? { ...extractMenuAndSubmenus(recordOf(recordOf(bundle).raw)), ...recordOf(bundle) }
    : undefined;
}

function writeCache(key: string, bundle: Fields, store?: TextStore | null): boolean {
  try {
    (store ?? STORE).setItem(key, JSON.stringify(bundle));
    return true;
  } catch {
    return false;
  }
}

/** The number 3 and the text 3 are two versions. */
function manifestsMatch(cached: Fields, remote: MenuManifest | undefined): boolean {
  return (["bundleVersion", "bundleHash"] as const).every(
    (name) => remote && remote[name] !== null && remote[name] === cached[name],
  );
}

interface RefreshOptions {
  menuDocRef: DocumentReference;
  menuPath?: string;
  cacheKey?: string;
  storage?: TextStore | null;
}

async function refreshMenuBundle({ menuDocRef, menuPath, cacheKey: wanted, storage }: RefreshOptions) {
  if (!menuDocRef) throw new Error("refreshMenuBundle requires menuDocRef");
  // without a path of its own each menu would pass for the one before
  const cacheKey = textOf(wanted) || buildCacheKey(textOf(menuPath) || menuDocRef.path);
  const manifest = await fetchRemoteManifest(menuDocRef);
  const remoteManifest = manifest ?? null;
  if (manifestsMatch(recordOf(readCache(cacheKey, storage)?.manifest), manifest)) {
    return { updated: false, reason: "same-manifest", remoteManifest, cacheKey };
  }
  const data = (await menuDocRef.get()).data();
  if (!data) return { updated: false, reason: "no-doc", remoteManifest, cacheKey };
  const menu = extractMenuAndSubmenus(data);
  writeCache(cacheKey, { ...menu, manifest: manifest ?? manifestOf(data), savedAt: Date.now() }, storage);
  return { updated: true, reason: "fetched", ...menu, remoteManifest, cacheKey };
}

const MenuBundleCache = {
  safeParse,
  buildCacheKey,
  extractMenuAndSubmenus,
  fetchRemoteManifest,
  readCache,
  writeCache,
  refreshMenuBundle,
};

declare global {
  interface Window {
    MenuBundleCache?: typeof MenuBundleCache;
  }
}

window.MenuBundleCache = MenuBundleCache;
