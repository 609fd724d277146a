import { doc, serverTimestamp } from "firebase/firestore";
import type { DocumentSnapshot } from "firebase/firestore/lite";
import { isRecord, recordOf } from "../../../base/text";
import { changeTogether } from "../../cloud/branch";
import { getCloud } from "../../cloud/client";
import { readCollection, readDocument, viewPathFor } from "../documents";
import {
  contextPathFor,
  encodeLayoutContextKey,
  getViewLayout,
  knownContexts,
  type Layout,
  type LayoutPlace,
  showLayout,
  takeLayout,
  takeLayoutContexts,
} from "../layouts";
import { cloudPlaceOf, type Place } from "../place";
import { beginMenu } from "./begin-menu";
import { createEditQueue, type Edit, hasEdit, type Saving } from "./unsent";

/** The one writer of layouts: how the areas of a view stand, and those of each of its contexts. */

export interface LayoutEdit {
  /** Only in this context, such as an open category; without it in the view and in all its contexts. */
  contextKey?: string;
  /** Joined with what is stored. */
  patch: Layout;
  /** For a context that has no areas of its own yet: all of them, as an area without a record is not its own. */
  whole?: Layout;
}

const queue = createEditQueue<LayoutEdit>("layouts", {
  title: "The layout of the menu was not saved.",
  send,
  async takeBack(place) {
    await takeLayout(place, await readDocument(viewPathFor(place)), "refresh");
    await takeLayoutContexts(place, await readCollection(contextsPathFor(place)), "refresh");
  },
});

const contextsPathFor = (place: Place) => contextPathFor(place, "").slice(0, -1);

/** Shows on this device at once. Fails with a sentence when nothing was saved. */
export function editLayout(wanted: Partial<Place>, edit: LayoutEdit): Promise<Saving> {
  const place = cloudPlaceOf(wanted);
  return queue.add(place, [edit], () => {
    const others = knownContexts(place).filter(
      (contextKey) => getViewLayout({ ...place, contextKey })?.layout,
    );
    for (const contextKey of edit.contextKey ? [edit.contextKey] : [undefined, ...others]) {
      const at = { ...place, ...(contextKey && { contextKey }) };
      showLayout(at, withEdit(getViewLayout(at)?.layout, edit));
    }
  });
}

function withEdit(stored: unknown, edit: LayoutEdit): Layout {
  return joined(stored, changeFor(stored, edit));
}

/** An area that stands alone in a context's layout is the one that all of them share. */
function changeFor(stored: unknown, { patch, whole }: LayoutEdit): Layout {
  const areas = Object.keys(recordOf(recordOf(stored).rects));
  return whole && areas.length <= 1 ? whole : patch;
}

/** As the cloud joins fields: record by record, and all else is replaced. */
function joined(stored: unknown, patch: Layout): Layout {
  const fields = Object.entries(patch).map(([name, value]) => {
    return [name, isRecord(value) ? joined(recordOf(stored)[name], value) : value];
  });
  return { ...recordOf(stored), ...Object.fromEntries(fields) };
}

/** What the cloud has, and over it what was changed here and has not arrived there. */
export async function withOwnLayoutEdits(
  { contextKey, ...place }: LayoutPlace,
  document: DocumentSnapshot,
): Promise<Layout | undefined> {
  const edits = await queue.missingIn(place, document.get("lastEdits"));
  const own = edits.filter((edit) => !edit.contextKey || edit.contextKey === contextKey);
  const stored = document.get("layout") ?? undefined;
  // a context without a layout gets none from what is changed everywhere
  const isThere = document.exists() || !contextKey;
  return own.filter((edit) => edit.contextKey || isThere).reduce<Layout | undefined>(withEdit, stored);
}

/** The cloud takes 500 writes at once. */
const BATCH = 400;

async function send(edit: Edit<LayoutEdit>): Promise<void> {
  const { change, place, device, number } = edit;
  const { database } = getCloud();
  const { contextKey } = change;
  const own = contextKey ? contextPathFor(place, encodeLayoutContextKey(contextKey)) : viewPathFor(place);
  const contexts = contextKey ? [] : await readCollection(contextsPathFor(place));
  // the view itself comes last: once it has the edit, so have all its contexts
  const paths = [...contexts.map(({ ref }) => ref.path), own];
  for (let at = 0; at < paths.length; at += BATCH) await write(paths.slice(at, at + BATCH));

  function write(batch: readonly string[]): Promise<void> {
    return changeTogether(async (transaction) => {
      const known = await transaction.get(doc(database, own));
      if (edit.isTried && hasEdit(known.get("lastEdits"), edit)) return;
      const begins = await beginMenu(transaction, place);
      const layout = changeFor(known.get("layout"), change);
      begins();
      for (const path of batch) {
        const fields = { layout, updatedAt: serverTimestamp(), lastEdits: { [device]: number } };
        transaction.set(doc(database, path), fields, { merge: true });
      }
    });
  }
}
