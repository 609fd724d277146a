/** An order of 100 lines taken apart on a slow till: a tap shows its effect in the next frame, which leaves 16 ms of work. */
import { measureInPage } from "./page";

await measureInPage("split-page.ts", "split", { slowedBy: 4 });
