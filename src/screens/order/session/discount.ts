import { fromCents } from "../../../base/money";
import { messageOf, recordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { callCloud } from "../../../services/cloud/functions";
import { sendMessage } from "../../../services/frames/frames";
import {
  DISCOUNT_PUT_BACK,
  insteadOfDiscounts,
  sendDiscount,
  unconfirmedDiscounts,
} from "../../../services/orders/edits/send-discount";
import { queueEdit } from "../../../services/orders/edits/send-edit";
import { cloudIdOf } from "../../../services/orders/resolves";
import { orderDiscountOf } from "../../../services/orders/rules/discount";
import { detailsBefore, joinDetailsBefore } from "../../../services/orders/rules/edits/details";
import { moneyOf } from "../../../services/orders/rules/money/money";
import type { DiscountType } from "../../../services/orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../../../services/orders/rules/order-row";
import { getTaxRate } from "../../../services/orders/tax-rate";
import { isUnreached } from "../../../services/outbox/failure";
import type { EditWork } from "../../../services/outbox/rules/work";
import { showToast } from "../../../ui/overlays/toast";
import { change, getState, type OrderScreen } from "../state";
import { noteStart } from "./details";
import { shellWindow } from "./tell-shell";

type Discount = OrderScreen["discount"];

/** Of an order, or of a cart that has kept its own. */
export function discountOf(order: object): Discount {
  const { type, value } = recordOf(recordOf(order).orderDiscount);
  return orderDiscountOf(order) ?? orderDiscountOf({ discountType: type, discountValue: value });
}

/** Tells of a new discount while an order is changed: the shell, and the cloud once it has the order. */
export function noteDiscount(): void {
  const { session, discount } = getState();
  if (session.mode !== "edit" || !session.order) return;
  showToast(discount ? "Applying discount…" : "Clearing discount…", "info", { place: "left", ttlMs: 1200 });
  tell(session.order, discount);
  // others may see an earlier one by now, so the save says it even when it is as it was
  const { discountType, ...others } = session.startDetails ?? {};
  noteStart(others);
}

/**
 * The discount is the one change that others see before the order is saved. By then nobody may look at this screen any
 * more, so it goes back by the queue, as a change of the order that leaves its lines alone.
 */
export function putDiscountBack(): void {
  const { order, startItems = [], startDetails, told } = getState().session;
  // until it is told, nobody else has seen another one
  if (!order || !startDetails || startDetails.discountType !== undefined) return;
  const before = discountOf(order);
  tellShell(order, before);
  const cloudOrderId = cloudIdOf(order);
  if (!cloudOrderId) return;
  const terms = { discountType: before?.type ?? null, discountValue: before?.value ?? 0 };
  const edit: EditWork = {
    orderId: cloudOrderId,
    cloudOrderId,
    clientOrderId: order.clientOrderId ?? cloudOrderId,
    items: [...startItems],
    startItems,
    editedReason: DISCOUNT_PUT_BACK,
    editedSource: "m2_edit",
    ...terms,
    detailsBefore: joinDetailsBefore(detailsBefore(order, terms), told, unconfirmedDiscounts(cloudOrderId)),
    ...insteadOfDiscounts(cloudOrderId),
  };
  try {
    queueEdit(edit);
  } catch (error) {
    showToast(`Sync failed: ${messageOf(error)}`, "error", { place: "left", ttlMs: -1 });
  }
}

/** The cloud hears of one change after the other. */
let last: Promise<unknown> = Promise.resolve();

function tell(order: OrderRow, discount: Discount): void {
  tellShell(order, discount);
  const orderId = cloudIdOf(order);
  if (!orderId) return;
  const request = { orderId, ...(discount ? withinOrder(order, discount) : { type: null, value: 0 }) };
  const terms = { discountType: request.type, discountValue: request.value };
  const { session } = getState();
  change({ session: { ...session, told: joinDetailsBefore(session.told, detailsBefore(terms, terms)) } });
  // once the change of the order is over, its save or its end has said which discount holds
  const isOpen = () => getState().session.order === order;
  last = last
    .then(() => isOpen() && sendDiscount(request, (named) => callCloud("setOrderDiscount", named)))
    .catch((error) => {
      const [text, look] = isUnreached(error)
        ? (["The cloud does not answer. The discount is saved with the order.", "info"] as const)
        : ([`Sync failed: ${messageOf(error)}`, "error"] as const);
      showToast(text, look, { place: "left", ttlMs: 2.5 * SECOND });
    });
}

/** The cloud takes off no more than the order costs there. The rest is off dishes that only the save brings. */
function withinOrder(order: OrderRow, { type, value }: NonNullable<Discount>) {
  const most: Record<DiscountType, number> = { percent: 100, cash: fromCents(moneyOf(order).subtotal) };
  return { type, value: Math.min(value, most[type]) };
}

function tellShell(order: OrderRow, discount: Discount): void {
  const { taxRate = getTaxRate() } = getState();
  sendMessage(shellWindow(), "zuriz-ivere-v2:discount-optimistic", {
    orderId: orderIdOf(order),
    ...(order.clientOrderId && { clientOrderId: order.clientOrderId }),
    discountType: discount?.type ?? "",
    discountValue: discount?.value ?? 0,
    // an exemption that was only tapped is nobody's yet, and goes with a change that is discarded
    taxRate,
    taxExempt: order.taxExempt === true,
  });
}
