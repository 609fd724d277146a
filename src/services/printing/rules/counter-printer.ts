import { textOf } from "../../../base/text";
import type { PrinterRoutes } from "./routes";

/** The receipt printers that counters have of their own, as the branch's list names them. */

const PREFIX = "panel_";

export const counterPrinterId = (deviceId: string) => PREFIX + deviceId;

/** Whether a profile is the own printer of some counter. */
export const isCounterPrinter = (id: unknown) => textOf(id).startsWith(PREFIX);

/** What a counter's own printer serves. */
export function routesTo(id: string): Partial<PrinterRoutes> {
  return { panel: id, panelapk: id, customer: id, drawer: id };
}
