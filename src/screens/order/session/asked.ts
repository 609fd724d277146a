import { randomUuid } from "../../../base/ids";
import { firstText, messageOf, textOf } from "../../../base/text";
import { delay } from "../../../base/wait";
import { bringOrder } from "../../../services/counter/bring-order";
import { getOrdersStore } from "../../../services/counter/orders";
import { readLocalDraftOrder } from "../../../services/orders/drafts";
import { readResolvedOrder } from "../../../services/orders/resolves";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { showToast } from "../../../ui/overlays/toast";
import { openOrder } from "./open";
import { whileAsleep } from "./sleep";

/** Without a shell around the screen its address can name the order or the payment draft that is to be changed. */
export async function openAskedOrder(isReady: Promise<unknown>): Promise<void> {
  const asked = readAddress();
  if (!asked) return;
  const say = (text: string, kind: "info" | "success" | "error", ttlMs: number) =>
    showToast(text, kind, { place: "left", ttlMs });
  say("Loading order…", "info", 2000);
  try {
    // a dish that is tapped meanwhile would be gone with the cart that the order takes the place of
    const { order, mode } = await whileAsleep(() => isReady.then(() => find(asked)));
    if (openOrder(order, { nonce: randomUuid(), mode }))
      say(`Edit mode: Order #${getDisplayNumber(order)}`, "success", 2500);
    // after a reload the order goes on, or is over
    forgetAddress();
  } catch (error) {
    say(`Failed to load order: ${messageOf(error)}`, "error", 6500);
  }
}

interface Asked {
  id: string;
  isDraft: boolean;
}

function readAddress(): Asked | undefined {
  const said = new URLSearchParams(location.search);
  const draftId = said.get("draftEdit") === "1" ? textOf(said.get("draftId")) : "";
  if (draftId !== "") return { id: draftId, isDraft: true };
  const isEdit = said.get("edit") === "1" || said.get("panelEdit") === "1";
  const id = isEdit ? firstText(said.get("editOrderId"), said.get("orderId")) : "";
  return id === "" ? undefined : { id, isDraft: false };
}

function forgetAddress(): void {
  const address = new URL(location.href);
  for (const name of ["edit", "panelEdit", "editOrderId", "orderId", "draftEdit", "draftId"])
    address.searchParams.delete(name);
  history.replaceState(history.state, "", address);
}

async function find({ id, isDraft }: Asked): Promise<{ order: OrderRow; mode: "edit" | "draft" }> {
  const isOrderNow = readResolvedOrder(id) !== undefined;
  const draft = isDraft && !isOrderNow ? await awaitDraft(id) : undefined;
  if (draft) return { order: draft, mode: "draft" };
  const order = await bringOrder({ orderId: id });
  if (!order) throw new Error("Order not found.");
  return { order, mode: "edit" };
}

/** Another window may still be storing it. */
async function awaitDraft(id: string): Promise<OrderRow | undefined> {
  for (let tries = 0; tries < 10; tries++) {
    const draft = readLocalDraftOrder(id);
    if (draft) {
      // its change is to be part of it at once
      getOrdersStore()?.upsertLocalDraft(draft);
      return draft;
    }
    await delay(300);
  }
  return undefined;
}
