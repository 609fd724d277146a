import type { PermissionKey } from "./rights";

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
  /** Why not, for the person at the screen. */
  error?: string;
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
