import { wordOf } from "../../../base/text";

/** In which language kitchen texts print: the menu's first, its second where it has one, or both below each other. */
export type RouteLanguageMode = "default" | "second" | "both";

export function sanitizeRouteLanguageMode(value: unknown): RouteLanguageMode {
  const mode = wordOf(value);
  return mode === "second" || mode === "both" ? mode : "default";
}
