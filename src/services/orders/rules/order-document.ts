import type { KitchenTexts } from "./items/kitchen-texts";

/**
 * An order as the cloud keeps it (`branches/{branch}/orders/{id}`) and the request that creates one. Amounts are
 * decimal, those whose names end in `Cents` whole cents; where both are stored the decimal one holds.
 */

/** The order's id on the device that took it; the cloud keeps one order for each. */
export type ClientOrderId = string & { readonly is: "client order id" };
/** The id of the order's document. */
export type CloudOrderId = string & { readonly is: "cloud order id" };

/** A moment as a document, a message or the device's store holds it: read it with `readTime`. */
export type StoredTime = unknown;

export type OrderType = "walkin" | "pickup" | "delivery" | "online" | "kiosk";
export type Tender = "cash" | "card";
/** Where an order adds up what came by each of them. */
export type PaidField = `${Tender}Paid`;
export type DiscountType = "percent" | "cash";

/** For whom an order is, and how it reaches them. `guest.ts` says what becomes of each. */
export interface GuestInfo {
  orderType?: OrderType;
  customerName?: string;
  customerPhone?: string;
  customerPhoneNormalized?: string;
  deliveryAddress?: string;
}

/** Readers treat a missing field as empty, false or 0. Older orders hold further spellings of some fields. */
export interface OrderDoc extends GuestInfo, Partial<Record<PaidField, number>> {
  /** Never stored. Rows in memory carry the document id here, or the local id before there is one. */
  id?: string;
  clientOrderId?: ClientOrderId;
  idempotencyKey?: ClientOrderId;
  branch?: string;
  branchCode?: string;

  /** `YYYYMMDD-NNN`, restarting each day; tickets of a group add a suffix, merged ones join theirs with "+". */
  orderNumber?: string | number;
  /** The number staff call out: 1 to 99, then A1 to A99, B1 … Both fields carry the same. */
  displayNumber?: string;
  /** What the guest was told before the cloud gave the order another number. */
  localDisplayNumber?: string;
  orderDisplayNumber?: string;
  orderDaySeq?: number;
  daySeq?: number;
  orderDayKey?: string;
  dayKey?: string;
  displaySlot?: string;
  slotDaySeq?: number;
  slotCounter?: number;
  subId?: string;
  suffix?: string;
  addonSuffix?: string;

  type?: "order" | "addon" | "add_after_kitchen" | "cancel_after_kitchen" | "refund";
  isAddon?: boolean;
  /** On a sub-ticket the parent's document id; on a main ticket its own or absent. */
  orderId?: CloudOrderId;
  parentOrderId?: CloudOrderId;
  parentOrderNumber?: string | number;
  isSplitChild?: boolean;
  isSplitParent?: boolean;
  /** What it was split into. */
  splitInto?: CloudOrderId[];
  isMergedSource?: boolean;
  mergedIntoOrderId?: CloudOrderId;
  isDeletedSource?: boolean;
  mergedFrom?: CloudOrderId[];
  mergedFromOrderNumbers?: string[];
  /** When the last of the merged orders was made or due. */
  newestAt?: number;
  renamedLines?: RenamedLine[];
  isNegTicket?: boolean;
  isRemainingOrder?: boolean;
  isRefundDisplayOnly?: boolean;
  hasRefund?: boolean;
  refundStatus?: string;
  refundTicketIds?: CloudOrderId[];
  refundMethod?: Tender;
  refundedItems?: OrderItem[];

  source?: string;
  orderSource?: string;
  /** As other programs of the restaurant nest it. */
  metadata?: { source?: string };
  deviceId?: string;
  viewId?: string;
  sentMode?: SentMode;
  pickupTime?: string;
  notes?: string;

  items?: OrderItem[];
  addons?: OrderAddon[];
  hasVoids?: boolean;

  /** Before the order discount. */
  subtotal?: number;
  tax?: number;
  /** With the stored service fees, without add-ons. */
  total?: number;
  subtotalCents?: number;
  taxCents?: number;
  totalCents?: number;
  /** Percent; 0 is a rate too, absent is the branch's. */
  taxRate?: number;
  taxExempt?: boolean;
  discountType?: DiscountType | null;
  discountValue?: number;
  discountAmount?: number;
  serviceFees?: AppliedServiceFee[];
  serviceFeesTotal?: number;
  serviceFeeAmount?: number;
  serviceFeeApplied?: boolean;
  serviceFeeName?: string;
  serviceFeeType?: FeeType;
  serviceFeeValue?: number;

