import { readNumber } from "../../base/money";
import { messageOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { printReceipt } from "../printing/print";
import { getProfile } from "../printing/profiles";
import type { PrintedOrder } from "../printing/rules/order";
import type { PrinterConfig } from "../printing/rules/printer-config";
import { type PrintResult, printFailure } from "../printing/rules/result";
import { testConnection } from "../printing/test-prints";
import { kitchenApp } from "./kitchen-app";
import { getKitchenPrinters } from "./printers";
import { kv2PrinterIdFromJob } from "./rules/bindings";
import type { PrintJob } from "./rules/job";
import { engineProfile, type KitchenPrintV2Printer, profileIdForPrinter } from "./rules/printers";
import { hasContentFor, type SecondTextOf, storedSecondText, ticketFor } from "./rules/ticket";

/** Tickets on the branch's kitchen printers: an order as each of them prints it. */

/** `help` is the sentence for whoever waits for the paper. */
export type TicketResult =
  { success: true; error: null } | { success: false; error: string | null; help?: string };

const failure = (error: string): TicketResult => ({ success: false, error });

/**
 * The printer's settings for its tickets. Where it has no restaurant of its own, it names the one that all kitchen tickets
 * name.
 */
function profileOf(printer: KitchenPrintV2Printer): PrinterConfig {
  const [own, kitchen] = [getProfile(profileIdForPrinter(printer)), getProfile("kitchen")];
  const profile = engineProfile(printer, own);
  if (profile.restaurantName !== "" || !kitchen) return profile;
  const { restaurantName, restaurantAddress, restaurantPhone } = kitchen;
  return { ...profile, restaurantName, restaurantAddress, restaurantPhone };
}

/** The kitchen's app may know better than the order; its faults cost nobody the ticket. */
const secondTextOf: SecondTextOf = (entry) => {
  const { pickKitchenSecondLanguageText = storedSecondText } = kitchenApp();
  try {
    return pickKitchenSecondLanguageText(entry);
  } catch (error) {
    console.warn("[KITCHEN-PRINT-V2] The order's own second language is printed:", messageOf(error));
    return storedSecondText(entry);
  }
};

/** Prints as many copies as the printer is set to. Some paper is better than none: one good copy is a success. */
export async function printToPrinter(
  order: PrintedOrder | undefined,
  printer: KitchenPrintV2Printer | undefined,
  { reason = "manual" } = {},
): Promise<TicketResult> {
  if (!order || !printer) return failure("Missing order or printer");
  const ticket = ticketFor(order, printer, secondTextOf);
  if (!ticket) return failure("No items for this printer");
  try {
    kitchenApp()._stampKitchenReceiptCopyFlag?.(ticket);
  } catch (error) {
    console.warn("[KITCHEN-PRINT-V2] The ticket was not marked as a copy:", messageOf(error));
  }
  const profile = profileOf(printer);
  let printed = 0;
  let last: PrintResult | undefined;
  for (let copy = 0; copy < printer.copies; copy++) {
    const result = await printReceipt(ticket, profile, { skipKitchenSortResolve: true }).catch(
      (error): PrintResult => printFailure(messageOf(error), profile),
    );
    if (result.success) printed++;
    else last = result;
  }
  const refusal = last && !last.success ? last : undefined;
  if (refusal) console.warn("[KITCHEN-PRINT-V2]", reason, printer.name, refusal.error);
  if (printed > 0) return { success: true, error: null };
  return { success: false, error: refusal?.error ?? null, ...(refusal && { help: refusal.help }) };
}

interface OrderPrint {
  printerId?: string;
  all?: boolean;
  reason?: string;
}

interface OrderPrintResult {
  success: boolean;
  /** Each a printer's name and its trouble; there can be some beside a success. */
  errors?: string[];
  error?: string;
}

/** The printers that have something to do for the order; with an id that one printer in any case. */
export function getPrintersForOrder(
  order: PrintedOrder,
  { singlePrinterId = "" } = {},
): KitchenPrintV2Printer[] {
  return getKitchenPrinters().filter((printer) =>
    singlePrinterId === "" ? hasContentFor(order, printer) : printer.id === singlePrinterId,
  );
}

function printersFor(order: PrintedOrder, { printerId = "", all = false }: OrderPrint) {
  return getPrintersForOrder(order, { singlePrinterId: all ? "" : printerId });
}

let refreshedAt = -Infinity;

/** What another device has changed of the printers counts from the next ticket on. The app's faults cost nobody this one. */
async function refreshSettings(): Promise<void> {
  const app = kitchenApp();
  const now = performance.now();
  if (!app._refreshSharedPrinterSettingsFromCloudBeforeDirectPrint || now - refreshedAt < 30 * SECOND) return;
  refreshedAt = now;
  try {
    await app._refreshSharedPrinterSettingsFromCloudBeforeDirectPrint();
  } catch (error) {
    console.warn("[KITCHEN-PRINT-V2] The printers' settings were not refreshed:", messageOf(error));
  }
}

export async function printOrder(
  order: PrintedOrder | undefined,
  options: OrderPrint = {},
): Promise<OrderPrintResult> {
  if (!order) return { success: false, error: "Missing order" };
  const printers = printersFor(order, options);
  if (printers.length === 0) return { success: false, error: "No matching printers" };
  void refreshSettings();
  const results = await Promise.all(printers.map((printer) => printToPrinter(order, printer, options)));
  const errors = results.flatMap(({ error }, at) => (error ? [`${printers[at]!.name}: ${error}`] : []));
  return { success: results.some(({ success }) => success), errors };
}

/** Hands the tickets to the app of the kitchen's screens, which has a counter print them. */
export async function enqueuePrintOrder(
  order: PrintedOrder | undefined,
  options: OrderPrint = {},
): Promise<OrderPrintResult> {
  if (!order) return { success: false, error: "Missing order" };
  const printers = printersFor(order, options);
  if (printers.length === 0) return { success: false, error: "No matching printers" };
  const { reason = "manual" } = options;
  const specs = printers.map((printer) => ({ printer, reason, copies: printer.copies }));
  const { enqueueKitchenKv2PrintJobsBatch: queueAll, enqueueKitchenKv2PrintJob: queueOne } = kitchenApp();
  const messageFor = (error: unknown) => messageOf(error) || "enqueue failed";
  if (queueAll) {
    return queueAll(order, specs).then(
      () => ({ success: true, errors: [] }),
      (error) => ({ success: false, errors: [messageFor(error)] }),
    );
  }
  if (!queueOne) return { success: false, error: "Panel print queue unavailable" };
  const results = await Promise.allSettled(specs.map(async (spec) => queueOne(order, spec)));
  return {
    success: results.some(({ status }) => status === "fulfilled"),
    errors: results.flatMap((result, at) =>
      result.status === "rejected" ? [`${printers[at]!.name}: ${messageFor(result.reason)}`] : [],
    ),
  };
}

/** A job for one copy prints as many as the printer is set to. */
export function withCopiesOf(printer: KitchenPrintV2Printer, { copies }: Partial<PrintJob>) {
  const wanted = Math.floor(readNumber(copies) ?? 0);
  return wanted > 1 ? { ...printer, copies: Math.min(5, wanted) } : printer;
}

export async function printOrderFromCloudJob(
  order: PrintedOrder,
  job: Partial<PrintJob>,
): Promise<TicketResult> {
  const id = kv2PrinterIdFromJob(job);
  if (id === "") return failure("Missing kv2 printer id on job");
  const printer = getKitchenPrinters().find((one) => one.id === id);
  if (!printer) return failure("No matching printers");
  return printToPrinter(order, withCopiesOf(printer, job), { reason: "cloud-job" });
}

/** Prints two plain lines on the hardware that the printer names. */
export async function printTestTicket(
  printer: KitchenPrintV2Printer | undefined,
): Promise<{ success: boolean; error?: string }> {
  if (!printer) return { success: false, error: "Missing printer" };
  if (printer.connectionType === "usb" && printer.printerName === "") {
    return { success: false, error: "Enter USB printer name first" };
  }
  if (printer.connectionType !== "usb" && printer.ipAddress === "") {
    return { success: false, error: "Enter printer IP first" };
  }
  return testConnection(profileOf(printer)).catch((error) => {
    return { success: false, error: messageOf(error) || "Test failed" };
  });
}
