import { keysWith, onStoreChange, readJson, remove, writeJson } from "../../base/store";
import { isRecord, textOf } from "../../base/text";
import { findRestaurantContext } from "../identity/context";
import { readSettings } from "../platform/settings";

/** Who works at the device. It adds to the restaurant's sign-in and does not replace it. */
export interface Employee {
  id: string;
  /** May be empty. */
  name: string;
  roleId: string;
}

interface EmployeeSession extends Employee {
  setAt: number;
}

/** One session a branch. */
const SESSIONS = "zel:employeeSession:v1:";

/** What this screen stored last. It also holds when the device's store is full. */
let atWork: Employee | undefined;
onStoreChange(SESSIONS, ({ foreign }) => {
  if (foreign) atWork = undefined;
});

/** The employee at work, or nothing: then the device is in the owner's hands, unless a login is demanded. */
export function currentEmployee(): Employee | undefined {
  return atWork ?? loadEmployeeSession();
}

function loadEmployeeSession(): Employee | undefined {
  return readJson(sessionKey(), readEmployee);
}

export function saveEmployeeSession(employee: Employee): void {
  const valid = readEmployee(employee);
  if (!valid) throw new Error("Invalid employee session");
  const session: EmployeeSession = { ...valid, setAt: Date.now() };
  writeJson(sessionKey(), session);
  atWork = valid;
}

let isOwnerHere = false;

/** Whether nobody may do anything here without having entered a PIN. */
export function isLoginDemanded(): boolean {
  return readSettings().employeeLogin === true && !isOwnerHere;
}

/** An owner goes on without an employee, until this screen starts anew. */
export function endLoginDemand(): void {
  isOwnerHere = true;
}

/** Part of the sign-out: the sessions of every branch. */
export function forgetEmployeeSessions(): void {
  for (const key of keysWith(SESSIONS)) remove(key);
  atWork = undefined;
}

function readEmployee(value: unknown): Employee | undefined {
  if (!isRecord(value)) return undefined;
  const [id, name, roleId] = [textOf(value.id), textOf(value.name), textOf(value.roleId)];
  return id === "" || roleId === "" ? undefined : { id, name, roleId };
}

function sessionKey(): string {
  return SESSIONS + (findRestaurantContext()?.branch ?? "UNKNOWN_BRANCH");
}
