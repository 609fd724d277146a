/*
 * Listens to the order screen and the payment screen and carries each change to two places. The
 * day's store takes it at once, as a patch holding only what the message really says; the ledger
 * gets it later, when its promise has settled. Handlers that record a change look up the order
 * before they patch it, because the ledger needs the state from which the change started. Messages
 * are read defensively: fields of the wrong kind are dropped or turned into a plain default before
 * they reach an order.
 */
import { currentTime } from "../../../base/clock";
import { readCents, readNumber } from "../../../base/money";
import { firstText, isRecord, readFlag, textOf, wordOf } from "../../../base/text";
import { onMessage } from "../../../services/frames/frames";
import type { FrameMessages } from "../../../services/frames/messages";
import { emitEventStoreDebug } from "../../../services/ledger/health";
import type { OrderDetails } from "../../../services/orders/rules/edits/details";
import { opsOfEdit } from "../../../services/orders/rules/ledger/lines";
import { opsOfCash, opsOfPayLater, readDiscount } from "../../../services/orders/rules/ledger/ops";
import { PAID_FIELDS } from "../../../services/orders/rules/money/tenders";
import type { OrderDoc, OrderItem } from "../../../services/orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../../../services/orders/rules/order-row";
import { readReadyTime } from "../../../services/orders/rules/ready-time";
import type { OrderReference, TodayOrdersStore } from "../../../services/orders/today";
import { findFrame } from "../find-frame";
import { selectUnlessTapped, selectWhenKnown } from "../selection";
import type { ShellLedger } from "./ledger";

/**
 * The order screen and the payment screen tell what happens to an order while it happens. The board shows it at
 * once, and the ledger records it; the cloud learns of it through the queues of these screens.
 */
export function hearScreens(
  store: TodayOrdersStore,
  /** Still being opened, for which the board does not wait. */
  ledger: Promise<ShellLedger | undefined>,
): void {
  // Handlers call this without waiting. Without a ledger the news is simply dropped, and the board
  // has changed already.
  const record: ShellLedger["record"] = async (...news) => (await ledger)?.record(...news);

  onMessage(() => [findFrame("m2Frame")?.contentWindow], {
    "zuriz-ivere-v2:local-order-created": ({ order }) => {
      // An order without an id could be neither found nor selected later.
      if (!isRecord(order) || orderIdOf(order as OrderRow) === "") return;
      store.upsertLocalOrder(order as OrderRow);
      selectWhenKnown({ orderId: orderIdOf(order as OrderRow) });
    },
    "m2:done": (message) => {
      const reference = referenceOf(message);
      if (!message.cancelled && Object.values(reference).some(Boolean)) selectUnlessTapped(reference);
    },

    "zuriz-ivere-v2:order-edit-optimistic": (message) => {
      // Undefined means that the message has no list of lines; its other fields are still applied,
      // but nothing goes to the ledger.
      const items = Array.isArray(message.items) ? message.items : undefined;
      // no edit leaves an order without any line: the list has been lost on its way, and its totals with it
      if (items?.length === 0) return;
      const reference = referenceOf(message);
      // Has to come before applyLocalEdit. An order the ledger does not know yet is opened from
      // this row; taken afterwards, the row would already contain the edit that is to be recorded.
      const before = store.find(reference);
      const { idempotencyKey } = message;
      const startItems = Array.isArray(message.startItems) ? (message.startItems as OrderItem[]) : undefined;
      store.applyLocalEdit({ ...reference, patch: editPatch(message), startItems, idempotencyKey });
      const reason = "message_order_edit_optimistic";
      if (items) record({ reason, before, message }, ({ itemLines }) => opsOfEdit(itemLines, items));
    },
    "zuriz-ivere-v2:discount-optimistic": (message) => {
      const reference = referenceOf(message);
      const before = store.find(reference);
      const payload = readDiscount(message);
      store.applyLocalEdit({ ...reference, patch: termsOf(payload) });
      const reason = "message_discount_optimistic";
      record({ reason, before, message }, () => [{ type: "APPLY_DISCOUNT", payload }]);
    },
  });

  onMessage(() => [findFrame("paymentFrame")?.contentWindow], {
    "zuriz-ivere-v2:payment-optimistic": pay,
  });

  function pay(message: PaymentMessage): void {
    const reference = referenceOf(message);
    const before = store.find(reference);
    // Card payments are shown on the board too; only the ledger leaves them out.
    store.applyLocalPayment({ ...reference, paymentPatch: paymentPatch(message) });
    // the cloud enters card payments, from the card processor's own confirmation
    if (isCardPayment(message)) {
      const paymentIntentId = firstText(message.paymentIntentId, message.paymentId);
      // Takes the first reference that is not empty, in the order orderId, clientOrderId,
      // orderNumber.
      const of = { reason: "message_payment_card", orderId: firstText(...Object.values(reference)) };
      emitEventStoreDebug("card_payment_skipped_stripe_authoritative", { ...of, paymentIntentId });
      return;
    }
    const isLater = typeOf(message) === "pay_later";
    const note = "message_payment_optimistic";
    const reason = isLater ? "message_payment_pay_later" : note;
    record({ reason, before, message }, (order) =>
      isLater ? opsOfPayLater(order, reason) : opsOfCash(order, message, { before, note }),
    );
  }
}

