import { centsOf } from "../../base/money";
import { firstText, recordOf, textOf } from "../../base/text";
import { readTime } from "../../base/time";
import { getPanelDeviceId } from "../devices/panel-id";
import { getRestaurantContext } from "../identity/context";
import { Brain } from "../menu/brain";
import type { QuickItem } from "../menu/rules/menu-types";
import { quickBehaviorOf } from "../menu/rules/quick/quick-levels";
import { addOnGroup, namesOf } from "../menu/rules/quick/quick-tree";
import { isTaken, NotYetError } from "../outbox/failure";
import { startOutbox } from "../outbox/outbox";
import type { OutboxTask } from "../outbox/rules/task";
import type { CheckoutWork } from "../outbox/rules/work";
import { QUEUES, type TaskOf } from "../outbox/tasks";
import { resolveCloudOrderId } from "./cloud-order-id";
import { queueEdit, sendEdit } from "./edits/send-edit";
import { findInCloud } from "./find-in-cloud";
import { createOrderWithCloudFunctions } from "./place-order";
import { writeResolvedOrder } from "./resolves";
import { customerFields, readCustomerInfo } from "./rules/customer-info";
import { readKitchenTexts } from "./rules/items/kitchen-texts";
import { passingFields } from "./rules/metadata";
import { getDisplayNumber } from "./rules/numbers";
import type { ClientOrderId, OrderItem, OrderMetadata, PlaceOrderResponse } from "./rules/order-document";
import type { OrderRow } from "./rules/order-row";
import { HELD_BACK } from "./rules/state";

/** Sends the orders that the order screen has handed over, from its first call on. */
export const getCheckoutOutbox = () => startOutbox(QUEUES.checkout, sendCheckout);

/** The menu editor hands its orders over likewise. This sends what one of an older version has left. */
export const getMenuEditorOutbox = () => startOutbox(QUEUES.menuEditorCheckout, placeTaken);

async function sendCheckout(task: TaskOf<typeof QUEUES.checkout>): Promise<unknown> {
  if (task.type === "m2_editOrder") {
    return sendEdit({ ...task.payload, editedAtClient: readTime(task.createdAt) });
  }
  return placeTaken(task);
}

/**
 * Everything about the order stands in its task: by now the screen may hold the next one. The cloud makes one order for
 * each client id, so a repeat gives the same one.
 */
async function placeTaken({
  payload,
  createdAt,
}: OutboxTask & { payload: CheckoutWork }): Promise<PlaceOrderResponse | OrderRow | undefined> {
  // an older version may have left it without its time, and last night's dinner would count for today
  const work: CheckoutWork = { ...passingFields({ createdAtClient: createdAt }), ...payload };
  const items = Array.isArray(work.cartItems) ? work.cartItems : [];
  if (items.length === 0) return undefined;
  const key = textOf(work.clientOrderId) as ClientOrderId;
  try {
    const created = await createOrderWithCloudFunctions({
      cartItems: withMenuTexts(items, textOf(work.viewId)),
      paymentType: work.paymentType ?? "pending",
      metadata: metadataOf(work),
      clientOrderId: key,
    });
    writeResolvedOrder(key, created);
    return comparePrices(created, work.localTotals?.total ?? created.total);
  } catch (error) {
    if (!isTaken(error)) throw error;
    return addToPlaced(work, key);
  }
}

/**
 * The guest pays the total that the device has told. Not every cloud says by itself that the menu makes another one of the
 * lines.
 */
function comparePrices(created: PlaceOrderResponse, total: number): PlaceOrderResponse {
  const cloudTotal = created.cloudTotal ?? created.total;
  // a cent is rounding
  const priceMismatch = Math.abs(centsOf(total) - centsOf(cloudTotal)) > 1;
  return { ...created, total, cloudTotal, priceMismatch };
}

/**
 * The cloud has the order with other lines: a till had forgotten in a power cut that it was sent, and more was put into
 * its cart. That goes on top of the order as a change, and whoever tapped it hears if the order does not take it.
 */
