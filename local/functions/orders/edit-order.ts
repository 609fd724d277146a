import { fromCents, readNumber, toCents } from "../../../src/base/money";
import { recordOf, textOf } from "../../../src/base/text";
import { readTime } from "../../../src/base/time";
import type { EditedOrder } from "../../../src/services/cloud/rules/functions";
import { readDiscountType, whyTooMuch } from "../../../src/services/orders/rules/discount";
import { type OrderDetails, unsavedDetails } from "../../../src/services/orders/rules/edits/details";
import { recalcOrderTotalsFromItems } from "../../../src/services/orders/rules/edits/item-total";
import {
  haveSameLines,
  isBelowPaid,
  markAdded,
  PAID_EDIT,
  paidEditFault,
} from "../../../src/services/orders/rules/edits/saved-edit";
import {
  getCartItemLineTotal,
  namedLines,
  newLineId,
  readLines,
} from "../../../src/services/orders/rules/items/line";
import { otherListsAs, withOwnItems } from "../../../src/services/orders/rules/items/order-items";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import { type PaidFigures, paidFiguresAfter } from "../../../src/services/orders/rules/money/pay";
import type { OrderDoc, OrderItem, OrderType } from "../../../src/services/orders/rules/order-document";
import { begunAt } from "../../../src/services/orders/rules/order-row";
import {
  isOrderPaymentLockedForEdit,
  takesAdditionsOnly,
} from "../../../src/services/orders/rules/payment-state";
import { isHeldBack } from "../../../src/services/orders/rules/state";
import { DELETE_FIELD, SERVER_TIME, Timestamp } from "../../database/types";
import { branchOf } from "../caller";
import { type CallableFunction, type FunctionContext, Refusal, type Sent } from "../types";
import { readAmount } from "./amounts";
import { refuseGone } from "./bills";
import { logCheaperDishes, logPutOff, logTaxFree } from "./edit-log";
import { refuseTooMany } from "./items";
import { begunAfter, findOrder, readBranchSettings, toChanges } from "./store";

/** A repeat comes within minutes. */
const MOST_KNOWN_EDITS = 20;

/**
 * Saves the lines of an order, complete as they were sent, with its guest, ready time, discount and exemption. Money that
 * was taken stays taken; once the kitchen has begun with such an order, lines are only added. Sent twice, it has the effect of
 * once.
 */
export const updateOrderItemsInline: CallableFunction<"updateOrderItemsInline"> = (data, context) => {
  const branch = branchOf(data, context);
  const sent = readItems(data.items);
  return context.database.transaction((transaction): EditedOrder => {
    const { path, order: stored } = findOrder(transaction, branch, data.orderId);
    const order = withOwnItems(stored);
    const savedEdits = savedEditsOf(order);
    const key = textOf(data.idempotencyKey);
    if (savedEdits.includes(key)) return answerOf(order);
    refuseGone(order);
    if (typeof data.basedOn === "number" && data.basedOn !== readTime(order.updatedAt)) {
      throw new Refusal("aborted", "Somebody else has just changed the order.");
    }
    refuseOddPrices(sent, order.items ?? []);
    const isAddition = data.paidOrderEditMode === "add_only";
    const isLocked = takesAdditionsOnly(order, isAddition ? undefined : context.now());
    const guest = readGuest(data);
    const isOfGuest = unsavedDetails(guest, order).length > 0;
    const { taxRate, timeZone } = readBranchSettings(transaction, branch);
    const moved = { ...order, ...guest } as OrderDoc;
    const putOff = logPutOff({ transaction, branch, timeZone }, order, moved, context);
    if (isLocked) {
      const fault = isAddition ? paidEditFault(order.items ?? [], sent) : "locked";
      const begun = begunAfter(order, paidFiguresAfter(order, {}), data.sendToKitchen === true);
      if (fault === "nothingNew" && (isOfGuest || "orderStatus" in begun)) {
        // the guest comes later, has another phone, or pays the rest after the meal: what was paid stays to the cent
        const marks = {
          ...withSaved(savedEdits, [...earlierOf(data), key]),
          ...(isOfGuest && editedMarks(order, data, context)),
        };
        transaction.update(
          path,
          toChanges({ ...guest, ...putOff, ...begun, ...marks, updatedAt: SERVER_TIME }),
        );
        return answerOf(order);
      }
      if (fault) throw new Refusal("failed-precondition", PAID_EDIT[fault]);
    }
    const known = isLocked ? withPaid(sent, order.items ?? []) : withStored(sent, order.items ?? []);
    const items = isOrderPaymentLockedForEdit(order) ? markAdded(order.items ?? [], known) : known;
    const terms = isLocked
      ? {}
      : {
          ...readDiscount(data),
          ...(typeof data.taxExempt === "boolean" && { taxExempt: data.taxExempt }),
        };
    const isPricedAnew =
      order.total === undefined ||
      !haveSameLines(order.items ?? [], items) ||
      unsavedDetails(terms, order).length > 0;
    // a ticket of a split order can differ from its lines by a cent, so that all of them make the whole
    const totals = isPricedAnew
      ? recalcOrderTotalsFromItems(items, { ...order, ...terms }, taxRate)
      : undefined;
    if (isLocked && isBelowPaid(order, items, taxRate)) {
      throw new Refusal("failed-precondition", PAID_EDIT.belowPaid);
    }
    logCheaperDishes({ transaction, branch }, order, items, context);
    logTaxFree({ transaction, branch }, order, terms, context);
    const figures = paidFiguresAfter(order, { ...terms, items, ...totals });
    const hasVoids = items.some(({ voided }) => voided === true);
    transaction.update(
      path,
      toChanges({
        items,
        ...(order !== stored && otherListsAs(DELETE_FIELD)),
        ...totals,
        ...figures,
        ...terms,
        ...guest,
        ...putOff,
        paidAt: paidAtAfter(order, figures),
        ...begunAfter(order, figures, data.sendToKitchen === true),
        hasVoids,
        // the tickets of a split order begin where the kitchen has nothing to do; what guests have ordered by themselves
        // waits for its money
        ...(isBilledAnew(order) &&
          !isHeldBack(order) &&
          hasMore(order.items, items) && { isVisibleToKitchen: true }),
        ...withSaved(savedEdits, [...earlierOf(data), key]),
        ...((isOfGuest || isPricedAnew) && editedMarks(order, data, context)),
        updatedAt: SERVER_TIME,
      }),
    );
    return answerOf({ ...order, items, ...totals, ...figures });
  });
};

