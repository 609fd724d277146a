import { MINUTE } from "../../../base/time";
import type { PermissionKey } from "./rights";

/** So long after a PIN for `manageEmployees` the cloud takes changes to employees and roles from that sign-in. */
export const STAFF_CHANGES_MS = 15 * MINUTE;

/** As whom the cloud answers a PIN of the deployment: that of a new branch, and one for an owner who has forgotten his. */
export const DEPLOYMENT_ID = "bootstrap";

/** What the cloud is asked about a PIN. A wrong one is answered like any other. */
export interface VerifyEmployeePinRequest {
  /** As entered: letters and signs are possible. */
  pin: string;
  /** Nothing for a plain employee login. */
  requiredPermissionKey?: PermissionKey;
  /** What the person was told, and a short name of the action: both for the security log. */
  reason?: string;
  action?: string;
}

export interface VerifyEmployeePinResponse {
  valid: boolean;
  hasPermission: boolean;
  employeeId?: string;
  employeeName?: string;
  roleId?: string;
  /** Stands for the PIN when the device reports later that it was used again. It changes with the PIN. */
  pinMark?: string;
  /** Since when it is the employee's, as `pinSetAt` of the record says. Older records do not. */
  pinSetAt?: number;
  /** Why not, for the person at the screen. */
  error?: string;
}

/** A PIN that the device knew, and by which it let an action go on. */
export interface PinApprovalReport {
  /** Made once, so that a report that comes twice counts once. */
  approvalId: string;
  employeeId: string;
  /** Empty when the cloud gave none. */
  pinMark: string;
  requiredPermissionKey: PermissionKey;
  reason: string;
  action: string;
  /** How long ago it was: the device's clock may be wrong, but it runs. */
  agoMs: number;
}

/** One PIN, however it is grouped: "12-34" and "12 34" are 1234. Letters count. */
export function normalisePin(entry: string): string {
  return entry.replace(/[\s-]/g, "");
}

/** For a PIN that is set now; what shorter ones there are go on working. */
export function hasEnoughDigits(pin: string): boolean {
  return pin.replace(/\D/g, "").length >= 4;
}

/** Whether a device may keep the PIN, as a hash, for more than the hours of a grant. */
export function isBindable(entry: string): boolean {
  return /^[a-z\d]{3,12}$/i.test(entry);
}
