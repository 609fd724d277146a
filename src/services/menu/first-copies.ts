import { pause } from "../../base/pause";
import { openRecords } from "../../base/records";
import { keysWith } from "../../base/store";
import { findRestaurantContext } from "../identity/context";
import { BRAIN_PREFIX } from "./copies";
import { exportLocalCache, importLocalCache } from "./copies-file";
import { brainEvents } from "./events";
import { MENU_CACHE_PREFIX } from "./rules/menu-bundle";

/**
 * A browser can take minutes to bring the small store to the disk. A till that went off in that time, just after its first
 * menu had come, would have nothing to sell until the line is back. So that menu is also kept where it is safe at once,
 * until a start has found it in its place.
 */

/** No other account is to sell from it. */
const account = () => findRestaurantContext()?.uid ?? "";
/** The menu comes in several documents. */
const SETTLED_AFTER = 300;

const hasMenu = () =>
  keysWith(MENU_CACHE_PREFIX).length > 0 ||
  keysWith(BRAIN_PREFIX).some((key) => key.includes(":m2QuickMenu"));

export async function guardFirstMenu(): Promise<void> {
  const isNew = !hasMenu();
  const records = await openRecords("firstMenu", { durability: "strict" });
  const files = await records.read("");
  const backup = files.get(account());
  const found = backup ? await importLocalCache({ backup, overwrite: false }) : undefined;
  const isLost = found?.ok && found.applied.length > 0;
  if (!isNew && !isLost) {
    await records.remove(files.keys());
    records.close();
    return;
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  const save = async () => {
    await pause();
    await records.put(account(), exportLocalCache()).catch(console.warn);
  };
  brainEvents.listen(() => {
    clearTimeout(timer);
    timer = setTimeout(save, SETTLED_AFTER);
  });
}
