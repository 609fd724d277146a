import { openRecords } from "../../base/records";
import { inOneWindow, onStoreChange } from "../../base/store";
import { recordOf } from "../../base/text";
import { HOUR } from "../../base/time";
import { findRestaurantContext } from "../identity/context";
import { BRAIN_PREFIX } from "./copies";
import { exportLocalCache, importLocalCache } from "./copies-file";
import { META_KEYS } from "./events";
import { MENU_CACHE_PREFIX } from "./rules/menu-bundle";

/**
 * A browser can take minutes to bring the small store to the disk. A till that went off in that time, just after its first
 * menu had come, would have nothing to sell until the line is back. So that menu is also kept where it is safe at once,
 * until a later start finds it in its place.
 */

/** No other account is to sell from it. */
const account = () => findRestaurantContext()?.uid ?? "";
/** The menu comes in several documents. */
const SETTLED_AFTER = 100;
/** By then the small store is on the disk, however much it has. */
const STORED_AFTER = HOUR;

/** The parts of a quick menu come before its own entry, over seconds. */
const isWhole = (key: string) => !key.includes(":m2QuickMenu:") && !META_KEYS.includes(key);

/** `isNew`: the till had nothing of any menu as it started. */
export async function guardFirstMenu(isNew: boolean): Promise<void> {
  const records = await openRecords("firstMenu", { durability: "strict" });
  const files = await records.read("");
  const { at, backup } = recordOf(files.get(account()));
  const found = backup ? await importLocalCache({ backup, overwrite: false }) : undefined;
  const isLost = found?.ok && found.applied.length > 0;
  // a page that was loaded anew goes on, as the menu may only be coming
  const isRecent = Math.abs(Date.now() - Number(at)) < STORED_AFTER;
  if (!isNew && !isLost && !isRecent) {
    await records.remove(files.keys());
    records.close();
    return;
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  const save = () =>
    records.put(account(), { at: Date.now(), backup: exportLocalCache() }).catch(console.warn);
  const saveSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(save, SETTLED_AFTER);
  };
  const stop = inOneWindow("firstMenu", () => {
    const endings = [BRAIN_PREFIX, MENU_CACHE_PREFIX].map((prefix) =>
      onStoreChange(prefix, ({ key = "", value }) => value !== undefined && isWhole(key) && saveSoon()),
    );
    // it may have come already
    saveSoon();
    return () => {
      for (const end of endings) end();
    };
  });
  setTimeout(stop, STORED_AFTER);
}
