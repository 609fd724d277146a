import { createSignal } from "../../../base/signal";

/** What stands on a tile has changed. */
export const tileNewsChanged = createSignal();
