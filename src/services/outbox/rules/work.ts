import type { OrderEdit, RequestOf } from "../../cloud/rules/functions";
import type { DetailsBefore } from "../../orders/rules/edits/details";
import type { LineEdit } from "../../orders/rules/edits/saved-edit";
import type {
  DiscountType,
  GuestInfo,
  OrderItem,
  OrderMetadata,
  PlaceOrderRequest,
  UpdatePaymentRequest,
} from "../../orders/rules/order-document";
import type { PinApprovalReport } from "../../permissions/rules/pin";
import type { OutboxTask } from "./task";

/** Every queue of the device, by the beginning of its stored keys. */
export const QUEUES = {
  orders: "zel:outbox:placeOrder:v1",
  checkout: "zel:outbox:m2:checkout:v1",
  menuEditorCheckout: "zel:outbox:new_panel:checkout:v1",
  payments: "zel:outbox:panel:payments:v1",
  orderEdits: "zel:outbox:panel:orderEdits:v1",
  voids: "zel:outbox:panel:voids:v1",
  approvals: "zel:outbox:panel:pinApprovals:v1",
} as const;

export type Queue = (typeof QUEUES)[keyof typeof QUEUES];

/**
 * All work that can wait for the cloud: in which queue, under which type, and what it says. Any screen puts work into
 * any queue; the module named beside it carries it out. What is read was perhaps written by an older version.
 */
interface QueuedWork {
  /** `orders/place-order.ts` */
  [QUEUES.orders]: { placeOrder: OrderWork };
  /** Of the order screen: `orders/checkout-queue.ts` */
  [QUEUES.checkout]: { m2_placeOrder: CheckoutWork; m2_editOrder: EditWork };
  /** Of older menu editors: `orders/checkout-queue.ts` */
  [QUEUES.menuEditorCheckout]: { new_panel_placeOrder: CheckoutWork };
  /** `payments/send-payment.ts`, `payments/check-totals.ts` and `payments/payouts.ts` */
  [QUEUES.payments]: {
    updateOrderPayment: PaymentWork;
    verifyOrderTotals: TotalsWork;
    createPayout: PayoutWork;
  };
  /** `orders/edits/send-edit.ts` */
  [QUEUES.orderEdits]: { m2EditSave: EditWork };
  /** `orders/voids.ts` */
  [QUEUES.voids]: { voidOrder: VoidWork };
  /** `permissions/approval-reports.ts` */
  [QUEUES.approvals]: { logPinApproval: ApprovalWork };
}

/** What there is to do in that queue, or in any: the type says what the payload is. */
export type WorkOf<Of extends Queue = Queue> = {
  [Each in Of]: {
    [Type in keyof QueuedWork[Each]]: { type: Type; payload: QueuedWork[Each][Type] };
  }[keyof QueuedWork[Each]];
}[Of];

export type TaskOf<Of extends Queue = Queue> = OutboxTask & WorkOf<Of>;

/** What all work may say beside its own. */
interface Work {
  /** How long one attempt may take, in place of the queue's own limit. */
  timeoutMs?: number;
}

/** By which ids the work knows its order. An id of the device leads to the cloud's once there is one. */
interface WorkOnOrder extends Work {
  orderId?: string;
  clientOrderId?: string;
  cloudOrderId?: string;
  /** For people. */
  orderNumber?: string;
}

interface OrderWork extends Work {
  /** The cloud makes one order for each. */
  clientOrderId: string;
  cartItems: readonly OrderItem[];
  paymentType?: PlaceOrderRequest["paymentType"];
  metadata?: OrderMetadata;
}

/** An order as the order screen hands it over, with what it knows in fields of its own. */
export interface CheckoutWork extends OrderWork, Omit<OrderMetadata, "orderType"> {
  /** Older versions call its fields otherwise: `readCustomerInfo` knows both. */
  customerInfo?: GuestInfo;
}

export interface EditWork
  extends WorkOnOrder,
    Omit<OrderEdit, "orderId" | "orderNumber">,
    Pick<LineEdit, "startItems" | "earlier" | "unsaved"> {
  localOrderId?: string;
  detailsBefore?: DetailsBefore;
  /** The edits that the order had as this one began. */
  seenEdits?: readonly string[];
  /** Until then somebody waits at the screen for this edit, and hears there if it is refused. */
  watchedUntil?: number;
}

export interface PaymentWork extends WorkOnOrder, Omit<UpdatePaymentRequest, "orderId" | "branchCode"> {}

/** What an order cost here. Its number is for people: without an id, nothing of the order waits for this. */
export interface TotalsWork extends Work {
  orderNumber: string;
  viewId: string;
  items: readonly OrderItem[];
  localSubtotal: number;
  localTax: number;
  localTotal: number;
  taxExempt: boolean;
  discountType: DiscountType | null;
  discountValue: number;
}

/** Cash that left the drawer, and who took it. Its PIN is never stored. */
export interface PayoutWork extends Work, Omit<RequestOf<"createPayout">, "employeePin"> {}

/** What the cloud is told, but for what is known or the same whenever it is sent. */
interface VoidWork
  extends WorkOnOrder,
    Omit<RequestOf<"setNoShow">, "orderId" | "noshow" | "reason" | "noshowAt"> {}

interface ApprovalWork extends Work, Omit<PinApprovalReport, "approvalId" | "agoMs"> {}
