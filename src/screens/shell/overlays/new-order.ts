import { randomUuid } from "../../../base/ids";
import { messageOf, recordOf, textOf } from "../../../base/text";
import { orderCart } from "../../../services/cart/cart";
import { bringOrder } from "../../../services/counter/bring-order";
import {
  coverBoard,
  findOrder,
  getOrdersStore,
  keepOrder,
  ordersRead,
} from "../../../services/counter/orders";
import { onMessage, sendMessage } from "../../../services/frames/frames";
import type { FrameMessages } from "../../../services/frames/messages";
import { branchKey } from "../../../services/identity/branch-key";
import { findRestaurantContext } from "../../../services/identity/context";
import { wasEditedSince } from "../../../services/orders/edits/send-edit";
import { wasHandedOver } from "../../../services/orders/hand-over";
import { onOrderResolved, readResolvedOrder } from "../../../services/orders/resolves";
import { getDisplayNumber, NUMBER_WAITS } from "../../../services/orders/rules/numbers";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import { orderIdOf } from "../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../services/orders/today";
import { recovered } from "../../../services/outbox/journal";
import { hurry, QUEUES } from "../../../services/outbox/tasks";
import { showToast } from "../../../ui/overlays/toast";
import { orderScreenAddress } from "../boot/frames";
import { openNewOrder } from "../header/hooks";
import { isAddOnly, PAID_ORDER_ACTION_MESSAGES } from "../panel/footer/footer-state";
import { editOrder } from "../panel/hooks";
import { getWindowName } from "../window-name";
import { coverCheckout } from "./checkout-cover";
import { createOverlay, type Overlay } from "./overlay";
import { openPayment, paymentClosed } from "./payment";

/** The order screen: for a new order, or for one that is changed. */

let overlay: Overlay;
/** Of the opening that has not ended yet. What another one still has to say neither closes nor opens anything. */
let nonce = "";
let letGo = () => {};
/** The tab keeps it, so that a reload leads back to an order that is half done. A copy of the tab has another name. */
const unfinishedKey = () => branchKey(`ps:v2:orderScreenOpenedFor:${getWindowName()}`);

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
    takesNextTap: true,
    onClose() {
      letGo();
      sessionStorage.removeItem(unfinishedKey());
      send("zuriz-ivere:m2:hide", {});
    },
  });
  openNewOrder.fill(() => {
    const opening = open(beginOrder);
    if (!opening) return;
    const hide = showToast("Opening New Order…", "info", { place: "left", ttlMs: -1 });
    void opening.then(hide);
  });
  editOrder.fill(editInOrderScreen);
  // nobody is choosing from the menu then
  paymentClosed.listen(() => send("zuriz-ivere:m2:apply-menu-update", {}));
  onMessage(() => [overlay.frame.contentWindow], {
    "m2:done": finish,
  });
  const unfinished = sessionStorage.getItem(unfinishedKey());
  // the screen knows by the nonce that it goes on, also with the change of an order; it reads its cart as it loads
  const left = unfinished ? recovered.then(() => ({ own: unfinished })) : findLeftOrder();
  void left.then((opening) => {
    if (opening && nonce === "") open(beginOrder, opening);
  });
}

interface Opening {
  /** Its nonce. The screen knows by it that something goes on. */
  own?: string;
  heading?: string;
}

const EDIT = "Edit Order";

/** A till that was switched off has forgotten its tabs, and still has the cart. */
async function findLeftOrder(): Promise<Opening | undefined> {
  await recovered;
  const cart = orderCart(getWindowName());
  const { mode, key, order, ...session } = recordOf(cart.readNotes().session);
  const [own, clientOrderId] = [textOf(session.nonce), textOf(key)];
  if (!cart.isWaiting || own === "") return undefined;
  if (mode !== "new") {
    const isSaved = await wasEditedSince(recordOf(order), cart.changedAt);
    return isSaved ? undefined : { own, heading: EDIT };
  }
  const isTaken = getOrdersStore()?.find({ clientOrderId }) || (await wasHandedOver(clientOrderId));
  return isTaken ? undefined : { own };
}

