import { wordOf } from "../../base/text";
import { getProfile, loadPrinterConfig } from "./profiles";
import { getRoute } from "./routes";
import { DRAWER_JOB } from "./rules/paper/escpos";
import type { PrinterConfig } from "./rules/printer-config";
import { NO_TICKET, type PrintResult, printFailure } from "./rules/result";
import { sendDrawerJob } from "./transports/send";

/**
 * Opens the cash drawer, which hangs on a receipt printer. Nothing else may: callers are a cash payment and the
 * drawer buttons of the staff.
 */
export async function openCashDrawer(printer?: string | PrinterConfig): Promise<PrintResult> {
  const named = typeof printer === "string" ? getProfile(printer) : printer;
  const config = named ?? loadPrinterConfig();
  if (!config.enabled) return printFailure("Printer disabled", config);
  const result = await sendDrawerJob(DRAWER_JOB, config);
  if (result.success) return result;
  return { ...result, help: result.help.replace(NO_TICKET, "the drawer is still shut") };
}

/** Opens the drawer on the first printer that is switched on, beginning with the one of the route. */
export async function openCashDrawerByContext(context = "drawer"): Promise<PrintResult> {
  const route = wordOf(context) || "drawer";
  const ids = [...[route, "drawer", "customer", "panel"].map((one) => getRoute(one)), "customer", "panel"];
  for (const id of new Set(ids)) {
    const profile = id === undefined ? undefined : getProfile(id);
    if (profile?.enabled) return openCashDrawer(profile);
  }
  const single = loadPrinterConfig();
  if (single.enabled) return openCashDrawer(single);
  const routed = getRoute(route) ?? getRoute("customer");
  return printFailure(`Printer disabled (drawer routed to "${routed}")`, getProfile(routed ?? ""));
}
