import { messageOf } from "../../../base/text";
import { isRefused } from "../../../services/cloud/rules/refused";
import {
  approvalOf,
  type PinApproval,
  verifyEmployeePinCloud,
} from "../../../services/permissions/pin-check";
import { openPermPinModal, type PinTexts } from "../../../services/permissions/prompts";

interface AdminAction {
  /** What the security log says of it. */
  action: string;
  reason: string;
  texts: PinTexts;
  /** For the PIN of somebody who may not. */
  refused: string;
  /** For a PIN that the cloud does not know; without it the cloud's own words. */
  denied?: string;
  /** Begins the sentence that says why the cloud could not be asked. */
  unasked?: string;
}

/** What cannot be taken back is asked for again, of the cloud itself. Answers nothing when somebody has cancelled. */
export function askAdminPin({
  action,
  reason,
  texts,
  refused,
  denied,
  unasked = "❌ Could not verify admin PIN: ",
}: AdminAction): Promise<PinApproval | undefined> {
  return openPermPinModal(texts, async (pin) => {
    const request = { pin, requiredPermissionKey: "manageMenu" as const, action, reason };
    try {
      const approval = approvalOf(await verifyEmployeePinCloud(request), request);
      return approval ? { result: approval } : { refused };
    } catch (error) {
      if (denied && isRefused(error)) return { refused: denied };
      return { refused: `${unasked}${messageOf(error)}` };
    }
  });
}
