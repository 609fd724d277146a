/**
 * What today's orders cost on a slow till on a day with 1,000 of them. Work between two drawings has 16 ms; taking an order
 * has to cost in the evening what it costs in the morning.
 */
import { measureInPage } from "./page";

await measureInPage("today-page.ts", "today's orders", { slowedBy: 4 });
