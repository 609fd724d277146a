import { readText, remove, type Stored, writeText } from "../../base/store";
import { readFlag, textOf } from "../../base/text";

/** Which screen this device is for, and how it works. All screens of the device read it. */

const DISPLAY_MODE = "displayMode";
/** The photo menu was chosen here as one that guests order at, not as a counter's. */
const FOR_GUESTS = "ps:menuForGuests";
export const MODE_KEYS = [DISPLAY_MODE, FOR_GUESTS];
const LOCAL_SERVICE = "ps:localServiceEnabled";

/** Of a device that opens the shell. */
export const SHELL_MODE = "panel_v2";

/** "panel_v2", "m2", "new_panel", "register", "kiosk" and others; empty on a device that never chose. */
export function getDisplayMode(): string {
  return textOf(readText(DISPLAY_MODE));
}

export function setDisplayMode(mode: string, { isForGuests = false } = {}): Stored {
  if (!isForGuests) remove(FOR_GUESTS);
  const noted = isForGuests ? writeText(FOR_GUESTS, "1") : "stored";
  return noted === "stored" ? writeText(DISPLAY_MODE, mode) : noted;
}

export const isMenuForGuests = (): boolean => readFlag(readText(FOR_GUESTS));

/** The device takes orders and payments by itself, and the cloud follows. Always so in the shell. */
export function isLocalServiceOn(): boolean {
  return readFlag(readText(LOCAL_SERVICE));
}

export function setLocalService(on: boolean): Stored {
  return writeText(LOCAL_SERVICE, on ? "1" : "0");
}
