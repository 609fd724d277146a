import { pause } from "../../../base/pause";
import { openRecords } from "../../../base/records";
import type { Place } from "../../../services/menu/place";
import type { QuickRecords } from "../../../services/menu/rules/quick/quick-changes";

/**
 * Keeps the menu of an order that is half made while the device has a newer one already: after a reload the guest still
 * pays what was said.
 */

const open = () => openRecords("heldMenus");
const nameOf = ({ branch, viewId }: Place) => `${branch}/${viewId}/`;

/** Records in a part: storing a large menu at once would hold up a tap. */
const PART = 400;

export async function holdMenu(place: Place, menu: QuickRecords): Promise<void> {
  const store = await open();
  try {
    for (const kind of ["items", "customizations"] as const) {
      for (let at = 0; at < menu[kind].length; at += PART) {
        await pause();
        const key = `${nameOf(place)}${kind}/${String(at).padStart(6, "0")}`;
        await store.update(key, () => menu[kind].slice(at, at + PART));
      }
    }
  } finally {
    store.close();
  }
}

export async function readHeldMenu(place: Place): Promise<QuickRecords | undefined> {
  const store = await open();
  const parts = [...(await store.read(nameOf(place)))];
  store.close();
  const read = <Kind extends keyof QuickRecords>(kind: Kind) =>
    parts.filter(([key]) => key.startsWith(`${nameOf(place)}${kind}/`)).flatMap(([, part]) => part) as [
      ...QuickRecords[Kind],
    ];
  const menu = { items: read("items"), customizations: read("customizations") };
  return menu.items.length > 0 ? menu : undefined;
}

export async function dropHeldMenu(): Promise<void> {
  const store = await open();
  await store.remove((await store.read("")).keys());
  store.close();
}
