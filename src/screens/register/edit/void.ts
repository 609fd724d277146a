import type { CartLine } from "../../../services/cart/rules/lines";
import { accountName } from "../../../services/orders/edits/writer";
import { isHeldBack } from "../../../services/orders/rules/state";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { askText } from "../../../ui/overlays/dialog";
import { changeLine, getEditedOrder, openLine } from "./state";

const REASON = "customer_changed_mind";

/** Lines say so from the start, also those of an order that waits for its money. */
const isInKitchen = ({ isNote, stored }: CartLine) =>
  !isNote && stored?.sentToKitchen === true && !isHeldBack(getEditedOrder() ?? {});

/** The menu can then take off what the kitchen has made, or make it cheaper: that is for somebody who may void it. */
export async function openForChange(line: CartLine): Promise<void> {
  const request = { reason: "Change an item that the kitchen has", action: "void" };
  if (!isInKitchen(line) || (await psRequirePin("void", request))) openLine(line.lineId);
}

/**
 * One unit less. What the kitchen has is voided: by somebody who may, and with a reason. Before the last one goes, the
 * reason is asked first, so that whoever enters the PIN can hear it.
 */
export async function takeOff(line: CartLine): Promise<void> {
  const { lineId, quantity } = line;
  if (!isInKitchen(line)) {
    changeLine({ lineId, by: -1 });
    return;
  }
  const isLast = quantity <= 1;
  const early = isLast ? await askReason() : undefined;
  if (isLast && !early) return;
  const reason = isLast ? "Void item" : "Reduce quantity (creates void line)";
  const approval = await psRequirePin("void", { reason, action: "void" });
  if (!approval) return;
  const voidReason = early ?? (await askReason());
  if (voidReason)
    changeLine({ lineId, by: -1, voidReason, voidedBy: approval.employee.name || accountName() });
}

/** Nothing when somebody taps Cancel after all. */
async function askReason(): Promise<string | undefined> {
  // as everywhere else it is read with blanks, and kept by its name
  const value = REASON.replaceAll("_", " ");
  const said = await askText({ title: "Reason for void?", value, confirmLabel: "Void" });
  return said === "" || said === value ? REASON : said;
}
