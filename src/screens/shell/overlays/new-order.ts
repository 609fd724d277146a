import { randomUuid } from "../../../base/ids";
import { ifFree } from "../../../base/store";
import { messageOf, recordOf, textOf } from "../../../base/text";
import { HOUR } from "../../../base/time";
import { orderCart } from "../../../services/cart/cart";
import { showPanelWarningBanner } from "../../../services/counter/notices/warning-banner";
import { getOrdersStore, keepOrder } from "../../../services/counter/orders";
import { onMessage, sendMessage } from "../../../services/frames/frames";
import type { FrameMessages } from "../../../services/frames/messages";
import { branchKey } from "../../../services/identity/branch-key";
import { findRestaurantContext } from "../../../services/identity/context";
import { wasHandedOver } from "../../../services/orders/hand-over";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import { orderIdOf } from "../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../services/orders/today";
import { hurry, QUEUES } from "../../../services/outbox/tasks";
import { showToast } from "../../../ui/overlays/toast";
import { orderScreenAddress } from "../boot/frames";
import { openNewOrder } from "../header/hooks";
import { isPaidInFull, PAID_ORDER_ACTION_MESSAGES } from "../panel/footer/footer-state";
import { editOrder } from "../panel/hooks";
import { coverCheckout } from "./checkout-cover";
import { createOverlay, type Overlay } from "./overlay";
import { openPayment, paymentClosed } from "./payment";

/** The order screen: for a new order, or for one that is changed. */

let overlay: Overlay;
/** Of the opening that has not ended yet. What another one still has to say neither closes nor opens anything. */
let nonce = "";
let letGo = () => {};
/** The tab keeps it, so that a reload leads back to an order that is half done. */
const UNFINISHED = "ps:v2:orderScreenOpenedFor";

export function startNewOrder(): void {
  overlay = createOverlay({
    id: "m2Overlay",
    frameId: "m2Frame",
    title: "New Order",
    texts: {
      loading: "Opening New Order…",
      slow: "Failed to load menu. Try Reload or check login.",
      loaded: "Menu loaded.",
    },
    parameters: ["viewId", "branchId"],
    onClose() {
      letGo();
      sessionStorage.removeItem(branchKey(UNFINISHED));
      send("zuriz-ivere:m2:hide", {});
    },
  });
  openNewOrder.fill(() => open(beginOrder));
  editOrder.fill(editInOrderScreen);
  // nobody is choosing from the menu then
  paymentClosed.listen(() => send("zuriz-ivere:m2:apply-menu-update", {}));
  onMessage(() => [overlay.frame.contentWindow], {
    "m2:done": finish,
    "zuriz-ivere:price-mismatch": ({ message }) => {
      showPanelWarningBanner(textOf(message));
    },
  });
  const unfinished = sessionStorage.getItem(branchKey(UNFINISHED));
  // the screen knows by the nonce that it goes on, also with the change of an order
  if (unfinished) open(beginOrder, unfinished);
  // another window of this till may be taking that order: only the first one goes on with it, and stays the first
  ifFree(branchKey(UNFINISHED), async () => {
    const left = await findLeftOrder();
    if (left && nonce === "") open(beginOrder, left);
    return new Promise(() => {});
  });
}

/** Later the guest has gone. */
const WAITS_FOR = HOUR;

/** A till that was switched off has forgotten its tabs, and still has the cart. */
async function findLeftOrder(): Promise<string> {
  const cart = orderCart("shell");
  const { mode, key, nonce } = recordOf(cart.readNotes().session);
  const isLeft = cart.lines.length > 0 && mode === "new" && Math.abs(Date.now() - cart.changedAt) < WAITS_FOR;
  const isTaken = async (clientOrderId: string) =>
    getOrdersStore()?.find({ clientOrderId }) !== undefined || (await wasHandedOver(clientOrderId));
  return isLeft && !(await isTaken(textOf(key))) ? textOf(nonce) : "";
}

export function isNewOrderOpen(): boolean {
  return overlay.isOpen();
}

/** Escape is the screen's own Back: it asks before it throws away what was tapped. */
export function leaveNewOrder(): void {
  overlay.leave(() => send("zuriz-ivere:m2:back", {}));
}

function editInOrderScreen(order: TodayOrderRow, addedItems: readonly OrderItem[] = []): void {
  keepOrder(order);
  if (isPaidInFull([order])) showToast(PAID_ORDER_ACTION_MESSAGES.edit, "info", { ttlMs: 3_200 });
  const orderId = orderIdOf(order);
  letGo();
  letGo = getOrdersStore()?.keepOpen({ orderId }) ?? letGo;
  const draftId = textOf(order.__localDraftId);
  const branchId = textOf(order.branch) || (findRestaurantContext()?.branch ?? "");
  open((__nonce) => {
    if (order.__isLocalDraft && draftId !== "") {
      send("zuriz-ivere:m2:edit-local-draft", { __nonce, payload: { draftId } });
    } else {
      const editPrefill = { ...order };
      send("zuriz-ivere:m2:edit-order", {
        __nonce,
        payload: { orderId, branchId, editPrefill, addedItems: [...addedItems] },
      });
    }
  });
}

const beginOrder = (__nonce: string) => send("zuriz-ivere:m2:new-order", { __nonce });

function open(command: (nonce: string) => void, own = `n${randomUuid()}`): void {
  nonce = own;
  sessionStorage.setItem(branchKey(UNFINISHED), own);
  overlay.open(orderScreenAddress(), () => command(own));
}

function send<Type extends keyof FrameMessages>(type: Type, fields: FrameMessages[Type]): void {
  sendMessage(overlay.frame.contentWindow, type, fields);
}

function finish(message: FrameMessages["m2:done"]): void {
  if (nonce === "" || textOf(message.__nonce) !== nonce) return;
  nonce = "";
  if (message.backgroundSave) {
    showToast("Saving changes…", "info", { ttlMs: 2_000 });
    hurry(QUEUES.orderEdits);
  }
  const reference = {
    orderId: textOf(message.orderId),
    draftId: textOf(message.draftId),
    orderNumber: textOf(message.orderNumber).replace(/^#/, ""),
  };
  const isPaid = message.action === "checkout" && !message.cancelled;
  if (isPaid && (reference.orderId || reference.draftId)) {
    // covered first: else the board draws between the two screens, and payment comes late
    coverCheckout(() => {
      overlay.close();
      return openPayment(reference);
    }).catch((error) => showToast(`Could not open payment: ${messageOf(error)}`, "error", { ttlMs: 4_000 }));
  } else overlay.close();
}