/** Of an order that owes something, also when a part is paid; the type null clears it. */
export const setOrderDiscount: CallableFunction<"setOrderDiscount"> = (data, context) => {
  const branch = branchOf(data, context);
  return context.database.transaction((transaction) => {
    const { id, path, order } = findOrder(transaction, branch, data.orderId);
    const savedEdits = savedEditsOf(order);
    const key = textOf(data.idempotencyKey);
    if (savedEdits.includes(key)) return { success: true, orderId: id };
    refuseGone(order);
    const { isLocked, due, paid } = moneyOf({ ...order, addons: [] });
    if (isLocked && due === 0) throw new Refusal("failed-precondition", "This order is already paid.");
    const terms = readDiscount({ discountType: data.type, discountValue: data.value });
    refuseMoreThanAll(order, terms);
    const { taxRate } = readBranchSettings(transaction, branch);
    const { items = [] } = withOwnItems(order);
    const totals = recalcOrderTotalsFromItems(items, { ...order, ...terms }, taxRate);
    const figures = paidFiguresAfter(order, { ...terms, ...totals });
    if (toCents(totals.total) < paid) {
      throw new Refusal("invalid-argument", "The discount is more than what is still due.");
    }
    const saved = withSaved(savedEdits, [...earlierOf(data), key]);
    transaction.update(
      path,
      toChanges({
        ...totals,
        ...figures,
        ...terms,
        paidAt: paidAtAfter(order, figures),
        ...begunAfter(order, figures),
        ...saved,
        updatedAt: SERVER_TIME,
      }),
    );
    return { success: true, orderId: id };
  });
};

const editedMarks = (
  order: OrderDoc,
  { editedReason, editedSource, editedAtClient }: Sent<"updateOrderItemsInline">,
  { now }: FunctionContext,
) => ({
  wasEdited: true,
  editedAt: SERVER_TIME,
  // one that comes late does not make a later one older
  editedAtClient: Math.max(order.editedAtClient ?? 0, begunAt(readTime(editedAtClient), now())),
  editedReason: textOf(editedReason) || "items_updated",
  editedSource: textOf(editedSource) || "m2_edit",
});

/** The requests that are not carried out again, or not any more. */
const savedEditsOf = ({ savedEdits = [] }: OrderDoc) => savedEdits;

const earlierOf = ({ insteadOf }: { insteadOf?: unknown }) =>
  Array.isArray(insteadOf) ? insteadOf.map(textOf) : [];

function withSaved(known: string[], keys: string[]): { savedEdits?: string[] } {
  const news = keys.filter((key) => key !== "" && !known.includes(key));
  return news.length > 0 ? { savedEdits: [...known, ...news].slice(-MOST_KNOWN_EDITS) } : {};
}

const isBilledAnew = ({ isSplitChild, mergedFrom }: OrderDoc) =>
  isSplitChild === true || mergedFrom !== undefined;

/** Whether there is something that the kitchen has not had yet. */
function hasMore(before: readonly OrderItem[] = [], now: readonly OrderItem[]): boolean {
  const units = new Map(readLines(before).map(({ lineId, quantity }) => [lineId, quantity]));
  return readLines(now).some(
    ({ lineId, quantity, voided }) => !voided && quantity > (units.get(lineId) ?? 0),
  );
}

