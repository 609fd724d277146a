import { wordOf } from "../../../base/text";

/** In which language kitchen texts print: the menu's first, its second where it has one, or both below each other. */
export const LANGUAGE_MODES = ["default", "second", "both"] as const;
export type RouteLanguageMode = (typeof LANGUAGE_MODES)[number];

export function sanitizeRouteLanguageMode(value: unknown): RouteLanguageMode {
  const word = wordOf(value);
  return LANGUAGE_MODES.find((mode) => mode === word) ?? "default";
}
