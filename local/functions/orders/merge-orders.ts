import { AFTER_MIDNIGHT } from "../../../src/services/kitchen-print/rules/to-cook";
import type { BillSource } from "../../../src/services/orders/rules/billing/bill";
import { areTaxedAlike, mergeOrders as makeBill } from "../../../src/services/orders/rules/billing/merge";
import { dayKeyIn, getDisplayNumber } from "../../../src/services/orders/rules/numbers";
import type { CloudOrderId } from "../../../src/services/orders/rules/order-document";
import {
  getOrderDateMs,
  getOrderScheduledMs,
  startOfCooking,
} from "../../../src/services/orders/rules/order-row";
import { isHeldBack } from "../../../src/services/orders/rules/state";
import { branchOf } from "../caller";
import { type CallableFunction, Refusal } from "../types";
import { addBill, refuseUnlessOpen, replace } from "./bills";
import { findOrder, orderPath, readBranchSettings } from "./store";

/** More would not fit into one document. */
const MOST_ORDERS = 50;

/** Several orders become one. The same request again, after a lost answer, gets the same one. */
export const mergeOrders: CallableFunction<"mergeOrders"> = (data, context) => {
  const branch = branchOf(data, context);
  const named = Array.isArray(data.sourceOrderIds) ? data.sourceOrderIds : [];
  if (named.length > MOST_ORDERS) throw new Refusal("invalid-argument", "These are too many orders.");
  return context.database.transaction((transaction) => {
    const found = new Map(
      named.map((id) => findOrder(transaction, branch, id)).map((source) => [source.id, source]),
    );
    const sources = [...found.values()].map(({ id, order }): BillSource => ({ ...order, id }));
    if (sources.length < 2) throw new Refusal("invalid-argument", "Select at least 2 different orders.");
    const [into] = sources.map(({ mergedIntoOrderId }) => mergedIntoOrderId);
    const made = into && transaction.get(orderPath(branch, into))?.fields.mergedFrom;
    if (
      into &&
      Array.isArray(made) &&
      made.length === sources.length &&
      made.every((id) => found.has(id as CloudOrderId))
    ) {
      return { success: true, orderId: into };
    }
    for (const source of sources) refuseUnlessOpen(source, "merged");
    const { taxRate, timeZone } = readBranchSettings(transaction, branch);
    if (!areTaxedAlike(sources, taxRate)) {
      throw new Refusal("failed-precondition", "These orders are taxed differently, so they stay apart.");
    }
    const bill = makeBill(sources);
    // it is as old as its oldest order, and due with that one. The kitchen begins with nothing of a day that is over
    const billDay = dayKeyIn(Math.max(getOrderDateMs(bill), getOrderScheduledMs(bill)), timeZone);
    const unsent = sources.find(
      (source) => isHeldBack(source) && billDay < dayKeyIn(getOrderDateMs(source) - AFTER_MIDNIGHT, timeZone),
    );
    if (unsent) {
      const text = `Send #${getDisplayNumber(unsent)} to the kitchen first: the others are of another day.`;
      throw new Refusal("failed-precondition", text);
    }
    // a bill has one time, and the kitchen would take back what it makes now, or make at once what is for tonight
    const times = sources.map((source) =>
      startOfCooking(source) > context.now() ? getOrderScheduledMs(source) : 0,
    );
    if (new Set(times).size > 1) {
      throw new Refusal("failed-precondition", "These orders are for different times, so they stay apart.");
    }
    const orderId = addBill(transaction, branch, bill);
    for (const { path } of found.values()) {
      replace(transaction, path, { isMergedSource: true, mergedIntoOrderId: orderId }, "merged_source");
    }
    return { success: true, orderId };
  });
};
