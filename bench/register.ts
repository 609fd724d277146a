/**
 * The register's list on a slow till on a day with 500 orders: a tap shows in the next frame, and a changed order redraws its
 * own row. Its page loads no more than the order screen does, whose menu it borrows; `shell.ts` has the figures of all pages.
 */
import { measureInPage } from "./page";

await measureInPage("register-page.ts", "register", { slowedBy: 4 });
