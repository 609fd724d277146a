import { startOrders } from "../../../src/screens/shell/boot/orders";
import { getRestaurantContext } from "../../../src/services/identity/context";

/** The shell of a till, without its look. */

export { voidOrder } from "../../../src/screens/shell/panel/footer/void";

startOrders(getRestaurantContext());

/** Today's orders and the ledger; nothing until they are there. */
export const findOrders = () => window.__psV2TodayOrdersStore;
export const findLedger = () => window.__psV2EventOrderStore;
