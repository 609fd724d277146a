import { currentTime, mayHaveWrongZone, wasClockMoved } from "../../base/clock";
import { MINUTE } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { followQuery } from "../cloud/follow";
import { saveViewConfig } from "../menu/configs";
import { isWebWithoutDevice } from "../platform/place";
import { offsetFields } from "./rules/opening-hours";

/**
 * Opening hours are meant by the counter's clock, and kiosks and online ordering count from Greenwich. So the counter tells
 * them how far it is from there: at its start, when its clocks have changed, and when an owner on a journey has given a menu
 * its first hours.
 */
export function keepCounterClock(branch: string): void {
  // an owner who looks at the board from abroad is no counter
  if (isWebWithoutDevice()) return;
  let views: readonly { id: string; fields: Record<string, unknown> }[] = [];
  /** Each menu hears it once: with a counter whose clock is set wrong this one would argue for ever. */
  const told = new Map<string, number>();
  const tell = () => {
    // its zone may be a wrong one, and guests would order when nobody cooks
    if (wasClockMoved() || mayHaveWrongZone()) return;
    const offset = -new Date(currentTime()).getTimezoneOffset();
    for (const { id, fields } of views) {
      const patch = told.get(id) === offset ? undefined : offsetFields(fields, offset);
      if (!patch) continue;
      told.set(id, offset);
      saveViewConfig({ branch, viewId: id, patch }).catch((error) => console.warn("[HOURS]", error));
    }
  };
  followQuery(
    branchCollection("views", branch),
    ({ docs }) => {
      views = docs.map((view) => ({ id: view.id, fields: view.data() }));
      tell();
    },
    (error) => console.warn("[HOURS] The menus cannot be followed:", error),
  );
  // often, as a counter that slept through the night has its first guests soon after it wakes
  setInterval(tell, MINUTE);
}
