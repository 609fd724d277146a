import { MINUTE, SECOND } from "../../base/time";
import { callOnLeaving } from "../../services/cloud/client";
import { isRefused } from "../../services/cloud/rules/refused";
import type { PinApproval } from "../../services/permissions/pin-check";
import { askEmployeePin } from "../../services/permissions/prompts";
import { STAFF_CHANGES_MS } from "../../services/permissions/rules/pin";
import { isOwnerRole } from "../../services/permissions/rules/rights";

/** Each area of the screen asks for its own right before it shows anything, once while the screen is open. */
const AREAS = {
  manageEmployees: { reason: "Manage Employees", action: "employees" },
  customerList: { reason: "View Customers", action: "customers" },
  logs: { reason: "View Logs", action: "logs" },
};

export type Area = keyof typeof AREAS;

const open = new Set<Area>();

export function isOpen(area: Area): boolean {
  return open.has(area);
}

/** Until when the cloud takes changes to employees and roles without another PIN. */
let staffOpenUntil = 0;

// every screen of the till has the same sign-in: whoever comes next must not inherit the permission
addEventListener("pagehide", endStaffChanges);

/** The window can stay open behind the board. */
let timer: ReturnType<typeof setTimeout> | undefined;
addEventListener("blur", () => {
  clearTimeout(timer);
  timer = setTimeout(endStaffChanges, 30 * SECOND);
});
addEventListener("focus", () => clearTimeout(timer));

function endStaffChanges(): void {
  if (staffOpenUntil === 0) return;
  staffOpenUntil = 0;
  callOnLeaving("endStaffChanges", {}).catch(console.warn);
}

/** Asked before each change to employees or roles. */
export async function mayChangeStaff(): Promise<boolean> {
  return performance.now() < staffOpenUntil || (await askPin("manageEmployees")) !== undefined;
}

/**
 * Makes such a change. The cloud may have forgotten the permission: another window of this till was closed, or the cloud
 * has started anew. Then the PIN is asked for once more.
 */
export async function changeStaff<Answer>(change: () => Promise<Answer>): Promise<Answer> {
  try {
    return await change();
  } catch (error) {
    if (!isRefused(error)) throw error;
    staffOpenUntil = 0;
    if (!(await mayChangeStaff())) throw error;
    return change();
  }
}

async function askPin(area: Area): Promise<PinApproval | undefined> {
  const approval = await askEmployeePin(area, AREAS[area]);
  // a change has a minute for its way
  if (approval && area === "manageEmployees") staffOpenUntil = performance.now() + STAFF_CHANGES_MS - MINUTE;
  return approval;
}

export async function enter(area: Area): Promise<boolean> {
  if (open.has(area)) return true;
  const approval = await askPin(area);
  if (!approval) return false;
  open.add(area);
  // whoever may do everything is not asked again
  if (isOwnerRole(approval.employee.roleId)) for (const other of Object.keys(AREAS)) open.add(other as Area);
  return true;
}
