import { askEmployeePin } from "../../services/permissions/prompts";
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

export async function enter(area: Area): Promise<boolean> {
  if (open.has(area)) return true;
  const approval = await askEmployeePin(area, AREAS[area]);
  if (!approval) return false;
  open.add(area);
  // whoever may do everything is not asked again
  if (isOwnerRole(approval.employee.roleId)) for (const other of Object.keys(AREAS)) open.add(other as Area);
  return true;
}
