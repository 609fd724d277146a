import { currentTime } from "../../base/clock";
import { readNumber, toCents } from "../../base/money";
import { keysWith, readJson, remove, writeJson } from "../../base/store";
import { asRecord, firstText, textOf } from "../../base/text";
import { readTime } from "../../base/time";
import { findRestaurantContext } from "../identity/context";
import { takeLocalDisplayNumber } from "./display-counter";
import { removeDraftResolve } from "./resolves";
import { getCartItemLineTotal, linesOf } from "./rules/items/line";
import type { ClientOrderId, OrderDoc, OrderType } from "./rules/order-document";
import type { OrderRow } from "./rules/order-row";
import { normalizePhone } from "./rules/phones";

/**
 * A payment draft: an order that goes to the payment screen while the cloud still creates it. The order screen
 * writes it, and the payment screen what has been paid on it.
 */
interface PaymentDraft extends OrderDoc {
  draftId?: string;
  /** The guest's, in older drafts. */
  name?: string;
}

const DRAFTS = "zel:m2:paymentDraft:v1:";

/** The draft as an order of the board, when it is one of the branch that the device works for. */
export function readLocalDraftOrder(draftId: string): OrderRow | undefined {
  const id = draftId.trim();
  const draft = id === "" ? undefined : readDraft(id);
  if (!draft) return undefined;

  const displayNumber = calledNumber(draft) || takeLocalDisplayNumber();
  const branch = findRestaurantContext()?.branch;
  // both have to be the same the next time
  if (displayNumber !== calledNumber(draft) || draft.branch !== branch) {
    writeJson(DRAFTS + id, { ...draft, displayNumber, branch });
  }
  const phone = textOf(draft.customerPhone);
  return {
    ...draft,
    ...totalsOf(draft),
    id,
    orderNumber: displayNumber,
    displayNumber,
    clientOrderId: (textOf(draft.clientOrderId) || id) as ClientOrderId,
    createdAt: readTime(draft.createdAt) ?? currentTime(),
    customerName: firstText(draft.customerName, draft.name),
    customerPhone: phone,
    customerPhoneNormalized: textOf(draft.customerPhoneNormalized) || normalizePhone(phone),
    orderType: (textOf(draft.orderType) || "walkin") as OrderType,
    viewId: textOf(draft.viewId) || "main",
    paymentStatus: textOf(draft.paymentStatus) || "pending",
  };
}

/** Those of other branches wait until somebody works for these again. */
export function listDraftIds(): string[] {
  return keysWith(DRAFTS)
    .map((key) => key.slice(DRAFTS.length))
    .filter((id) => readDraft(id) !== undefined);
}

function readDraft(id: string): PaymentDraft | undefined {
  const draft: PaymentDraft | undefined = readJson(DRAFTS + id, asRecord);
  return [undefined, findRestaurantContext()?.branch].includes(draft?.branch) ? draft : undefined;
}

/** Whoever opens the draft again finds it as it was saved last. One that is gone does not come back. */
export function changeLocalDraft(draftId: string, patch: Partial<PaymentDraft>): void {
  const draft = readDraft(draftId);
  if (draft) writeJson(DRAFTS + draftId, { ...draft, ...patch, updatedAt: currentTime() });
}

/** For a draft that has become an order, or that nobody wants any more. */
export function removeLocalDraft(draftId: string): void {
  remove(DRAFTS + draftId.trim());
  removeDraftResolve(draftId);
}

/** Older order screens labelled their own numbers with an L. */
function calledNumber(draft: PaymentDraft): string {
  const number = firstText(draft.displayNumber, draft.orderDisplayNumber, draft.orderNumber);
  const [, labelled] = /^L(\d{1,4})$/i.exec(number) ?? [];
  return labelled === undefined ? number : String(Number(labelled) || "");
}

/** A draft can be without totals while it has lines. */
function totalsOf(draft: PaymentDraft) {
  const [subtotal = 0, tax = 0, total = 0] = [draft.subtotal, draft.tax, draft.total].map(readNumber);
  const items = linesOf(draft).reduce((sum, line) => sum + getCartItemLineTotal(line), 0);
  if (total > 0 || items <= 0) return { subtotal, tax, total };
  return { subtotal: items / 100, tax, total: (items + toCents(Math.max(0, tax))) / 100 };
}