  /** `paid` once nothing is due; a part payment leaves it `pending`. */
  paymentStatus?: string;
  paymentType?: string;
  /** Applied to the order: without tips and change. */
  amountPaid?: number;
  remainingDue?: number;
  paidCents?: number;
  balanceDueCents?: number;
  tipCents?: number;
  tipAmount?: number;
  payments?: PaymentEntry[];
  paymentsV2?: PaymentEntry[];
  paidAt?: StoredTime;
  /** Older orders say only that they are paid, or how much. */
  paid?: boolean;
  paidTotal?: number;
  /** Cash handed over and given back. */
  amountReceived?: number;
  changeDue?: number;

  orderStatus?: string;
  status?: string;
  sentToKitchen?: boolean;
  sentToKitchenAt?: StoredTime;
  isVisibleToKitchen?: boolean;
  hiddenInKitchen?: boolean;
  hiddenInRegister?: boolean;
  unsent?: boolean;
  isUnsent?: boolean;
  scheduledFor?: number;
  kitchenLeadTimeMin?: number;
  /** The kitchen had begun with it when it got another time. */
  hadBegun?: boolean;
  isPrinted?: boolean;
  printedAt?: StoredTime;

  noshow?: boolean;
  /** When somebody voided it; the cloud heard of it at `cancelledAt`. */
  noshowAt?: StoredTime;
  cancellationReason?: string;
  cancelledAt?: StoredTime;
  cancelledBy?: string;
  deleted?: boolean;
  deletedAt?: StoredTime;

  wasEdited?: boolean;
  /** The last edits that were carried out, by their idempotency keys. Not every cloud keeps them. */
  savedEdits?: string[];
  editedAt?: StoredTime;
  /** When somebody made that change. Missing, it has not waited for the network. */
  editedAtClient?: number;
  editedBy?: string;
  editedReason?: string;
  editedSource?: string;
  voidStatus?: string;
  /** On a ticket that takes items back after they went to the kitchen: who did it, where and why. */
  meta?: {
    cancelledBy?: string;
    cancelledAt?: StoredTime;
    deviceId?: string;
    reason?: string;
    sourceSubId?: string;
    idempotencyKey?: string;
  };

  /** Today's orders are found and sorted by it: an order without one is on no board. */
  createdAt?: StoredTime;
  /** When the order was begun on the device, in milliseconds; wins over `createdAt` wherever a time is shown. */
  createdAtClient?: number;
  updatedAt?: StoredTime;
}

/** A line that got a new id when orders were merged, as another one had the same: the kitchen knows it by the old one. */
export interface RenamedLine {
  /** The order that it comes from. */
  orderId: CloudOrderId;
  before: string;
  lineId: string;
}

export type SentMode = "kitchen" | "checkout" | "back";

/** A line of an order as documents and older programs keep it. `items/line.ts` reads it, `items/written-line.ts` writes it. */
export interface OrderItem extends KitchenTexts {
  /** Unique in the order; later edits find the line by it. */
  lineId?: string;
  /** On voided units of a line that stays in the order: that line. */
  voidsLineId?: string;
  /** Whose menu priced it, where that is not the order's. */
  viewId?: string;
  itemId?: string;
  id?: string;
  name?: string;
  title?: string;
  quantity?: number;
  /** 0 on a voided line. */
  activeQty?: number;
  originalQty?: number;
  cancelledQty?: number;
  refundedQty?: number;
  kitchenQuantity?: number;
  itemStatus?: "active" | "cancelled" | "partial_cancel";
  sentToKitchen?: boolean;
  basePrice?: number;
  pathPrices?: number;
  optionalPrices?: number;
  modifiersPrice?: number;
  totalPrice?: number;
  price?: number;
  path?: (StoredPathEntry | string)[];
  note?: string;
  level?: string;
  categoryId?: string;
  categoryTitle?: string;
  optionalItems?: unknown[];
  choices?: Record<string, unknown>;
  voided?: boolean;
  voidedAt?: StoredTime;
  voidedBy?: string;
  voidReason?: string;
  refunds?: ItemRefund[];
  customizationsModified?: boolean;
  /** The line came when money had been taken on the order already, and can be taken off again. */
  addedAfterPayment?: boolean;
  editID?: string;
  editType?: string;
  __isKitchenNote?: boolean;
}

