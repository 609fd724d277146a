import { currentTime } from "../../../base/clock";
import { timedId } from "../../../base/ids";
import { createSignal } from "../../../base/signal";
import { keysWith, onStoreChange, readJson, remove } from "../../../base/store";
import { isRecord, textOf } from "../../../base/text";
import { writeForSure } from "../../outbox/headroom";
import { noteChange } from "../../outbox/journal";

/**
 * What an order did not take of a change. The screen on which it was made may be closed by then, so it stands here until
 * a counter of the device has told it.
 */

const PREFIX = "ps:unsavedParts:v1:";

interface UnsavedParts {
  /** The names of the order. */
  names: string[];
  text: string;
}

/** What a full device cannot keep, this page has to tell at once. */
const unstored = createSignal<UnsavedParts>();

export function noteUnsavedParts(names: readonly (string | undefined)[], sentences: readonly string[]): void {
  if (sentences.length === 0) return;
  const key = `${PREFIX}${timedId("edit", currentTime())}`;
  const parts = { names: names.flatMap((name) => name || []), text: sentences.join(" ") };
  if (writeForSure(key, JSON.stringify(parts)) === "stored") noteChange(key);
  else unstored.emit(parts);
}

/** What an order did not take is handed to one counter of the device, which has to show it. */
export function onUnsavedParts(tell: (parts: UnsavedParts) => void): void {
  const look = () => {
    for (const key of keysWith(PREFIX)) {
      const parts = readJson(key, (value) =>
        isRecord(value) && Array.isArray(value.names)
          ? { names: value.names.map(textOf), text: textOf(value.text) }
          : undefined,
      );
      remove(key);
      noteChange(key);
      if (parts) tell(parts);
    }
  };
  onStoreChange(PREFIX, look);
  unstored.listen(tell);
  look();
}
