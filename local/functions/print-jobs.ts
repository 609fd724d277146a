/*
 * Puts a print job for an existing order into the branch's printJobs, with the status pending, and
 * answers with its new id. The job refers to the order and does not copy its dishes.
 */
import { randomUUID } from "node:crypto";
import { textOf } from "../../src/base/text";
import { SERVER_TIME } from "../database/types";
import { branchOf } from "./caller";
import { toChanges } from "./orders/store";
import { type CallableFunction, Refusal } from "./types";

/** Queues a ticket for a device that could not write it down itself. Who prints it reads the order. */
export const enqueueOrderPrintJob: CallableFunction<"enqueueOrderPrintJob"> = async (data, context) => {
  const branch = branchOf(data, context);
  const orderId = textOf(data.orderId);
  const { database } = context;
  // A slash would make the path point to something other than an order of this branch.
  if (orderId === "" || orderId.includes("/") || !database.get(`branches/${branch}/orders/${orderId}`)) {
    throw new Refusal("not-found", "There is no such order.");
  }
  const jobId = randomUUID();
  // Missing fields get defaults, and long texts are cut. Any kind except order_receipt becomes a
  // kitchen_ticket.
  const job = {
    kind: textOf(data.kind) === "order_receipt" ? "order_receipt" : "kitchen_ticket",
    profileId: textOf(data.profileId) || "panel",
    status: "pending",
    orderId,
    orderNumber: textOf(data.orderNumber).slice(0, 80) || null,
    requestedAt: SERVER_TIME,
    requestedByDeviceId: textOf(data.requestedByDeviceId) || null,
    requestedByMode: textOf(data.requestedByMode) || "panel",
    reason: textOf(data.reason).slice(0, 40) || "panel_manual",
    targetDeviceId: textOf(data.targetDeviceId),
  };
  await database.transaction((transaction) =>
    transaction.set(`branches/${branch}/printJobs/${jobId}`, toChanges(job)),
  );
  return { jobId };
};
