/**
 * What is sold out, with 2,000 rows on a slow till: the list follows the typing, so each letter may cost 50 ms of work.
 */
import { measureInPage } from "./page";

await measureInPage("sold-out-page.ts", "sold out", { slowedBy: 4 });
