import { randomUuid } from "../../../base/ids";
import { firstText, messageOf } from "../../../base/text";
import { bringOrder } from "../../../services/counter/bring-order";
import { whyNoEdit } from "../../../services/orders/rules/edits/why-no-edit";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import { showToast } from "../../../ui/overlays/toast";
import { whileAsleep } from "../../../ui/sleep";
import { endOrder } from "./leave";
import { openOrder } from "./open";

/** Without a shell around the screen its address can name the order that is to be changed. */
export async function openAskedOrder(isReady: Promise<unknown>): Promise<void> {
  const orderId = readAddress();
  if (orderId === "") return;
  const say = (text: string, kind: "info" | "success" | "error", ttlMs: number) =>
    showToast(text, kind, { place: "left", ttlMs });
  say("Loading order…", "info", 2000);
  try {
    // a dish that is tapped meanwhile would be gone with the cart that the order takes the place of
    const order = await whileAsleep(() => isReady.then(() => bringOrder({ orderId })));
    const why = order ? whyNoEdit(order) : "Order not found.";
    if (!order || why) throw new Error(why);
    const number = getDisplayNumber(order);
    const isOver = await endOrder({
      title: `Open Order #${number}?`,
      message: "The current cart will be cleared.",
      confirmLabel: "Open and Clear Cart",
      cancelLabel: "Continue Order",
    });
    if (isOver && openOrder(order, { nonce: randomUuid(), mode: "edit" }))
      say(`Edit mode: Order #${number}`, "success", 2500);
    // after a reload the order goes on, or is over
    forgetAddress();
  } catch (error) {
    say(`Failed to load order: ${messageOf(error)}`, "error", 6500);
  }
}

/** Older screens call an order that was not in the cloud yet a draft. */
const FLAGS = ["edit", "panelEdit", "draftEdit"];
const IDS = ["editOrderId", "draftId", "orderId"];

function readAddress(): string {
  const said = new URLSearchParams(location.search);
  const isEdit = FLAGS.some((name) => said.get(name) === "1");
  return isEdit ? firstText(...IDS.map((name) => said.get(name))) : "";
}

function forgetAddress(): void {
  const address = new URL(location.href);
  for (const name of [...FLAGS, ...IDS]) address.searchParams.delete(name);
  history.replaceState(history.state, "", address);
}
