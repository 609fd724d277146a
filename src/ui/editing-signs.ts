import { svg } from "lit-html";
import { drawSign } from "./signs";

/** Those that only screens need on which menus are made. */
const DRAWINGS = {
  copy: svg`<path d="M8.5 8.5h11.5v11.5h-11.5Z M15.5 8.5v-4.5h-11.5v11.5h4.5" />`,
  grip: svg`<path d="M12 3.5v17 M3.5 12h17 M9.5 6 12 3.5 14.5 6 M9.5 18l2.5 2.5 2.5-2.5 M6 9.5 3.5 12 6 14.5 M18 9.5l2.5 2.5-2.5 2.5" />`,
  out: svg`<path d="M12 15V4.500 M7.5 8.500 12 4l4.500 4.500 M4.500 15v5h15v-5" />`,
  publish: svg`<path d="M4 10v4h3.500l8.500 4.500v-13L7.500 10Z M19 9.500a3.500 3.500 0 0 1 0 5" />`,
  resize: svg`<path d="m6 6 12 12 M18 10v8h-8" />`,
};

export const editingSign = (name: keyof typeof DRAWINGS) => drawSign(DRAWINGS[name]);
