import { askConfirm, DISCARD } from "./dialog";

/** What has been entered and not saved, by those that know. */
const entries = new Set<() => boolean>();

export const isAnyUnsaved = () => [...entries].some((isUnsaved) => isUnsaved());

if (typeof addEventListener === "function") {
  addEventListener("beforeunload", (event) => {
    if (isAnyUnsaved()) event.preventDefault();
  });
}

interface GuardedEntry {
  /** For a control that throws the entry away: answers true when nothing was entered, or when that is wanted. */
  mayDiscard(): Promise<boolean>;
  end(): void;
}

/** For what ends the page with all that stands on it: to be asked before anything is lost. */
export async function mayDiscardAll(): Promise<boolean> {
  return !isAnyUnsaved() || askConfirm(DISCARD);
}

/** From now on the browser asks before it leaves the page, as long as this entry is unsaved. */
export function guardEntry(isUnsaved: () => boolean): GuardedEntry {
  entries.add(isUnsaved);
  return {
    mayDiscard: async () => !isUnsaved() || askConfirm(DISCARD),
    end: () => entries.delete(isUnsaved),
  };
}

/** When the page may not go on, as for another account. */
export function startPageAnew(): void {
  entries.clear();
  location.reload();
}
