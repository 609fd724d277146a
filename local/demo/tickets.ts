/*
 * Writes finished print jobs for a branch's orders as if the front counter had printed them. The
 * orders since a given time are read first; for each whose cooking has begun, missingTickets works
 * out the tickets per printer, and each ticket becomes one job. The jobs are written in one
 * transaction.
 */
import { sanitizeOrderForPrintJob } from "../../src/services/kitchen-print/rules/job";
import { sanitizePrinters } from "../../src/services/kitchen-print/rules/printers";
import { missingTickets } from "../../src/services/kitchen-print/rules/to-cook";
import { type OrderRow, startOfCooking } from "../../src/services/orders/rules/order-row";
import { type Database, Timestamp } from "../database/types";
import { toChanges } from "../functions/orders/store";
import { printerSettings } from "./printers";
import { COUNTER, deviceIdIn } from "./restaurant";

/**
 * The kitchen had its tickets: one of its screens that is opened now asks for none of them again, only for those that are
 * cooked later.
 */
export async function printTickets(database: Database, branch: string, since: number, now: number) {
  // The kitchen's printers do not depend on the restaurant's texts, so an empty name will do.
  const printers = sanitizePrinters(printerSettings({ name: "" }).kitchenPrintV2Printers);
  const orders = database.query({
    collection: `branches/${branch}/orders`,
    where: [["createdAt", ">=", Timestamp.fromMillis(since)]],
  });
  const device = deviceIdIn(branch, COUNTER);
  await database.transaction((transaction) => {
    for (const { path, fields } of orders) {
      const id = path.slice(path.lastIndexOf("/") + 1);
      const row = { ...fields, id } as OrderRow;
      // An order that is cooked later gets no job here, so its tickets are still to be printed.
      if (startOfCooking(row) > now) continue;
      // With no earlier jobs handed over, none of the order's tickets counts as printed yet.
      for (const ticket of missingTickets(row, {
        printers,
        jobs: [],
        orders: [],
        now,
      })) {
        const { printer, number, order } = ticket;
        const times = {
          requestedAt: fields.createdAt,
          claimedAt: fields.createdAt,
          printedAt: fields.createdAt,
        };
        const job = {
          kind: "kitchen_ticket",
          status: "done",
          orderId: id,
          orderNumber: order.orderNumber,
          ...times,
          printEngine: "kv2",
          kv2PrinterId: printer.id,
          profileId: printer.profileId,
          reason: "kitchen_auto",
          requestedByMode: "kitchen",
          targetDeviceId: device,
          claimedByDeviceId: device,
          attempts: 1,
          orderPayload: sanitizeOrderForPrintJob(order),
        };
        // Printer and number are part of the id, so the tickets of one order do not overwrite each
        // other.
        transaction.set(`branches/${branch}/printJobs/${id}_${printer.id}_${number}`, toChanges(job));
      }
    }
  });
}
