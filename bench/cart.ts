/**
 * A cart of 100 lines on a slow till: a tap shows its effect in the next frame, which leaves 16 ms of work, and a changed
 * line redraws its own row.
 */
import { measureInPage } from "./page";

await measureInPage("cart-page.ts", "cart", { slowedBy: 4 });
