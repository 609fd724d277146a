import type { QueryDocumentSnapshot } from "firebase/firestore";
import { pause } from "../../base/pause";
import { keysWith, onStoreChange } from "../../base/store";
import { MINUTE } from "../../base/time";
import { delay } from "../../base/wait";
import { awaitAnswer } from "../cloud/branch";
import { followQuery } from "../cloud/follow";
import { type CloudRecord, readRecords } from "../cloud/records";
import { dropCopy, readCopy, writeCopies } from "./copies";
import { findSubmenus, READ_LIMIT, readSoon, viewPathFor } from "./documents";
import type { Place } from "./place";
import { type Documents, type Fields, isOwnDocument, OWN_DOCUMENT } from "./rules/cards/join";
import { MENU_CACHE_PREFIX, type MenuBundle } from "./rules/menu-bundle";
import { keepParts } from "./rules/same";
import { stableSig } from "./rules/signature";

/**
 * The submenus of a view that have documents of their own. They carry no time of their change, so each is compared by what
 * is in it. The device keeps an entry for each: a new price writes a few thousand characters, not the whole menu.
 */

interface SubmenuCopy {
  raw: Fields;
}

const pathFor = (place: Place, name: string) => `${viewPathFor(place)}/menu/${name}`;
const keyFor = (place: Place, name: string) => MENU_CACHE_PREFIX + pathFor(place, name);

/** By the beginning of their keys. Gone when one of them has changed. */
const joined = new Map<string, Documents>();
/** Which of them this device has; the store may have had no room. */
const names = new Map<string, Set<string>>();
/** What this screen has read or been told of. Another screen's newer copy is news to it all the same. */
const known = new Map<string, Fields>();

onStoreChange(MENU_CACHE_PREFIX, ({ key = "", value, foreign }) => {
  const end = key.lastIndexOf("/") + 1;
  if (!foreign || value === undefined || !isOwnDocument(key.slice(end))) return;
  names.get(key.slice(0, end))?.add(key.slice(end));
  joined.delete(key.slice(0, end));
});

function namesOf(place: Place): Set<string> {
  const prefix = keyFor(place, "");
  const found =
    names.get(prefix) ?? new Set(keysWith(prefix + OWN_DOCUMENT).map((key) => key.slice(prefix.length)));
  names.set(prefix, found);
  return found;
}

/** As this device has them, by the names of their documents. The same record until one of them changes. */
export function getSubmenus(place: Place): Documents {
  const prefix = keyFor(place, "");
  const before = joined.get(prefix);
  if (before) return before;
  const documents: Documents = {};
  for (const name of namesOf(place)) {
    const copy = readCopy<SubmenuCopy>(prefix + name);
    if (!copy) continue;
    documents[name] = copy.raw;
    if (!known.has(prefix + name)) known.set(prefix + name, copy.raw);
  }
  joined.set(prefix, documents);
  return documents;
}

/** For whoever is about to change one: another window's news may still be on its way. */
export function forgetJoined(place: Place): void {
  names.delete(keyFor(place, ""));
  joined.delete(keyFor(place, ""));
}

/** Keeps these documents as the cloud has them; null for one that is gone. Answers whether that is news to this screen. */
export function keepSubmenus(place: Place, documents: Documents): boolean {
  const before = getSubmenus(place);
  const changed: [key: string, copy: SubmenuCopy][] = [];
  let isNews = false;
  for (const [name, fields] of Object.entries(documents)) {
    const key = keyFor(place, name);
    const told = known.get(key);
    if (!fields) {
      isNews ||= told !== undefined;
      known.delete(key);
      namesOf(place).delete(name);
      dropCopy(key);
      continue;
    }
    const stored = before[name];
    const raw = stored && signatureOf(stored) === signatureOf(fields) ? stored : keepParts(stored, fields);
    if (raw !== stored) changed.push([key, { raw }]);
    isNews ||= !told || signatureOf(told) !== signatureOf(raw);
    known.set(key, raw);
    namesOf(place).add(name);
  }
  if (changed.length > 0) writeCopies(changed);
  joined.delete(keyFor(place, ""));
  return isNews;
}

const signatures = new WeakMap<Fields, string>();

function signatureOf(fields: Fields): string {
  const signature = signatures.get(fields) ?? stableSig(fields);
  signatures.set(fields, signature);
  return signature;
}

/**
 * News of a change can come after the next one was saved here, and would take it back on all screens of the device until
 * the news of that one. So for a while each document that they would make different is read once more.
 */
export function isJustChanged(place: Place): boolean {
  const { changedAt = 0 } = readCopy<MenuBundle>(keyFor(place, "menustate")) ?? {};
  return Math.abs(Date.now() - changedAt) < MINUTE;
}

/** Makes the copies those that the cloud has. */
export async function refreshSubmenus(place: Place): Promise<boolean> {
  const before = getSubmenus(place);
  const beside = await awaitAnswer(
    readRecords(pathFor(place, "").slice(0, -1), MOST, OWN_DOCUMENT),
    READ_LIMIT,
  );
  const now = getSubmenus(place);
  // what has come meanwhile is newer, and nobody would tell of it again
  const isNews = ({ id }: CloudRecord) => isOwnDocument(id) && now[id] === before[id];
  return takeSubmenus(
    place,
    beside.filter(isNews).map(({ id, fields }) => ({ id, data: () => fields })),
  );
}

/** More than any view has. */
const MOST = 10_000;

/** Documents looked at between two taps. */
const PART = 10;

async function takeSubmenus(
  place: Place,
  found: readonly Pick<QueryDocumentSnapshot, "id" | "data">[],
): Promise<boolean> {
  const documents: Documents = {};
  for (const [index, document] of found.entries()) {
    if (index % PART === PART - 1) await pause(100);
    documents[document.id] = document.data();
    signatureOf(documents[document.id]!);
  }
  const before = getSubmenus(place);
  const isDoubtful = (name: string) => {
    const [saved, fields] = [before[name], documents[name]];
    // the kit can take one for deleted that is there, and one that was read can be older than this
    if (!fields) return true;
    return isJustChanged(place) && !(saved && signatureOf(saved) === signatureOf(fields));
  };
  const readAgain = async (name: string) => {
    const document = await readSoon(pathFor(place, name)).catch(() => undefined);
    // without an answer the news hold, as newer ones would follow; what they do not name stays
    if (document) documents[name] = document.data() ?? null;
  };
  const names = new Set([...namesOf(place), ...Object.keys(documents)]);
  await Promise.all([...names].filter(isDoubtful).map(readAgain));
  const now = getSubmenus(place);
  // what was saved here meanwhile is newer
  for (const name of Object.keys(documents))
    if (now[name] !== before[name]) documents[name] = now[name] ?? null;
  return keepSubmenus(place, documents);
}

interface FollowedSubmenus {
  /** Once all that the cloud has told of them is here, or cannot be had. */
  settled(): Promise<unknown>;
  end(): void;
}

/** Follows them live. `changed` hears of news, once the copies are there. */
export function followSubmenus(
  place: Place,
  changed: () => void,
  failed: (error: unknown) => void,
): FollowedSubmenus {
  let begin = () => {};
  let work: Promise<unknown> = new Promise<void>((resolve) => {
    begin = resolve;
  });
  const end = followQuery(
    findSubmenus(place),
    ({ docs }) => {
      begin();
      work = work
        .then(() => takeSubmenus(place, docs))
        .then((isNews) => isNews && changed())
        .catch(failed);
    },
    (error) => {
      begin();
      failed(error);
    },
  );
  // news of one change come to both queries one after the other
  return { settled: () => delay(0).then(() => work), end };
}
