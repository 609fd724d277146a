/**
 * What the order ledger costs on a day with 1,000 orders: a change has to take in the evening what it takes in the
 * morning, and the whole day has to be there before the board is drawn first.
 */
import { measureInPage } from "./page";

await measureInPage("ledger-page.ts", "ledger");
