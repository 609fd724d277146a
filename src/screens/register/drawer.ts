import { psRequirePin } from "../../services/permissions/shell-gate";
import { openCashDrawerByContext } from "../../services/printing/drawer";
import { withFirstPrinter } from "../../services/printing/first-printer";
import { showRegisterNotice, tellOfPrinter } from "./notices";

let isOpening = false;

/** For change, or to count the cash: only for those who may, and one pulse a tap. */
export async function openDrawer(): Promise<void> {
  if (isOpening) return;
  isOpening = true;
  try {
    const note = { reason: "Open Cash Drawer", action: "drawer_open" };
    if (!(await psRequirePin("cashDrawer", note))) return;
    tellOfPrinter(await withFirstPrinter(openCashDrawerByContext));
  } catch (error) {
    console.error("[DRAWER]", error);
    showRegisterNotice("Failed to open cash drawer.", { type: "error", ttlMs: 6_500 });
  } finally {
    isOpening = false;
  }
}
