import { SECOND } from "../../../src/base/time";
import { startKitchen } from "../../../src/screens/kitchen-app/kitchen";
import { getRestaurantContext } from "../../../src/services/identity/context";

/** A page of the kitchen without its look: it has the counters print what is ordered. Tries until it works. */
export function openKitchen(): void {
  startKitchen(getRestaurantContext().branch, () => {}).catch(() => setTimeout(openKitchen, 5 * SECOND));
}
