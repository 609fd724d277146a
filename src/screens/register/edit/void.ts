import type { CartLine } from "../../../services/cart/rules/lines";
import { accountName } from "../../../services/orders/edits/writer";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { askText } from "../../../ui/overlays/dialog";
import { changeLine } from "./state";

const REASON = "customer_changed_mind";

/** One unit less. What the kitchen has is voided: by somebody who may, and with a reason. */
export async function takeOff(line: CartLine): Promise<void> {
  const { lineId, quantity, stored, isNote } = line;
  const isInKitchen = !isNote && stored?.sentToKitchen === true;
  if (!isInKitchen) {
    changeLine({ lineId, by: -1 });
    return;
  }
  const reason = quantity > 1 ? "Reduce quantity (creates void line)" : "Void item";
  const approval = await psRequirePin("void", { reason, action: "void" });
  if (!approval) return;
  const said = await askText({ title: "Reason for void?", value: REASON, confirmLabel: "Void" });
  // whoever closes the question has decided before
  const voidReason = said || REASON;
  changeLine({ lineId, by: -1, voidReason, voidedBy: approval.employee.name || accountName() });
}
