/**
 * The board on a day with 500 orders: a tap shows its effect in the next frame, which leaves 16 ms of work, and a
 * changed order redraws its own card.
 */
import { measureInPage } from "./page";

await measureInPage("board-page.ts", "board");