export interface ItemRefund {
  qty?: number;
  subtotal?: number;
  tax?: number;
  total?: number;
  method?: Tender;
}

/** What stands in a line's path: the dish itself, options, a note, a discount. */
export interface StoredPathEntry extends KitchenTexts {
  /** "<group>:<option>" for a customization option; "__discount__" for a discount; see also `notes.ts`. */
  id?: string;
  label?: string;
  title?: string;
  name?: string;
  /** For one unit of the line, an option's count already multiplied in; negative for a discount. */
  price?: number;
  /** Size on receipts in percent. */
  fontScale?: number;
  behavior?: string;
  isDefault?: boolean;
  __src?: PathEntrySource;
  baseLabel?: string;
  unitPrice?: number;
  count?: number;
  groupId?: string;
  optionId?: string;
  submenuId?: string;
}

type PathEntrySource =
  "note" | "discount" | "toggle" | "customization" | "optional" | "default_off" | "customization_default_off";

/** Items added to an order later, as older orders keep them inside the document. */
export interface OrderAddon {
  items?: OrderItem[];
  subtotal?: number;
  tax?: number;
  total?: number;
  paymentStatus?: string;
  paymentType?: string;
  paidAt?: StoredTime;
  amountReceived?: number;
  changeDue?: number;
  sentToKitchen?: boolean;
  sentToKitchenAt?: StoredTime;
  createdAt?: StoredTime;
  /** Money that went to these items alone; it is no part of the order's own paid amounts. */
  payments?: PaymentEntry[];
}

export type FeeType = "percent" | "fixed";

/** A service fee as it was charged on an order. */
export interface AppliedServiceFee {
  id: string;
  name: string;
  type: FeeType;
  value: number;
  amount: number;
}

/**
 * One payment of an order. `paymentIntentId`, `paymentId`, `terminalRef` or `id`, the first that is set, tells
 * which; the same payment may stand in `payments` and `paymentsV2`.
 */
export interface PaymentEntry {
  id?: string;
  paymentId?: string;
  paymentIntentId?: string;
  terminalRef?: string;
  method?: Tender;
  type?: Tender;
  /** What was applied to the order: without tip and change. */
  amount?: number;
  amountCents?: number;
  /** Charged on the card, tip included. */
  totalCents?: number;
  amountReceived?: number;
  changeDue?: number;
  tipAmount?: number;
  tipCents?: number;
  cardLast4?: string;
  note?: string;
  deviceId?: string;
  at?: StoredTime;
}

/** A line as `placeOrder` and `calculateOrderTotal` take it. */
export interface CloudOrderItem extends KitchenTexts {
  /** The order keeps it, so that all devices name the line alike. Older screens send none. */
  lineId?: string;
  itemId: string;
  name: string;
  item: string;
  quantity: number;
  path: (CloudPathEntry | string)[];
  optionalItems: unknown[];
  parts: unknown[];
  modifiers: unknown[];
  choices: Record<string, unknown>;
  exc?: Record<string, unknown>;
  /** Of one unit without its path; 0 leaves the price to the menu. */
  price: number;
  /** The dish's price for one unit, as the guest was told it. It and `pathPrices` hold when the request has `localTotals`. */
  basePrice?: number;
  pathPrices?: number;
  note?: string;
  level?: string;
  categoryId?: string;
  categoryTitle?: string;
}

export interface CloudPathEntry extends KitchenTexts {
  id?: string;
  label: string;
  price: number;
  count?: number;
  unitPrice?: number;
  fontScale: number;
  isDefault: boolean;
  __src?: PathEntrySource;
}

export interface OrderDiscount {
  type: DiscountType;
  value: number;
}

export interface OrderTotals {
  subtotal: number;
  tax: number;
  total: number;
}

