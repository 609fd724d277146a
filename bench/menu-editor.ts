/**
 * The photo menu on a slow till, with 100 lines in its cart: a tap shows its effect in the next frame, which leaves 16 ms of
 * work, also the one that opens a page of 40 cards.
 */
import { measureInPage } from "./page";

await measureInPage("menu-editor-page.ts", "menu editor", { slowedBy: 4 });
