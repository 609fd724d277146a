/**
 * The quick menu of 2,000 items and 400 groups on a slow till: a tap shows its effect in the next frame, which leaves
 * 16 ms of work. No step by which a new copy arrives takes longer either.
 */
import { measureInPage } from "./page";

await measureInPage("quick-menu-page.ts", "quick menu", { slowedBy: 4 });
