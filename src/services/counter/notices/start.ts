/*
 * Sets off the watchers of a counter's orders and money, which then run on their own, as nothing
 * is handed back to stop them. The page lends some of them its editor or its selected order.
 */
import type { CounterPage } from "../page";
import { endDeadDatabase } from "./dead-database";
import { tellHowWorkEnds } from "./how-work-ends";
import { tellOfLateOrders } from "./late-orders";
import { tellOfLostOrders } from "./lost-orders";
import { tellOfMissingTaxRate } from "./missing-tax-rate";
import { tellOfPriceMismatches } from "./price-mismatch";
import { tellOfRefusedEdits } from "./refused-edits";
import { tellOfRefusedVoids } from "./refused-voids";
import { tellOfRefusedWork } from "./refused-work";
import { tellOfUnsavedParts } from "./unsaved-parts";
import { tellOfWaitingPayouts } from "./waiting-payouts";

/** All that a counter has to hear of its orders and its money, whatever it is showing. */
export function startNotices(page: CounterPage): void {
  tellOfPriceMismatches();
  tellOfRefusedVoids();
  tellOfRefusedEdits(page);
  tellOfUnsavedParts(page);
  // Refused edits that the call for them handles are left out here, so none is told twice.
  tellOfRefusedWork(page);
  tellOfWaitingPayouts();
  tellOfLateOrders();
  tellOfLostOrders();
  tellHowWorkEnds();
  endDeadDatabase();
  tellOfMissingTaxRate();
}
