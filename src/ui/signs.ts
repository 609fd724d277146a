/*
 * Holds the drawings for the signs of the interface and wraps them for display. `DRAWINGS` keeps
 * only the inner shapes; `sign` picks one by name and hands it to `drawSign`, which puts the
 * `<svg>` element around it. The shapes are made with `svg` rather than `html`, because lit-html
 * would otherwise create them as HTML elements, which a browser does not draw. They are built once
 * when the module loads and shared by whoever shows them.
 */
import { html, svg, type TemplateResult } from "lit-html";
import "./look";

/** Line drawings on a grid of 24, in the colour and size of the text beside them. */
const DRAWINGS = {
  alert: svg`<path d="M12 4 21.5 20h-19Z M12 10v4.5 M12 17.4v.1" />`,
  back: svg`<path d="M14.5 5.5 8 12l6.5 6.5" />`,
  backspace: svg`<path d="M9 5.5h11.5v13H9L3 12Z M11.8 9.4l5.2 5.2 M17 9.4l-5.2 5.2" />`,
  banknote: svg`<path d="M2.5 6.5h19v11h-19Z M6 10v4 M18 10v4" /><circle cx="12" cy="12" r="2.4" />`,
  calendar: svg`<path d="M4 6h16v14H4Z M4 10.5h16 M8 3.5V7 M16 3.5V7" />`,
  card: svg`<path d="M2.5 5.5h19v13h-19Z M2.5 10h19 M6 15h3.5" />`,
  check: svg`<path d="m5 12.8 4.6 4.7L19.2 7" />`,
  circle: svg`<circle cx="12" cy="12" r="9" />`,
  circleCheck: svg`<circle cx="12" cy="12" r="9" /><path d="m8 12.4 2.8 2.8 5.3-5.8" />`,
  circleCross: svg`<circle cx="12" cy="12" r="9" /><path d="m9 9 6 6 M15 9l-6 6" />`,
  circleHalf: svg`<circle cx="12" cy="12" r="9" /><path d="M12 3a9 9 0 0 1 0 18Z" fill="currentColor" />`,
  circleMinus: svg`<circle cx="12" cy="12" r="9" /><path d="M8 12h8" />`,
  clip: svg`<path d="m20 11.5-8.3 8.2a5.2 5.2 0 0 1-7.4-7.4L13 3.8a3.5 3.5 0 0 1 4.9 4.9l-8.4 8.4a1.7 1.7 0 0 1-2.5-2.5l7.6-7.5" />`,
  clock: svg`<circle cx="12" cy="12" r="9" /><path d="M12 7v5.3l3.4 2" />`,
  cross: svg`<path d="m6 6 12 12 M18 6 6 18" />`,
  dollar: svg`<path d="M12 3v18 M16.5 7.6C15.8 6.2 14.2 5.5 12 5.5c-2.6 0-4.5 1.2-4.5 3.2 0 4.4 9.2 2 9.2 6.5 0 2.1-2 3.3-4.7 3.3-2.5 0-4.2-.9-4.9-2.5" />`,
  down: svg`<path d="m5.5 9 6.5 6.5L18.5 9" />`,
  drawer: svg`<path d="M4.5 4.5h15v7h-15Z M2.5 11.5h19v8h-19Z M9.5 15.5h5" />`,
  forward: svg`<path d="M9.5 5.5 16 12l-6.5 6.5" />`,
  gear: svg`<circle cx="12" cy="12" r="3" /><path d="m10.2 3-.6 2.5-1.9 1.1-2.5-.7-1.8 3.1 1.9 1.8v2.4l-1.9 1.8 1.8 3.1 2.5-.7 1.9 1.1.6 2.5h3.6l.6-2.5 1.9-1.1 2.5.7 1.8-3.1-1.9-1.8v-2.4l1.9-1.8-1.8-3.1-2.5.7-1.9-1.1-.6-2.5Z" />`,
  hold: svg`<path d="M9 6v12 M15 6v12" />`,
  info: svg`<circle cx="12" cy="12" r="9" /><path d="M12 11v5.5 M12 7.6v.1" />`,
  into: svg`<path d="M12 4v10.5 M7.5 10.5 12 15l4.5-4.5 M4.5 15v5h15v-5" />`,
  leave: svg`<path d="M13.5 4H4.5v16h9 M10 12h11 M17 8l4 4-4 4" />`,
  lock: svg`<path d="M5 10.5h14v10H5Z M8 10.5V7.5a4 4 0 0 1 8 0v3 M12 14.5v2" />`,
  minus: svg`<path d="M5 12h14" />`,
  note: svg`<path d="M5 3.5h14v11.5l-5.5 5.5H5Z M13.5 20.5V15H19 M8.5 8h7 M8.5 11.5h4" />`,
  number: svg`<path d="M5.5 9h14 M4.5 15h14 M10 4 8 20 M16 4l-2 16" />`,
  offline: svg`<path d="M3 3l18 18 M8.7 15.3a4.7 4.7 0 0 1 6.6 0 M5.3 11.7a9.6 9.6 0 0 1 4-2.4 M14.5 9.2a9.6 9.6 0 0 1 4.2 2.5 M12 19v.1 M2 8.3a14.3 14.3 0 0 1 4-2.7 M11 4.6a14.3 14.3 0 0 1 11 3.7" />`,
  pencil: svg`<path d="m4 20 1-4.6L16.2 4.2a1.9 1.9 0 0 1 2.7 0l.9.9a1.9 1.9 0 0 1 0 2.7L8.6 19Z M14 6.5l3.5 3.5" />`,
  person: svg`<circle cx="12" cy="8" r="4" /><path d="M4.5 20.5c.6-4.2 3.5-6 7.5-6s6.9 1.8 7.5 6" />`,
  plate: svg`<circle cx="12" cy="12" r="5.5" /><path d="M3 4v4.5a1.5 1.5 0 0 0 3 0V4 M4.5 10v10 M20.5 20V4c-1.700 1-2.300 3.5-2.300 6.5h2.300" />`,
  plus: svg`<path d="M12 5v14 M5 12h14" />`,
  printer: svg`<path d="M7 8.5v-5h10v5 M7 17H3.5V8.5h17V17H17 M7 13.5h10v7H7Z" />`,
  puzzle: svg`<path d="M4 8h4.6a2.5 2.5 0 1 1 4.8 0H18v4.3a2.5 2.5 0 1 1 0 4.8V21H4v-4.2a2.3 2.3 0 1 0 0-4.5Z" />`,
  receipt: svg`<path d="M5.5 3.5h13v17l-2.2-1.5-2.1 1.5-2.2-1.5-2.2 1.5-2.1-1.5-2.2 1.5Z M9 8.5h6 M9 12.5h6" />`,
  refresh: svg`<path d="M20 11a8 8 0 0 0-14.3-3.7L4 9.2 M4 4.5v4.7h4.7 M4 13a8 8 0 0 0 14.3 3.7l1.7-1.9 M20 19.5v-4.7h-4.7" />`,
  scissors: svg`<circle cx="6" cy="6.5" r="2.7" /><circle cx="6" cy="17.5" r="2.7" /><path d="M8.3 8.2 20 18 M8.3 15.800 20 6" />`,
  search: svg`<circle cx="10.8" cy="10.8" r="6.8" /><path d="m16 16 4.8 4.8" />`,
  star: svg`<path d="m12 3.5 2.6 5.4 5.9.8-4.3 4.1 1 5.900-5.200-2.800-5.200 2.800 1-5.900-4.300-4.100 5.900-.8Z" />`,
  tag: svg`<path d="M3.5 12.7V3.5h9.2l8 8-9.2 9.2Z M8 8v.1" />`,
  trash: svg`<path d="M4 6.5h16 M9 6.5v-3h6v3 M6 6.5l1 14h10l1-14 M10 10.5v6 M14 10.5v6" />`,
  up: svg`<path d="m5.5 15 6.5-6.5 6.5 6.5" />`,
};

/**
 * Follows the table by itself: a new drawing is a valid name at once, and renaming one turns its
 * old uses, such as those in `SIGNS` of `toast.ts`, into type errors.
 */
export type SignName = keyof typeof DRAWINGS;

/**
 * There is no fallback for a name forced past the type: the lookup gives undefined, and lit-html
 * renders an empty frame. When a place changes from one name to another, the outer element stays
 * and only the shapes in it are replaced.
 */
export const sign = (name: SignName) => drawSign(DRAWINGS[name]);

/** Says nothing to a screen reader: the text beside it does. */
export function drawSign(drawing: TemplateResult) {
  // Whatever is passed in has to be an `svg` fragment that fits 0 to 24 both ways, with room for
  // its line: the circle of `circleCheck`, radius 9 around 12, reaches from 3 to 21. No width or
  // height is set here, so the size has to come from the styles for `ui-sign`. Since the drawing
  // is hidden from screen readers, a button that shows nothing else needs a label of its own.
  return html`<svg class="ui-sign" viewBox="0 0 24 24" aria-hidden="true">${drawing}</svg>`;
}