const answerOf = ({ items, orderNumber, subtotal, tax, total, ...order }: OrderDoc): EditedOrder => ({
  items,
  orderNumber,
  subtotal,
  tax,
  total,
  totalCents: order.totalCents,
  taxRate: order.taxRate,
  paymentStatus: order.paymentStatus,
  amountPaid: order.amountPaid,
  paidCents: order.paidCents,
  remainingDue: order.remainingDue,
  balanceDueCents: order.balanceDueCents,
});

/** Moments have become plain records on their way, and no edit says what was given back. */
function withStored(sent: readonly OrderItem[], stored: readonly OrderItem[]): OrderItem[] {
  const own = byLineId(stored);
  return sent.map(({ refunds: _, ...item }) => {
    const { voidedAt, refunds } = own.get(item.lineId!) ?? {};
    return {
      ...item,
      ...(refunds && { refunds }),
      ...(item.voided && voidedAt !== undefined && { voidedAt }),
    };
  });
}

/** Of a line that was paid nothing changes. */
function withPaid(sent: readonly OrderItem[], stored: readonly OrderItem[]): OrderItem[] {
  const own = byLineId(stored);
  return withStored(sent, stored).map((item) => {
    const before = own.get(item.lineId!);
    if (!before) return item;
    return before.addedAfterPayment ? { ...item, addedAfterPayment: true } : before;
  });
}

const byLineId = (items: readonly OrderItem[]) =>
  new Map(namedLines(items).map((item) => [item.lineId, item]));

/** An order that owes nothing any more, as the rest was taken off or given away, was paid with its last payment. */
function paidAtAfter(order: OrderDoc, { balanceDueCents, paymentStatus }: PaidFigures) {
  if (balanceDueCents > 0) return DELETE_FIELD;
  const last = Math.max(0, ...(order.payments ?? []).map(({ at }) => readTime(at) ?? 0));
  const isPaidAgain = paymentStatus === "paid" && order.paidAt === undefined && last > 0;
  return isPaidAgain ? Timestamp.fromMillis(last) : undefined;
}

function readItems(sent: unknown): OrderItem[] {
  const items = Array.isArray(sent) ? sent.map((item) => recordOf(item) as OrderItem) : [];
  if (items.length === 0) throw new Refusal("invalid-argument", "An edit needs all lines of its order.");
  refuseTooMany(items);
  for (const item of items) readAmount(item.totalPrice, "price");
  return items.map((item) => ({ ...item, lineId: textOf(item.lineId) || newLineId() }));
}

/** An option may take something off its dish, but a dish owes nobody money. Lines of before stay what they were. */
function refuseOddPrices(sent: readonly OrderItem[], stored: readonly OrderItem[]): void {
  const before = new Map(readLines(stored).map((line) => [line.lineId, getCartItemLineTotal(line)]));
  for (const line of readLines(sent)) {
    const total = getCartItemLineTotal(line);
    if (before.get(line.lineId) === total) continue;
    readAmount(fromCents(total), "price");
    if (total < 0)
      throw new Refusal("invalid-argument", `${line.name || "A dish"} cannot cost less than $0.00.`);
  }
}

/** Missing altogether, the order keeps its own. */
function readDiscount(data: { discountType?: unknown; discountValue?: unknown }) {
  if (data.discountType === undefined) return {};
  const type = readDiscountType(data.discountType);
  const value = readAmount(data.discountValue, "discount") ?? 0;
  // stored as absent, an older discount would come back
  return type && value > 0
    ? { discountType: type, discountValue: value }
    : { discountType: null, discountValue: 0 };
}

function refuseMoreThanAll(
  order: OrderDoc,
  { discountType, discountValue = 0 }: ReturnType<typeof readDiscount>,
) {
  const why = discountType ? whyTooMuch(discountType, discountValue, fromCents(moneyOf(order).subtotal)) : "";
  if (why) throw new Refusal("invalid-argument", why);
}

type GuestField = Exclude<keyof OrderDetails, "taxExempt" | "discountType" | "discountValue">;

/** What can be put right on a paid order, too. */
const GUEST: { [Field in GuestField]-?: (sent: unknown) => OrderDetails[Field] | undefined } = {
  customerName: textOf,
  customerPhone: textOf,
  customerPhoneNormalized: textOf,
  deliveryAddress: textOf,
  orderType: (type) => (textOf(type) || undefined) as OrderType | undefined,
  scheduledFor: (time) => readTime(time) ?? null,
  kitchenLeadTimeMin: readNumber,
};

function readGuest(data: object): OrderDetails {
  const given = recordOf(data);
  const said = Object.entries(GUEST).map(([field, read]) => [
    field,
    given[field] === undefined ? undefined : read(given[field]),
  ]);
  return Object.fromEntries(said.filter(([, value]) => value !== undefined));
}
