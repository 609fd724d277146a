/*
 * Holds SVG fragments by name and passes the chosen one to `drawSign`, so that screens ask for a
 * sign by its name and not by its paths.
 */
import { svg } from "lit-html";
import { drawSign } from "./signs";

/** Those that only screens need on which menus are made. */
const DRAWINGS = {
  camera: svg`<path d="M3 7.5h4.5L9 4.5h6l1.5 3H21v12H3Z" /><circle cx="12" cy="13" r="3.5" />`,
  cells: svg`<path d="M3.5 3.5h7v7h-7Z M13.5 3.5h7v7h-7Z M3.5 13.5h7v7h-7Z M13.5 13.5h7v7h-7Z" />`,
  copy: svg`<path d="M8.5 8.5h11.5v11.5h-11.5Z M15.5 8.5v-4.5h-11.5v11.5h4.5" />`,
  corner: svg`<path d="m20 11-9 9 M20 17l-3 3" />`,
  grip: svg`<path d="M12 3.5v17 M3.5 12h17 M9.5 6 12 3.5 14.5 6 M9.5 18l2.5 2.5 2.5-2.5 M6 9.5 3.5 12 6 14.5 M18 9.5l2.5 2.5-2.5 2.5" />`,
  more: svg`<path d="M5 12v.1 M12 12v.1 M19 12v.1" stroke-width="3.5" />`,
  out: svg`<path d="M12 15V4.500 M7.5 8.500 12 4l4.500 4.500 M4.500 15v5h15v-5" />`,
  paste: svg`<path d="M8.5 5H5v15.5h14V5h-3.5 M8.5 3.5h7v4h-7Z M12 11v6 M9 14h6" />`,
  publish: svg`<path d="M4 10v4h3.500l8.500 4.500v-13L7.500 10Z M19 9.500a3.500 3.500 0 0 1 0 5" />`,
  resize: svg`<path d="m6 6 12 12 M18 10v8h-8" />`,
};

/**
 * The names are the keys of `DRAWINGS`: a new entry can be used at once, and a misspelled or
 * removed one fails in the type check.
 */
export const editingSign = (name: keyof typeof DRAWINGS) => drawSign(DRAWINGS[name]);
