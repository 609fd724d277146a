import { firstText, textOf } from "../../src/base/text";
import { DEPLOYMENT_ID, STAFF_CHANGES_MS } from "../../src/services/permissions/rules/pin";
import type { Fields, Reader, Transaction } from "../database/types";
import { findEmployee, mayDo } from "../functions/employees";
import type { Approver, Caller } from "../functions/types";
import { addLogEntry } from "./security-log";

/**
 * Every screen of a restaurant has the same sign-in, also the one that a cashier works at. So employees and roles are
 * changed only for some minutes after a PIN that allows it, and each change is logged with the name of who entered it.
 */

interface Approval extends Approver {
  at: number;
}

/** A clock that was set back must not keep it open until it has caught up. */
const isOpen = ({ at }: Approval, now: number) => Math.abs(now - at) < STAFF_CHANGES_MS;

/** By session, then by branch. */
const approvals = new Map<string, Record<string, Approval>>();

export function allowStaffChanges(
  { claims }: Caller,
  branch: string,
  { employeeId = "", employeeName = "" }: Partial<Approver>,
  now: number,
): void {
  for (const [session, branches] of approvals) {
    if (Object.values(branches).every((approval) => !isOpen(approval, now))) approvals.delete(session);
  }
  const session = textOf(claims.session);
  const approval = { employeeId, employeeName, at: now };
  approvals.set(session, { ...approvals.get(session), [branch]: approval });
}

export function forgetApprovals({ claims }: Caller): void {
  approvals.delete(textOf(claims.session));
}

/** By the branches whose employees and roles the session may change now. */
export function staffApprovers(database: Reader, session: string, now: number): Record<string, Approver> {
  const branches = Object.entries(approvals.get(session) ?? {});
  return Object.fromEntries(
    branches.filter(
      ([branch, approval]) => isOpen(approval, now) && managesStaff(database, branch, approval),
    ),
  );
}

/** Whoever has been dismissed since, or has another role, must not make a new boss. */
function managesStaff(database: Reader, branch: string, { employeeId }: Approver): boolean {
  if (employeeId === DEPLOYMENT_ID) return true;
  const employee = findEmployee(database, branch, employeeId);
  return employee?.isActive === true && mayDo(database, branch, employee.roleId, "manageEmployees");
}

export function logStaffChange(
  transaction: Transaction,
  { staffApprovers }: Caller,
  branch: string,
  { action, reason }: { action: string; reason: string },
): void {
  const approver = staffApprovers?.[branch] ?? { employeeId: "", employeeName: "" };
  const { employeeId, employeeName } = approver;
  addLogEntry(transaction, branch, {
    type: "staff_change",
    approved: true,
    action,
    requestedPermissionKey: "manageEmployees",
    reason,
    employeeId,
    employeeName,
  });
}

/** Logs a change that a screen makes by itself; `next` is nothing when the document goes. */
export function logRoleChange(caller: Caller, transaction: Transaction, path: string, next?: Fields): void {
  const [, branch = "", collection, id = ""] = path.split("/");
  if (collection !== "roles") return;
  const name = firstText(next?.name, id);
  const [action, reason] = next
    ? ["role_save", `Role ${name} saved`]
    : ["role_delete", `Role ${name} deleted`];
  logStaffChange(transaction, caller, branch, { action, reason });
}