/** What a screen says about a new order besides its lines. */
export interface OrderMetadata extends GuestInfo {
  source?: string;
  deviceId?: string;
  branch?: string;
  viewId?: string;
  sentToKitchen?: boolean;
  sentToKitchenAt?: string;
  paymentStatus?: string;
  orderStatus?: string;
  taxExempt?: boolean;
  pickupTime?: string;
  orderDiscount?: OrderDiscount;
  notes?: string;
  /** All three the number that the device already shows. */
  displayNumber?: string;
  orderDisplayNumber?: string;
  localDisplayNumber?: string;
  /** Unrounded, as the guest was shown them; kept as the order's totals with `localTotalsPreferred`. */
  localTotals?: OrderTotals;
  localTotalsPreferred?: boolean;
  localFirst?: boolean;
  /** The rate of `localTotals`: the branch can have another one when the order arrives. */
  taxRate?: number;
  scheduledFor?: number;
  kitchenLeadTimeMin?: number;
  createdAtClient?: number;
  sentMode?: SentMode;
  amountReceived?: number;
  changeDue?: number;
  /** The device's, for branches that name none of their own. */
  timeZone?: string;
  timezone?: string;
}

export interface PlaceOrderRequest {
  items: CloudOrderItem[];
  /**
   * "pay_later" when the payment screen follows, "pending" when it went to the kitchen unpaid, or the tender. The register
   * calls the two the other way round: its list has a filter for those who pay later.
   */
  paymentType: "pay_later" | "pending" | Tender;
  metadata: OrderMetadata;
  clientOrderId?: ClientOrderId;
}

export interface PlaceOrderResponse extends OrderTotals {
  orderId: CloudOrderId;
  orderNumber: string;
  displayNumber: string;
  orderDisplayNumber: string;
  defaultPrepMinutes?: number;
  /** What the cloud itself makes of the lines, whichever totals are stored. */
  cloudSubtotal: number;
  cloudTax: number;
  cloudTotal?: number;
  priceMismatch?: boolean;
}

export interface CalculateTotalRequest {
  branchCode: string;
  items: CloudOrderItem[];
  viewId: string;
  taxExemptOverride: boolean;
  orderDiscount?: { type: DiscountType | null; value: number };
}

export interface UpdatePaymentRequest {
  orderId: CloudOrderId;
  branchCode?: string;
  /** What the sender believes; the order's state follows from its amounts. */
  paymentStatus: "paid" | "pending";
  paymentType: Tender;
  paymentDetails: PaymentDetails;
}

export interface PaymentDetails {
  partial?: boolean;
  /** Cash handed over, change included; the amount applied for a card. */
  amountReceived?: number;
  /** Cash: the part applied to the order; the rest is change. */
  applyAmount?: number;
  /** Both, always equal: the tender also settles unpaid add-ons. */
  payAddons?: boolean;
  groupPay?: boolean;
  /** One payment is recorded once, however often it is sent. */
  paymentId?: string;
  paymentIntentId?: string;
  terminalRef?: string;
  verifiedByStripe?: boolean;
  /** The fees that the payment charged. Without them the cloud adds those of the branch. */
  serviceFees?: AppliedServiceFee[];
  changeDue?: number;
  tipCents?: number;
  tipAmount?: number;
  /** Charged on the card, tip included. */
  chargedTotal?: number;
  tipSource?: string;
  /** Milliseconds: money that waits for the network was taken before it arrives. */
  takenAt?: number;
  note?: string;
}

/** The order's figures after a payment. */
export interface UpdatePaymentResponse extends Record<PaidField, number> {
  success: true;
  orderId: CloudOrderId;
  total: number;
  totalCents: number;
  serviceFees: AppliedServiceFee[];
  serviceFeesTotal: number;
  serviceFeeAmount: number;
  serviceFeeApplied: boolean;
  serviceFeeName?: string;
  serviceFeeType?: FeeType;
  serviceFeeValue?: number;
  amountPaid: number;
  remainingDue: number;
  paidCents: number;
  balanceDueCents: number;
  /** "cash", "card" or "mixed"; as it was while nothing is paid. */
  paymentType: string;
  paymentStatus: "paid" | "pending";
}
