import { firstText, messageOf } from "../../../base/text";
import { findInCloud } from "../../../services/orders/find-in-cloud";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import { showToast } from "../../../ui/overlays/toast";
import { getState } from "../state";
import { openOrder } from "./open";
import { whileAsleep } from "./sleep";

/** Without a shell around the screen its address can name the order that is to be changed. */
export async function openAskedOrder(): Promise<void> {
  const address = new URLSearchParams(location.search);
  const orderId = firstText(address.get("editOrderId"), address.get("orderId"));
  const isAsked = address.get("edit") === "1" || address.get("panelEdit") === "1";
  const nonce = `address:${orderId}`;
  // after a reload it goes on, or is over
  if (!isAsked || orderId === "" || getState().session.nonce === nonce) return;
  showToast("Loading order…", "info", { place: "left", ttlMs: 2000 });
  try {
    // a dish that is tapped meanwhile would be gone with the cart that the order takes the place of
    const order = await whileAsleep(() => findInCloud({ orderId }));
    if (!order) throw new Error("Order not found.");
    if (openOrder(order, { nonce, mode: "edit" }))
      showToast(`Edit mode: Order #${getDisplayNumber(order)}`, "success", { place: "left", ttlMs: 2500 });
  } catch (error) {
    showToast(`Failed to load order: ${messageOf(error)}`, "error", { place: "left", ttlMs: 6500 });
  }
}
