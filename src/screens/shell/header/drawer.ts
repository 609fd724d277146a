import { psRequirePin } from "../../../services/permissions/shell-gate";
import { openCashDrawerByContext } from "../../../services/printing/drawer";
import { withFirstPrinter } from "../../../services/printing/first-printer";
import type { PrintFailure } from "../../../services/printing/rules/result";
import { showToast } from "../../../ui/overlays/toast";

let isOpening = false;

/** For change, or to count the cash. Only for those who may, and one pulse a tap. */
export async function openDrawer(): Promise<void> {
  if (isOpening) {
    showToast("Opening drawer…", "info", { ttlMs: 1_200 });
    return;
  }
  isOpening = true;
  try {
    const reason = { reason: "Open Cash Drawer", action: "drawer_open" };
    if (!(await psRequirePin("cashDrawer", reason))) return;
    const result = await withFirstPrinter(openCashDrawerByContext);
    if (result.success) showToast("Drawer opened.", "success", { ttlMs: 1_600 });
    else showToast(explain(result), "error", { ttlMs: 7_500 });
  } catch (error) {
    console.error("[DRAWER]", error);
    showToast("Cash drawer failed.", "error", { ttlMs: 3_500 });
  } finally {
    isOpening = false;
  }
}

/** At which printer and what to do, then what went wrong, for whoever is called for help. */
function explain({ error, help }: PrintFailure): string {
  return help.includes(error) ? help : `${help} (${error})`;
}
