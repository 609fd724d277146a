import { currentTime } from "../../../base/clock";
import { timedId } from "../../../base/ids";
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

export function noteUnsavedParts(names: readonly (string | undefined)[], sentences: readonly string[]): void {
  if (sentences.length === 0) return;
  const key = `${PREFIX}${timedId("edit", currentTime())}`;
  writeForSure(key, JSON.stringify({ names: names.filter(Boolean), text: sentences.join(" ") }));
  noteChange(key);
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
  look();
}
