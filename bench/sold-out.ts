/**
 * What is sold out, with 2,000 rows on a slow till: the list follows the typing, and each letter shows its effect in the next
 * frame, which leaves 16 ms of work.
 */
import { measureInPage } from "./page";

await measureInPage("sold-out-page.ts", "sold out", { slowedBy: 4 });
