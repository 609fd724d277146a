import type { SyncOrderOpsRequest, SyncOrderOpsResponse } from "../../ledger/rules/sync";
import type { OrderDetails } from "../../orders/rules/edits/details";
import type {
  CalculateTotalRequest,
  ClientOrderId,
  CloudOrderId,
  DiscountType,
  OrderDoc,
  OrderItem,
  OrderMetadata,
  OrderTotals,
  PlaceOrderRequest,
  PlaceOrderResponse,
  SentMode,
  Tender,
  UpdatePaymentRequest,
  UpdatePaymentResponse,
} from "../../orders/rules/order-document";
import type {
  PinApprovalReport,
  VerifyEmployeePinRequest,
  VerifyEmployeePinResponse,
} from "../../permissions/rules/pin";
import type { ChannelFunctions } from "./channel-functions";

/**
 * What the cloud's functions take and answer, for the screens and for the cloud. None is told the account: it is that
 * of the sign-in. A request with an `idempotencyKey` or `clientOrderId` can be sent again.
 */
export interface CloudFunctions extends ChannelFunctions {
  placeOrder(request: PlaceOrderRequest): PlaceOrderResponse;
  calculateOrderTotal(request: CalculateTotalRequest): OrderTotals;
  /** Keeps an order that was put together and never sent. */
  logUnsentOrder(request: UnsentOrder): unknown;
  updateOrderPayment(request: UpdatePaymentRequest): UpdatePaymentResponse;
  /** For the reader of an Android terminal. */
  createM2ConnectionToken(request: { deviceId: string }): { secret: string };
  createM2PaymentIntent(request: {
    orderId: CloudOrderId;
    amountCents: number;
    currency: string;
    deviceId: string;
    idempotencyKey: string;
  }): { clientSecret: string; paymentIntentId: string };
  /** Looks for card payments of the order that it does not show yet. `reconciled`: they have settled it. */
  reconcileStripeOrder(request: {
    orderId?: CloudOrderId;
    branchCode: string;
    /** Of today, in place of the id. */
    orderNumber?: string;
  }): {
    reconciled: boolean;
    /** Missing when it was paid before. */
    paymentStatus?: string;
    reason?: string;
  };
  /** Makes the order a ticket of its parent. */
  convertToAddon(request: {
    orderId: CloudOrderId;
    parentOrderId: CloudOrderId;
    parentOrderNumber: string;
    subId: string;
  }): unknown;
  splitOrder(request: {
    orderId: CloudOrderId;
    branchCode: string;
    /** The new tickets, two at least. */
    children: { items: OrderItem[] }[];
    mode: "billing_only" | "kitchen_split";
  }): { success: boolean; orderIds: CloudOrderId[] };
  mergeOrders(request: {
    sourceOrderIds: CloudOrderId[];
    branchCode: string;
    /** Empty: the cloud takes the items of the sources. */
    targetItems: OrderItem[];
    mode: "billing_only" | "kitchen_merge";
    idempotencyKey?: string;
  }): { success: boolean; orderId: CloudOrderId };
  cancelOrder(request: { orderId: CloudOrderId; reason: string; employeeId: string }): unknown;
  setNoShow(request: {
    orderId: CloudOrderId;
    noshow: true;
    reason: "no-show";
    /** The account. */
    employeeId?: string;
    employeeName?: string;
    /** The employee of that name, and the mark of the PIN that the till was shown. */
    approverId?: string;
    pinMark?: string;
    /** By line, how many the order had for whoever voids it. With more on it by now, it stays. */
    seen?: Record<string, number>;
    /** What was paid for it by then. With a PIN, such an order is cancelled, too, until the kitchen begins with it. */
    seenPaidCents?: number | undefined;
    /** When somebody voided it, which can have waited for the network since. */
    noshowAt?: number;
  }): unknown;
  cancelOrderItems(request: {
    orderId: CloudOrderId;
    items: { itemId: string; cancelQty: number; reason: string; employeeId: string }[];
  }): unknown;
  updateOrderItemsInline(request: OrderEdit): EditedOrder;
  createRefund(request: {
    orderId: CloudOrderId;
    selections: { itemIndex: number; qty: number }[];
    refundMethod: Tender;
    reason: string;
    deviceId: string;
    employeeId: string;
    idempotencyKey: string;
  }): unknown;
  /** Cash taken out of the drawer. The cloud checks the PIN again. */
  createPayout(request: {
    amount: number;
    note: string;
    deviceId: string;
    idempotencyKey: string;
    /** Empty when it has waited in a queue: then the mark says that the till was shown the PIN. */
    employeePin: string;
    pinMark?: string;
    employeeId: string;
    employeeName: string;
    takenAt: number;
  }): { success: boolean };
  /** Of an unpaid order; the type null clears it. */
  setOrderDiscount(request: {
    /** A ticket that is not resolved yet goes by its id on the device. */
    orderId: CloudOrderId | ClientOrderId;
    type: DiscountType | null;
    value: number;
    /** A repeat has the effect of one. */
    idempotencyKey?: string;
    /** Earlier requests that are not carried out any more when they come late. */
    insteadOf?: readonly string[];
  }): unknown;
  deleteOrderByPin(request: { orderId: CloudOrderId; branchCode: string; pin: string }): unknown;
  deleteOrderByAdmin(request: { orderId: CloudOrderId; branchCode: string }): {
    success: boolean;
    orderId: CloudOrderId;
    branchCode: string;
  };
  /** What other devices did today, in exchange for what this one did. */
  syncOrderOps(request: SyncOrderOpsRequest): SyncOrderOpsResponse;