async function addToPlaced(
  { cartItems, createdAtClient }: CheckoutWork,
  key: ClientOrderId,
): Promise<OrderRow> {
  const orderId = await resolveCloudOrderId({ id: key, clientOrderId: key }, { waitMs: 0 });
  const order = orderId && (await findInCloud({ orderId }));
  if (!order) throw new NotYetError("The order that is there already cannot be read.");
  const added = new Set(cartItems.map(({ lineId }) => lineId));
  queueEdit({
    orderId,
    clientOrderId: key,
    cloudOrderId: orderId,
    orderNumber: getDisplayNumber(order),
    items: [...cartItems],
    startItems: (order.items ?? []).filter(({ lineId }) => added.has(lineId)),
    editedReason: "items_updated",
    editedSource: "m2_edit",
    disableKitchenConsistency: true,
    editedAtClient: readTime(createdAtClient),
  });
  return { ...order, orderId };
}

function metadataOf(work: CheckoutWork): OrderMetadata {
  const said: OrderMetadata = { ...work, ...work.metadata };
  const sentMode = said.sentMode ?? (work.paymentType === "pay_later" ? "checkout" : "kitchen");
  const customer = customerFields(readCustomerInfo(work.customerInfo));
  const number = firstText(said.localDisplayNumber, said.displayNumber);
  const { orderDiscount, localTotals, taxRate } = said;
  const present = Object.entries(customer).filter(([, text]) => text !== "");
  return {
    source: "new_panel",
    viewId: "main",
    ...passingFields(said),
    deviceId: getPanelDeviceId(),
    branch: getRestaurantContext().branch,
    sentToKitchen: true,
    paymentStatus: "pending",
    orderStatus: sentMode === "kitchen" ? "NEW" : "AWAITING_PAYMENT",
    ...(said.orderStatus === HELD_BACK.orderStatus && HELD_BACK),
    taxExempt: said.taxExempt === true,
    ...Object.fromEntries(present),
    ...(orderDiscount?.type && orderDiscount.value > 0 && { orderDiscount }),
    ...(number && { displayNumber: number, orderDisplayNumber: number, localDisplayNumber: number }),
    ...(localTotals &&
      said.localTotalsPreferred && { localTotals, taxRate, localTotalsPreferred: true, localFirst: true }),
    sentMode,
  };
}

/** Fills in what the kitchen needs and nobody had set yet when the dish was tapped. */
function withMenuTexts(items: readonly OrderItem[], viewId: string): OrderItem[] {
  const menu = Brain.getM2QuickMenu({ viewId });
  if (!menu) return [...items];
  const known = new Map<string, object>(menu.items.map((item) => [item.id, item]));
  for (const group of menu.customizations) {
    const options = group.options ?? [];
    for (const [at, name] of namesOf(options).entries()) known.set(`${group.id}:${name}`, options[at]!);
  }
  /** Older orders name a choice without its group. */
  const findOption = (id: string, label: string) =>
    menu.customizations
      .flatMap(({ options = [] }) => options)
      .find(
        (option) =>
          (id !== "" && [option.id, option.label].includes(id)) || (label !== "" && option.label === label),
      );
  /** An extra has words for each of its levels, and only the label says which one it is. */
  const atLevel = (record: Partial<QuickItem> | undefined, label: string) =>
    record && quickBehaviorOf(record) === "OPTIONAL_WITH_LEVEL"
      ? addOnGroup(record as QuickItem).options.find((option) => option.label === label)
      : record;
  const refresh = <Part extends object>(part: Part, record: object | undefined): Part => {
    return record ? { ...readKitchenTexts({ ...recordOf(record) }), ...part } : part;
  };
  return items.map((item) => ({
    ...refresh(item, known.get(firstText(item.itemId, item.id))),
    ...(Array.isArray(item.path) && {
      path: item.path.map((entry) => {
        if (typeof entry !== "object") return entry;
        const id = textOf(entry.id);
        const label = textOf(entry.label);
        const isOlder = !id.includes(":") && !known.has(id);
        return refresh(entry, isOlder ? findOption(id, label) : atLevel(known.get(id), label));
      }),
    }),
  }));
}