/** An order whose change goes on stays over midnight, as it would have without the reload. */
async function holdLeftOrder(own: string): Promise<void> {
  await ordersRead;
  const session = recordOf(orderCart(getWindowName()).readNotes().session);
  const orderId = textOf(recordOf(session.order).id);
  if (session.nonce !== own || session.mode === "new" || orderId === "") return;
  await bringOrder({ orderId }).catch((error) => console.warn("[ORDER] Not among today's orders:", error));
  if (nonce === own && overlay.isOpen()) letGo = getOrdersStore()?.keepOpen({ orderId }) ?? letGo;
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
  const orderId = orderIdOf(order);
  letGo();
  letGo = getOrdersStore()?.keepOpen({ orderId }) ?? letGo;
  const branchId = textOf(order.branch) || (findRestaurantContext()?.branch ?? "");
  const payload = { orderId, branchId, editPrefill: { ...order }, addedItems: [...addedItems] };
  const command = (__nonce: string) => send("zuriz-ivere:m2:edit-order", { __nonce, payload });
  open(command, { heading: EDIT });
  if (isAddOnly(order)) showToast(PAID_ORDER_ACTION_MESSAGES.edit, "info", { place: "left", ttlMs: 3_200 });
}

const beginOrder = (__nonce: string) => send("zuriz-ivere:m2:new-order", { __nonce });

/** Answers like the overlay. */
function open(
  command: (nonce: string) => void,
  { own: left, heading }: Opening = {},
): Promise<void> | undefined {
  const own = left ?? `n${randomUuid()}`;
  nonce = own;
  if (left) void holdLeftOrder(own);
  sessionStorage.setItem(unfinishedKey(), own);
  return overlay.open(orderScreenAddress(), () => command(own), heading);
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
    orderNumber: textOf(message.orderNumber).replace(/^#/, ""),
  };
  // the order screen is covered before anybody could read it there
  if (message.mode === "new" && message.action === "kitchen" && !message.cancelled) {
    tellNumber(reference.orderId);
    tellOfNoKitchen().catch(() => {});
  }
  const isPaid = message.action === "checkout" && !message.cancelled;
  if (isPaid && reference.orderId) {
    // covered all the time: else the board draws between the two screens, and payment comes late
    const reveal = coverBoard();
    overlay.close();
    try {
      const opening = openPayment(reference);
      if (opening) coverCheckout(opening);
    } catch (error) {
      showToast(`Could not open payment: ${messageOf(error)}`, "error", { ttlMs: 4_000 });
    }
    reveal();
  } else overlay.close();
}

/**
 * Somebody says it aloud. It is the cloud's, as another till may have given this one's guess to another guest in the same second.
 */
function tellNumber(orderId: string): void {
  const tell = () => {
    clearTimeout(late);
    end();
    const order = findOrder({ orderId });
    // it was taken back before the cloud had it
    if (!order) return;
    showToast(`✅ Kitchen #${getDisplayNumber(order)} (local + cloud sync)`, "success", {
      place: "left",
      ttlMs: 2_600,
    });
  };
  const late = setTimeout(tell, readResolvedOrder(orderId) ? 0 : NUMBER_WAITS);
  const end = onOrderResolved((reference) => {
    if (reference === orderId) tell();
  });
}

let isKitchenLookedFor = false;

/** In a new branch nobody reads what is sent there. Once a start is enough: some cook without any screen. */
async function tellOfNoKitchen(): Promise<void> {
  if (isKitchenLookedFor) return;
  const [{ areKitchenPrintersKnown, getKitchenPrinters }, { findTicketGap }] = await Promise.all([
    import("../../../services/kitchen-print/printers"),
    import("../../../services/kitchen-print/counters"),
  ]);
  if (!areKitchenPrintersKnown() || getKitchenPrinters().length > 0) return;
  const gap = await findTicketGap();
  isKitchenLookedFor = true;
  if (gap !== "") showToast(gap, "error", { ttlMs: 8_000 });
}
