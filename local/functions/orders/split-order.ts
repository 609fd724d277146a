/*
 * Replaces an open order by several tickets within one transaction. The sent division is read and
 * hashed first; the hash is kept on the order beside the new ids, which is how a repeated request
 * is told from a different one.
 */
import { createHash } from "node:crypto";
import { recordOf } from "../../../src/base/text";
import type { BillSource } from "../../../src/services/orders/rules/billing/bill";
import { dividedLines, splitOrder as makeTickets } from "../../../src/services/orders/rules/billing/split";
import { type OrderLine, readLines } from "../../../src/services/orders/rules/items/line";
import { branchOf } from "../caller";
import { type CallableFunction, Refusal } from "../types";
import { addBill, refuseUnlessOpen, replace } from "./bills";
import { findOrder } from "./store";

/** More guests than that sit at no table. */
const MOST_TICKETS = 200;

/**
 * An order becomes as many as there are guests who pay apart. The same request again, after a lost answer, gets the same
 * tickets.
 */
export const splitOrder: CallableFunction<"splitOrder"> = (data, context) => {
  const branch = branchOf(data, context);
  const tickets = readTickets(data.children);
  const splitRequest = nameOf(tickets);
  return context.database.transaction((transaction) => {
    const { id, path, order } = findOrder(transaction, branch, data.orderId);
    const known = order as { splitRequest?: string } & typeof order;
    // Stands before the check for an open order, so that a repeat gets the stored ids and no
    // second set of bills. Another division has another hash and goes on to that check.
    if (known.splitInto && known.splitRequest === splitRequest) {
      return { success: true, orderIds: known.splitInto };
    }
    refuseUnlessOpen(order, "split");
    const divided = dividedLines(order, tickets);
    if (!divided) {
      throw new Refusal("failed-precondition", "The order has changed. Please open Split again.");
    }
    const source: BillSource = { ...order, id };
    const splitInto = makeTickets(source, divided).map((ticket) => addBill(transaction, branch, ticket));
    replace(transaction, path, { isSplitParent: true, splitInto, splitRequest }, "split_source");
    return { success: true, orderIds: splitInto };
  });
};

/**
 * Anything but a list counts as empty and is refused, as is a division in which a single ticket
 * has no lines.
 */
function readTickets(sent: unknown): OrderLine[][] {
  const tickets = (Array.isArray(sent) ? sent : []).map((ticket) => readLines(recordOf(ticket).items));
  if (tickets.length < 2 || tickets.some((lines) => lines.length === 0)) {
    throw new Refusal("invalid-argument", "An order is split into two tickets or more, each with a dish.");
  }
  if (tickets.length > MOST_TICKETS) throw new Refusal("invalid-argument", "These are too many tickets.");
  return tickets;
}

/**
 * Only line ids and quantities count, in the order sent: the same two tickets swapped give another
 * hash, and so another request.
 */
function nameOf(tickets: readonly OrderLine[][]): string {
  const parts = tickets.map((lines) => lines.map(({ lineId, quantity }) => [lineId, quantity]));
  return createHash("sha256").update(JSON.stringify(parts)).digest("base64url");
}
