import { messageOf } from "../../base/text";
import { askSecret } from "../../ui/overlays/dialog";
import { findFirstPinHelp } from "./first-pin";
import { approvalOf, type PinApproval, verifyEmployeePinCloud } from "./pin-check";
import type { VerifyEmployeePinRequest } from "./rules/pin";
import type { PermissionKey } from "./rules/rights";
import { saveEmployeeSession } from "./session";

export interface PinTexts {
  title?: string;
  subtitle?: string;
  message?: string;
  confirmLabel?: string;
}

/** What an action says of itself when it asks for a PIN: to the person, and to the security log. */
export interface ActionNote {
  reason?: string;
  /** "drawer_open" */
  action?: string;
}

/** What a PIN leads to, or the sentence that says why it leads to nothing. */
export type PinOutcome<Result> = { result: Result } | { refused: string };

/**
 * Asks for a PIN and answers what `check` makes of it, or nothing when the person cancelled. The dialog stays
 * until a PIN has passed, and says why one did not. Prompts wait for each other: a PIN serves only the action that
 * it was entered for.
 */
export async function openPermPinModal<Result>(
  { title = "PIN Required", subtitle = "Enter PIN", message = "Enter PIN to continue.", ...texts }: PinTexts,
  check: (pin: string) => Promise<PinOutcome<Result>>,
): Promise<Result | undefined> {
  let result: Result | undefined;
  await askSecret({
    title,
    subtitle,
    message,
    ...texts,
    placeholder: "PIN",
    emptyText: "Enter PIN.",
    help: findFirstPinHelp(),
    keypad: true,
    ignoreEscape: true,
    async work(pin) {
      const outcome = await check(pin);
      if ("refused" in outcome) return outcome.refused;
      result = outcome.result;
      return undefined;
    },
  });
  return result;
}

/** Asks for an employee's PIN every time. From then on that employee is the one at work. */
export async function promptPinForPermission(
  key: PermissionKey,
  { reason = `PIN required for: ${key}`, action = key }: ActionNote = {},
): Promise<PinApproval | undefined> {
  const approval = await askEmployeePin(key, { reason, action });
  if (approval?.employee.id && approval.employee.roleId) saveEmployeeSession(approval.employee);
  return approval;
}

/** The same, but who is at work stays as it was. */
export function askEmployeePin(
  key: PermissionKey,
  { reason, action }: Required<ActionNote>,
): Promise<PinApproval | undefined> {
  const request = { requiredPermissionKey: key, reason, action };
  const texts = { title: "Employee PIN", message: reason };
  return askApproval(texts, request, { refused: "Not allowed.", failed: "PIN error" });
}

/** Asks for a PIN that the cloud accepts for the request. */
function askApproval(
  texts: PinTexts,
  request: Omit<VerifyEmployeePinRequest, "pin">,
  { refused, failed }: { refused: string; failed: string },
): Promise<PinApproval | undefined> {
  return openPermPinModal(texts, async (pin) => {
    try {
      const answer = await verifyEmployeePinCloud({ ...request, pin });
      const approval = approvalOf(answer, { ...request, pin });
      return approval ? { result: approval } : { refused: answer.error || refused };
    } catch (error) {
      console.warn(`[PERM] ${failed}:`, error);
      return { refused: `${failed}: ${messageOf(error)}` };
    }
  });
}
