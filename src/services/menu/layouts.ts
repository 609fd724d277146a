import { type DocumentSnapshot, getDocs } from "firebase/firestore/lite";
import { keysWith } from "../../base/store";
import { isRecord } from "../../base/text";
import { awaitAnswer } from "../cloud/branch";
import { recordAt } from "../cloud/records";
import { BRAIN_PREFIX, readCopy, takeOver } from "./copies";
import { READ_LIMIT, readDocument, viewPathFor, writeFields } from "./documents";
import { brainEvents, type Via } from "./events";
import { cloudPlaceOf, type Place, placeOf } from "./place";

/**
 * How a view's areas are laid out on the screen: one layout for the view, and one for each of its contexts, such as
 * an open category ("cat:burgers"). What is in a layout is the order screen's business.
 */

export type Layout = Record<string, unknown>;

interface BrainLayoutCache extends Place {
  contextKey?: string;
  /** Whether the cloud has a document for it. */
  exists: boolean;
  layout?: Layout;
  /** Taken from the menu document, where older installations keep the view's layout. */
  source?: "menustate";
  updatedAt?: unknown;
  savedAt: number;
}

/** The layout of a context, or without a key of the view itself. */
export interface LayoutPlace extends Place {
  contextKey?: string;
}

export function getViewLayout({
  contextKey,
  ...wanted
}: Partial<LayoutPlace> = {}): BrainLayoutCache | undefined {
  return readCopy(layoutCacheKey({ ...placeOf(wanted), contextKey }));
}

interface LayoutChange extends Partial<LayoutPlace> {
  layout: Layout | null;
  /** Joins the layout with the one that is there; without it the layout is replaced whole. */
  merge?: boolean;
}

/** Saves a layout for all devices. The copy on this one is current when this ends. */
export async function saveViewLayout({
  layout,
  merge = true,
  contextKey,
  ...wanted
}: LayoutChange): Promise<void> {
  const place = { ...cloudPlaceOf(wanted), contextKey };
  const path = contextKey ? contextPathFor(place, encodeLayoutContextKey(contextKey)) : viewPathFor(place);
  await writeFields(path, { layout }, merge);
  const refresh = contextKey
    ? refreshViewLayoutContextFromFirestore({ ...place, contextKey })
    : readDocument(path).then((document) => takeLayout(place, document, "refresh"));
  // it is saved; the next poll looks again
  await refresh.catch(() => undefined);
}

/** Reads one context's layout from the cloud. Answers whether there is one. */
export async function refreshViewLayoutContextFromFirestore({
  contextKey,
  ...wanted
}: Partial<Place> & { contextKey: string }): Promise<boolean> {
  const place = { ...cloudPlaceOf(wanted), contextKey };
  const encoded = await readDocument(contextPathFor(place, encodeLayoutContextKey(contextKey)));
  // a key with a slash can only be an id in its encoded form
  const isRawKnown = !encoded.exists() && !contextKey.includes("/");
  const document = isRawKnown ? await readDocument(contextPathFor(place, contextKey)) : encoded;
  await takeLayout(place, document, "refresh");
  return document.exists();
}

/** The layouts of all the view's contexts. One that is gone in the cloud stays on the device. */
export async function takeLayoutContexts(
  place: Place,
  documents: readonly DocumentSnapshot[],
  via: Via,
): Promise<void> {
  const ids = new Set(documents.map(({ id }) => id));
  for (const document of documents) {
    const contextKey = decodeLayoutContextKey(document.id);
    const encoded = encodeLayoutContextKey(contextKey);
    if (document.id === encoded || !ids.has(encoded))
      await takeLayout({ ...place, contextKey }, document, via);
  }
}

/**
 * For a device that has none of them: its menu stands seconds before the live channel answers, and the levels would move
 * under the first taps.
 */
export async function readFirstLayoutContexts(place: Place): Promise<void> {
  const { parent } = recordAt(contextPathFor(place, "any"));
  const { docs } = await awaitAnswer(getDocs(parent), READ_LIMIT);
  if (knownContexts(place).length === 0) await takeLayoutContexts(place, docs, "refresh");
}

/** Keeps the layout that a document of the cloud holds, and tells this screen when it is another one. */
export async function takeLayout(place: LayoutPlace, document: DocumentSnapshot, via: Via): Promise<void> {
  const { withOwnLayoutEdits } = await import("./edits/layouts");
  const layout = await withOwnLayoutEdits(place, document);
  const key = layoutCacheKey(place);
  if (!layout && readCopy<BrainLayoutCache>(key)?.source === "menustate") return;
  const updatedAt = document.get("updatedAt");
  keepLayout(key, { ...place, exists: document.exists(), layout, updatedAt, savedAt: Date.now() }, via);
}

/** This device has the layout from now on, whatever becomes of it in the cloud. */
export function showLayout(place: LayoutPlace, layout: Layout): void {
  keepLayout(layoutCacheKey(place), { ...place, exists: true, layout, savedAt: Date.now() }, "edit");
}

/** The contexts of which this device has a layout. */
export function knownContexts({ branch, viewId }: Place): string[] {
  const prefix = layoutCacheKey({ branch, viewId, contextKey: " " });
  return keysWith(prefix).map((key) => decodeLayoutContextKey(key.slice(prefix.length)));
}

/** Keeps the layout that stands in a view's menu document, unless the view has one of its own. */
export function maybeCacheLayoutFromMenustate(place: Place, layout: unknown, via: Via): void {
  const key = layoutCacheKey(place);
  const known = readCopy<BrainLayoutCache>(key);
  if (!isRecord(layout) || (known?.layout && known.source !== "menustate")) return;
  keepLayout(key, { ...place, exists: true, layout, source: "menustate", savedAt: Date.now() }, via);
}

export function keepLayout(key: string, copy: BrainLayoutCache, via: Via): void {
  if (!takeOver(key, copy)) return;
  const { branch, viewId, contextKey, exists } = copy;
  brainEvents.emit({ event: "layout_updated", branch, viewId, contextKey, exists, via });
}

function layoutCacheKey({ branch, viewId, contextKey }: LayoutPlace): string {
  const kind = contextKey ? `layoutCtx:${encodeLayoutContextKey(contextKey)}` : "layout";
  return `${BRAIN_PREFIX}${branch}:${viewId}:${kind}`;
}

export function contextPathFor(place: Place, id: string): string {
  return `${viewPathFor(place)}/layoutContexts/${id}`;
}

/** The id of a context's document. */
export function encodeLayoutContextKey(contextKey: string): string {
  return encodeURIComponent(contextKey.trim());
}

/** Documents made by hand have the key itself for their id. */
export function decodeLayoutContextKey(id: string): string {
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}
