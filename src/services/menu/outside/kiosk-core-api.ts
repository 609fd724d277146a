/**
 * What older applications of the restaurant call on the shell's window. Each name answers a promise, and the code behind it
 * is loaded at the first call.
 */

const core = () => import("./kiosk-core");

const getMenuItems = async (restaurantId: string) => (await core()).getMenuItems(restaurantId);

const updateMenuItem = async (restaurantId: string, itemId: string, updates: Record<string, unknown>) =>
  (await core()).updateMenuItem(restaurantId, itemId, updates);

/** What a price is, the cloud alone says. */
async function createOrderWithBackendPricing(): Promise<never> {
  throw new Error(
    "❌ createOrderWithBackendPricing is DISABLED. Use createOrderWithCloudFunctions() instead.",
  );
}

const updateOrderPayment = async (
  restaurantId: string,
  orderId: string,
  paymentStatus: string,
  paymentType?: string,
) => (await core()).updateOrderPayment(restaurantId, orderId, { paymentStatus, paymentType });

/** The same four stand on the window by themselves. */
export const kioskFunctions = {
  getMenuItems,
  updateMenuItem,
  createOrderWithBackendPricing,
  updateOrderPayment,
};

export const kioskCoreAPI = {
  getMenuItems,
  updateMenuItem,
  createOrder: createOrderWithBackendPricing,
  updateOrderPayment,
};
