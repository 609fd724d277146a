import { recordOf, textOf } from "../../base/text";
import { callCloud } from "../cloud/functions";
import { getRestaurantContext } from "../identity/context";
import { startOutbox } from "../outbox/outbox";
import { QUEUES, type TaskOf } from "../outbox/tasks";
import { writeResolvedOrder } from "./resolves";
import { readLines } from "./rules/items/line";
import { toCloudItem } from "./rules/items/written-line";
import { passingFields } from "./rules/metadata";
import type {
  ClientOrderId,
  OrderDiscount,
  OrderItem,
  OrderMetadata,
  OrderTotals,
  PlaceOrderRequest,
  PlaceOrderResponse,
} from "./rules/order-document";

interface NewOrder extends Omit<PlaceOrderRequest, "items" | "metadata"> {
  cartItems: readonly OrderItem[];
  metadata?: OrderMetadata;
}

/**
 * Creates the order in the cloud, once for each `clientOrderId`: a repeat answers with the order there is. The
 * failure says what the cloud said.
 */
export async function createOrderWithCloudFunctions(order: NewOrder): Promise<PlaceOrderResponse> {
  const { cartItems, metadata, ...rest } = order;
  const request: PlaceOrderRequest = {
    ...rest,
    items: readLines(cartItems).map(toCloudItem),
    metadata: withPlace(metadata ?? {}),
  };
  const placed = await callCloud("placeOrder", request);
  // a display number without a letter may come as a number
  const [displayNumber, orderDisplayNumber] = [placed.displayNumber, placed.orderDisplayNumber].map(textOf);
  return {
    ...placed,
    displayNumber: displayNumber!,
    orderDisplayNumber: orderDisplayNumber!,
    priceMismatch: placed.priceMismatch === true,
  };
}

interface PricingOptions {
  viewId?: string;
  taxExemptOverride?: boolean;
  orderDiscount?: OrderDiscount;
}

/** What the cloud makes of these lines. */
export async function calculateCartTotalCloud(
  items: readonly OrderItem[],
  { viewId, taxExemptOverride = false, orderDiscount }: PricingOptions = {},
): Promise<OrderTotals> {
  if (items.length === 0) return { subtotal: 0, tax: 0, total: 0 };
  return callCloud("calculateOrderTotal", {
    items: readLines(items).map(toCloudItem),
    viewId: viewId || "main",
    taxExemptOverride,
    branchCode: getRestaurantContext().branch,
    ...(orderDiscount && { orderDiscount }),
  });
}

/** Sends the orders that wait in the queue of plain `placeOrder` tasks, from its first call on. */
export const getOrderOutbox = () => startOutbox(QUEUES.orders, placeQueuedOrder);

async function placeQueuedOrder({
  id,
  type,
  payload,
  createdAt,
}: TaskOf<typeof QUEUES.orders>): Promise<PlaceOrderResponse> {
  if (type !== "placeOrder") throw new Error(`Unsupported outbox task type: ${type}`);
  const { cartItems, paymentType = "pending", metadata, clientOrderId } = payload;
  // the task's id is as good a key: without one, each try would make an order
  const key = (textOf(clientOrderId) || id) as ClientOrderId;
  const created = await createOrderWithCloudFunctions({
    cartItems: Array.isArray(cartItems) ? cartItems : [],
    paymentType,
    // else an order of last night would count for today
    metadata: { ...passingFields({ createdAtClient: createdAt }), ...recordOf(metadata) },
    clientOrderId: key,
  });
  writeResolvedOrder(key, created);
  return created;
}

/**
 * An order that names no branch would go to the account's first one. Its numbers restart with the branch's day; the
 * device's zone serves branches that name none.
 */
function withPlace(metadata: OrderMetadata): OrderMetadata {
  const hasZone = textOf(metadata.timeZone) !== "" || textOf(metadata.timezone) !== "";
  return {
    ...metadata,
    branch: textOf(metadata.branch) || getRestaurantContext().branch,
    ...(!hasZone && { timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone }),
  };
}
