import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { callFunction, NO_ANSWER } from "../cloud/client";
import { findRestaurantContext } from "../identity/context";
import type { VerifyEmployeePinRequest, VerifyEmployeePinResponse } from "./rules/pin";
import type { Employee } from "./session";

/**
 * Who let an action go on. Keep it only while that action runs: the PIN stands nowhere else, and the next action
 * has an approval of its own.
 */
export interface Approval {
  /** Nobody when the device is in the owner's hands. */
  employee?: Employee | undefined;
  /** As entered, for a cloud function that checks it again. Absent when none was needed. */
  pin?: string;
  /** Stands for the PIN where the work may have to wait for the cloud: a device keeps no PIN. */
  pinMark?: string;
}

export type PinApproval = Required<Approval> & { employee: Employee };

/** Asks the cloud whose PIN it is. A wrong PIN is an answer; a failure has a sentence for the person. */
export async function verifyEmployeePinCloud(
  request: VerifyEmployeePinRequest,
): Promise<VerifyEmployeePinResponse> {
  const branchCode = findRestaurantContext()?.branch;
  const asked = callFunction("verifyEmployeePin", { ...request, ...(branchCode && { branchCode }) });
  return withLimit(asked, 8 * SECOND, NO_ANSWER);
}

/** The approval that the answer gives, or nothing when it refuses. */
export function approvalOf(
  answer: VerifyEmployeePinResponse,
  { pin, requiredPermissionKey }: VerifyEmployeePinRequest,
): PinApproval | undefined {
  if (answer.valid !== true || (requiredPermissionKey && answer.hasPermission !== true)) return undefined;
  const { employeeId = "", employeeName, roleId = "", pinMark = "" } = answer;
  const employee = { id: employeeId, name: employeeName || employeeId || "Unknown", roleId };
  return { employee, pin, pinMark };
}
