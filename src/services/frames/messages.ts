import type { PaidField } from "../orders/rules/order-document";

/**
 * Every message that windows and frames of the system send each other, by its type. What arrives was made by
 * another screen, perhaps of an older version: a field that decides about money or an order is read with care.
 */
export interface FrameMessages {
  // The shell opens the order screen for something. Each opening has a nonce, and the screen carries it out once.
  "zuriz-ivere:m2:new-order": { __nonce: string };
  "zuriz-ivere:m2:edit-order": {
    __nonce: string;
    /** `editPrefill` is the order as the shell shows it, with everything that this device has changed on it; `addedItems` are new on it. */
    payload: {
      orderId: string;
      branchId: string;
      editPrefill: Record<string, unknown>;
      addedItems?: unknown[];
    };
  };
  /** The overlay has closed; the screen stays loaded. */
  "zuriz-ivere:m2:hide": object;
  /** Escape was pressed around the screen: it does what its own Back does. */
  "zuriz-ivere:m2:back": object;
  /** A payment has ended, so nobody is choosing from the menu. */
  "zuriz-ivere:m2:apply-menu-update": object;
  /** A technician asks what the screen works with. */
  "zuriz-ivere:m2:debug-request": { requestId?: string | null };
  "m2:debug-response": { requestId: string | null; payload: Record<string, unknown> };

  /** The payment screen takes over this order, whatever it showed. */
  "zuriz-ivere:payment:reinit": OrderReference & {
    branchCode?: string;
    testMode?: boolean;
  };
  "zuriz-ivere:payment:back": object;
  "zuriz-ivere:payment:close": object;
  /** The drawer stayed shut, or no receipt came: what to do, for who has left the payment by then. */
  "zuriz-ivere:payment:printer-problem": { message: string };
  /** Before a card is charged, what was changed on its order has to be in the cloud. */
  "zuriz-ivere:payment:flush-edits": OrderReference;

  /** Somebody wants the reports of these days, from `start` to `end` (YYYY-MM-DD). The screen first asks for a PIN. */
  "zuriz-ivere:reports:show": DayRange;
  "zuriz-ivere:reports:hide": object;
  "reports:close": { reason?: string };

  // The order screen tells the shell of an order before the cloud knows it.
  "zuriz-ivere-v2:local-order-created": { order: Record<string, unknown> };
  "zuriz-ivere-v2:order-edit-optimistic": OrderReference & {
    cloudOrderId?: string;
    items?: unknown[];
    /** The lines with which the edit began: since then the order may have got others. */
    startItems?: readonly unknown[];
    /** By which the queue names it. */
    idempotencyKey?: string;
    subtotal?: number;
    tax?: number;
    total?: number;
    orderType?: string | null;
    customerName?: string | null;
    customerPhone?: string | null;
    customerPhoneNormalized?: string | null;
    deliveryAddress?: string | null;
    /** The next change begins with what the board says, so these belong to it as well. */
    notes?: string;
    taxExempt?: boolean;
    /** None takes a discount away; missing leaves it. */
    discountType?: string | null;
    discountValue?: number;
    /** Milliseconds; none for an order that is made at once. */
    scheduledFor?: number | null;
    kitchenLeadTimeMin?: number | null;
  };
  "zuriz-ivere-v2:discount-optimistic": OrderReference & {
    cloudOrderId?: string;
    discountType?: string | null;
    discountValue?: number;
    taxRate?: number;
    taxExempt?: boolean;
  };
  "m2:done": OrderReference & {
    __nonce?: string;
    mode?: "new" | "edit";
    action?: string;
    cancelled?: boolean;
    localOnly?: boolean;
    /** What was saved waits in a queue, which should send it now. */
    backgroundSave?: boolean;
    /** The cloud has it already. */
    savedToFirebase?: boolean;
  };

  // The payment screen tells the shell what was paid.
  "zuriz-ivere-v2:payment-optimistic": OrderReference &
    Partial<Record<PaidField, number>> & {
      paymentStatus?: string;
      amountPaid?: number;
      total?: number;
      remainingDue?: number;
      balanceDueCents?: number;
      paidCents?: number;
      paymentType?: string;
      paymentIntentId?: string;
      paymentId?: string;
      terminalRef?: string;
      piId?: string;
      verifiedByStripe?: boolean;
      cardLast4?: string;
      note?: string;
    };

  // The register borrows the order screen's menu: it begins an order there, draws its lines, and ends it by itself.
  "register:reset": { __nonce: string };
  "register:loadOrder": { __nonce: string; payload: KioskOrder };
  /** − and + of a line, and who has voided what the kitchen had. */
  "register:changeLine": { lineId: string; by: number; voidReason?: string; voidedBy?: string };
  /** Its dish is shown in the menu, to be changed there. */
  "register:openLine": { lineId: string };
  "kiosk:ready": object;
  "kiosk:cartUpdate": { __nonce?: string; payload: KioskCart };
  "kiosk:checkout": object;

  // A framed screen uses the card reader, whose plugin only the top window has.
  "zuriz-ivere:m2-bridge:pay": ReaderRequest;
  "zuriz-ivere:m2-bridge:cancel": ReaderRequest;
  "zuriz-ivere:m2-bridge:pay:result": ReaderAnswer;
  "zuriz-ivere:m2-bridge:pay:error": ReaderFailure;
  "zuriz-ivere:m2-bridge:cancel:result": ReaderAnswer;
  "zuriz-ivere:m2-bridge:cancel:error": ReaderFailure;

  // For the desktop host, which hears the top window's messages.
  "desktop:focus-request": { reason: string };
}

export interface OrderReference {
  orderId?: string;
  clientOrderId?: string;
  orderNumber?: string;
}

/** An order that the register gives to its menu. */
interface KioskOrder {
  orderId: string;
  /** With the price of one unit each. */
  items: unknown[];
  /** Money was taken for it, so it takes additions only. */
  lockMode: "locked" | "editable";
  paymentStatus?: string | undefined;
  paymentType?: string | undefined;
  /** As this device has it, with everything that was changed on it. */
  order: Record<string, unknown>;
  /** Dishes that are still to be added to it. */
  added: unknown[];
}

/** The order as it stands in the menu's frame. */
export interface KioskCart {
  /** As orders keep their lines; `isLocked` cannot be changed any more, `isOrdered` was there before. */
  cart: (Record<string, unknown> & { price: number; isLocked: boolean; isOrdered: boolean })[];
  totals: { subtotal: number; tax: number; total: number };
  /** What − does to its lines. */
  mode: string;
  /** Names a new order for good. */
  key?: string | undefined;
  viewId: string;
  /** The line that taps on the menu change. */
  selected?: string | undefined;
  /** A line for which something has still to be chosen, and what. */
  unfinished?: { lineId: string; text: string } | undefined;
  /** A dish that was tapped and is not in the cart yet. */
  leftOut?: string | undefined;
  /** A dialog is open there: what is typed in it is not in the cart yet. */
  isAsking?: boolean;
}

export interface DayRange {
  start: string;
  end: string;
}

interface ReaderRequest {
  reqId: string;
  /** What the reader is to do; nothing for a cancel. */
  payload: Record<string, unknown> | null;
}

interface ReaderAnswer {
  reqId: string;
  data: unknown;
}

interface ReaderFailure {
  reqId: string;
  error: string;
}

export type MessageType = keyof FrameMessages;
export type FrameMessage<Type extends MessageType> = FrameMessages[Type] & { type: Type };
