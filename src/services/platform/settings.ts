/*
 * Parses the page's "settings" element once and shares the result; without text it is an empty
 * object.
 */
import type { Settings } from "./rules/settings";

export type { LocalCloud, Settings } from "./rules/settings";

let settings: Settings | undefined;

export function readSettings(): Settings {
  settings ??= JSON.parse(document.getElementById("settings")?.textContent || "{}") as Settings;
  return settings;
}
