import { HOUR } from "../../base/time";
import { saveViewConfig } from "../menu/configs";
import { readCollection } from "../menu/documents";
import { isWebWithoutDevice } from "../platform/place";
import { offsetFields } from "./rules/opening-hours";

/**
 * Opening hours are meant by the counter's clock, and kiosks and online ordering count from Greenwich. So the counter tells
 * them how far it is from there: at its start, and when its clocks have changed.
 */
export function keepCounterClock(branch: string): void {
  // an owner who looks at the board from abroad is no counter
  if (isWebWithoutDevice()) return;
  let told: number | undefined;
  const tell = async () => {
    const offset = -new Date().getTimezoneOffset();
    if (offset === told) return;
    for (const view of await readCollection(`branches/${branch}/views`)) {
      const patch = offsetFields(view.data(), offset);
      if (patch) await saveViewConfig({ branch, viewId: view.id, patch });
    }
    told = offset;
  };
  const tryIt = () => tell().catch((error) => console.warn("[HOURS] The clock is told later:", error));
  void tryIt();
  setInterval(tryIt, HOUR);
}