  // For people and devices.
  verifyEmployeePin(request: VerifyEmployeePinRequest & { branchCode?: string }): VerifyEmployeePinResponse;
  /** The last resort of a device that may not write print jobs itself. */
  enqueueOrderPrintJob(request: {
    orderId: string;
    kind: "kitchen_ticket" | "order_receipt";
    profileId: string;
    orderNumber?: string;
    reason: string;
    requestedByDeviceId?: string;
    requestedByMode: string;
    targetDeviceId: string;
  }): { jobId: string };
  /** Answers whether the PIN still opens what it opened. */
  logPinApproval(request: PinApprovalReport & { branchCode: string }): { isValid: boolean };
  /** The sign-in needs a PIN again before it changes employees or roles. */
  endStaffChanges(request: object): unknown;
  upsertEmployee(request: {
    /** Empty for a new employee without an id of its own. */
    id?: string;
    name: string;
    roleId: string;
    /** Nothing keeps the stored one. */
    pin?: string | null;
    isActive?: boolean;
    branchCode: string;
  }): { employeeId: string };
  generateDeviceSecret(request: DeviceSecretRequest): { deviceSecret: string };
  /** The older name. */
  createDeviceSecret(request: DeviceSecretRequest): { deviceSecret: string };
  /** Opens one of a manager's restaurants to this sign-in. */
  setManagerSessionScope(request: { restaurantUid: string }): unknown;
  clearManagerSessionScope(request: object): unknown;

  /** The target's menu becomes a copy of the source's, submenus and quick records included; their ids stay. */
  cloneViewMenu(request: { branchCode: string; sourceViewId: string; targetViewId: string }): { ok: boolean };

  // For the administration of accounts, which refuses everybody else.
  createRestaurantConnectAccount(request: { uid: string }): unknown;
  createConnectOnboardingLink(request: { uid: string; returnUrl: string; refreshUrl: string }): unknown;
  createConnectDashboardLink(request: { uid: string }): unknown;
  getConnectAccountStatus(request: { uid: string }): unknown;
  createConnectTerminalLocation(request: {
    uid: string;
    displayName: string;
    address: object;
    branchCode?: string;
    deviceId?: string;
  }): unknown;
  registerConnectReader(request: {
    uid: string;
    branchCode: string;
    deviceId: string;
    locationId: string;
    registrationCode: string;
    label?: string;
  }): unknown;
  lookupCustomerUidByEmail(request: { email: string }): unknown;
  getRestaurantAdminState(request: { targetUid: string }): unknown;
  setCustomerPassword(request: { targetUid: string; newPassword: string; reason?: string }): unknown;
  listRestaurantsForAdmin(request: { limit?: number; cursor?: string }): unknown;
  listBranchViewsForAdmin(request: object): unknown;
  listBranchDeviceVersionsForAdmin(request: object): unknown;
}

interface UnsentOrder {
  items: OrderItem[];
  totals: OrderTotals;
  metadata: OrderMetadata;
  createdAtClient: number;
  sentMode: SentMode;
  clientOrderId: ClientOrderId;
}

/** All lines of the order as they are now, voided ones included, and what else was changed. */
export interface OrderEdit extends OrderDetails {
  orderId: CloudOrderId | ClientOrderId;
  orderNumber?: string;
  items: OrderItem[];
  voidStatus?: string | null;
  editedReason: string;
  editedSource: string;
  disableKitchenConsistency?: true;
  /** Money was taken on the order, so lines may only be added. */
  paidOrderEditMode?: "add_only";
  /** Names the edit, which is carried out once: a repeat that comes late would undo what followed. */
  idempotencyKey?: string;
  /** Discounts that were sent by themselves, and are not given any more when they come late. */
  insteadOf?: readonly string[];
  /** When the order that the lines go by was last changed: what came in between would be undone. */
  basedOn?: number;
  /** One that waits for its money is cooked all the same: its guest pays later. */
  sendToKitchen?: boolean;
  /** When somebody made the change, which can have waited for the network since. */
  editedAtClient?: number;
}

export type EditedOrder = Pick<
  OrderDoc,
  | "items"
  | "orderNumber"
  | "subtotal"
  | "tax"
  | "total"
  | "totalCents"
  | "taxRate"
  | "paymentStatus"
  | "amountPaid"
  | "paidCents"
  | "remainingDue"
  | "balanceDueCents"
> & { overpaidAmount?: number; overpaidCents?: number };

interface DeviceSecretRequest {
  deviceId: string;
  /** A new secret, also when the device has one. */
  rotate?: true;
}

export type FunctionName = keyof CloudFunctions;
export type RequestOf<Name extends FunctionName> = Parameters<CloudFunctions[Name]>[0];
export type AnswerOf<Name extends FunctionName> = ReturnType<CloudFunctions[Name]>;