type PaymentMessage = FrameMessages["zuriz-ivere-v2:payment-optimistic"];

/**
 * A missing reference becomes an empty string, so callers test for emptiness. The cloud's id
 * serves only where orderId is empty.
 */
function referenceOf(message: OrderReference & { cloudOrderId?: string }): OrderReference {
  return {
    orderId: textOf(message.orderId) || textOf(message.cloudOrderId),
    clientOrderId: textOf(message.clientOrderId),
    orderNumber: textOf(message.orderNumber),
  };
}

/** What the message does not say stays as it was. */
function editPatch(message: FrameMessages["zuriz-ivere-v2:order-edit-optimistic"]): Partial<OrderDoc> {
  const { items, discountType } = message;
  const patch: Record<string, unknown> = amountsOf(message, ["subtotal", "tax", "total"]);
  if (Array.isArray(items)) patch.items = items;
  // A discountValue without a discountType is ignored. Null is not undefined: it counts as said
  // and takes the discount away.
  if (discountType !== undefined) Object.assign(patch, termsOf(readDiscount(message)));
  for (const field of Object.keys(SAID) as (keyof typeof SAID)[]) {
    // Skipped twice over: when the message lacks the field, and when its reader finds nothing
    // usable, as with a lead time that is no number. The order then keeps its old value.
    const said = message[field] === undefined ? undefined : SAID[field](message[field]);
    if (said !== undefined) patch[field] = said;
  }
  return { ...patch, updatedAt: currentTime() };
}

/** How an order keeps what is said of it. A discount's two fields are read together. */
const SAID: Record<
  Exclude<keyof OrderDetails, "discountType" | "discountValue"> | "notes",
  (told: unknown) => unknown
> = {
  orderType: (type) => textOf(type) || "walkin",
  customerName: textOf,
  customerPhone: textOf,
  customerPhoneNormalized: textOf,
  deliveryAddress: textOf,
  notes: textOf,
  // Unlike the lead time, a time that was sent but cannot be read is not skipped: it sets the
  // field to 0.
  scheduledFor: (time) => readReadyTime(time) ?? 0,
  kitchenLeadTimeMin: readNumber,
  // Only a real true exempts from tax; the text "true" or a 1 gives false.
  taxExempt: (isExempt) => isExempt === true,
};

/** A discount that is taken away is one of 0. */
function termsOf({ discountType, ...terms }: ReturnType<typeof readDiscount>): Partial<OrderDoc> {
  // An empty type is left out, so the patch does not overwrite the type that the order had.
  return { ...terms, ...(discountType && { discountType }) };
}

function paymentPatch(message: PaymentMessage): Partial<OrderDoc> {
  const { paymentStatus, paymentType } = message;
  // A missing status becomes "pending", but a missing type is left out and the order keeps its
  // own. A total of 0 is left out as well: an order of 11.30 stays at 11.30 when a late payment
  // screen sends 0.
  return {
    paymentStatus: textOf(paymentStatus) || "pending",
    ...(textOf(paymentType) && { paymentType }),
    ...amountsOf(message, ["amountPaid", ...PAID_FIELDS]),
    // a screen that has not read the order yet says 0
    ...(readCents(message.total) && { total: message.total }),
    updatedAt: currentTime(),
  };
}

function amountsOf<Field extends string>(message: { [field in Field]?: unknown }, fields: Field[]) {
  // Only unreadable amounts are dropped. A 0 stays, since it can be a true amount, such as no tax.
  return Object.fromEntries(
    fields.map((field) => [field, readNumber(message[field])]).filter(([, amount]) => amount !== undefined),
  );
}

const typeOf = ({ paymentType }: PaymentMessage) => wordOf(paymentType);

/**
 * Any single sign of a card is enough, whatever the type says: a payment called cash with an id
 * beginning "pi_" counts as one, an id like "cash_1" does not. "mixed" counts too, so such a
 * payment is not recorded from here at all.
 */
function isCardPayment(message: PaymentMessage): boolean {
  const { paymentIntentId, paymentId, terminalRef, piId, verifiedByStripe, cardLast4 } = message;
  // Asked first, so that a card id left in the message cannot turn a postponed payment into a card
  // payment.
  if (typeOf(message) === "pay_later") return false;
  return (
    ["card", "mixed"].includes(typeOf(message)) ||
    [paymentIntentId, paymentId, terminalRef, piId].some((id) => /^pi_/i.test(textOf(id))) ||
    readFlag(verifiedByStripe) ||
    textOf(cardLast4) !== ""
  );
}
