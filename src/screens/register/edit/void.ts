import type { CartLine } from "../../../services/cart/rules/lines";
import { accountName } from "../../../services/orders/edits/writer";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { askText } from "../../../ui/overlays/dialog";
import { changeLine, openLine } from "./state";

const REASON = "customer_changed_mind";

const isInKitchen = ({ isNote, stored }: CartLine) => !isNote && stored?.sentToKitchen === true;

/** The menu can then take off what the kitchen has made, or make it cheaper: that is for somebody who may void it. */
export async function openForChange(line: CartLine): Promise<void> {
  const request = { reason: "Change an item that the kitchen has", action: "void" };
  if (!isInKitchen(line) || (await psRequirePin("void", request))) openLine(line.lineId);
}

/** One unit less. What the kitchen has is voided: by somebody who may, and with a reason. */
export async function takeOff(line: CartLine): Promise<void> {
  const { lineId, quantity } = line;
  if (!isInKitchen(line)) {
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
