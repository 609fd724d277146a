/**
 * The reports of a month with 8,000 orders, on a processor that is four times slower: a tap on a filter or a column shows
 * its effect in the next frame, which leaves 16 ms. What is read comes day by day, so that the shell beside it goes on.
 */
import { measureInPage } from "./page";

await measureInPage("reports-page.ts", "a month of reports", { slowedBy: 4, starts: 5 });
