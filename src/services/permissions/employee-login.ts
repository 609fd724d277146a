import { getDocsFromServer, limit, query } from "firebase/firestore";
import { messageOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { askConfirm } from "../../ui/overlays/dialog";
import { branchCollection } from "../cloud/branch";
import { approvalOf, verifyEmployeePinCloud } from "./pin-check";
import { askEmployeePin, openPermPinModal, type PinOutcome } from "./prompts";
import {
  currentEmployee,
  type Employee,
  endLoginDemand,
  isLoginDemanded,
  saveEmployeeSession,
} from "./session";

/** Whether the screen may start: with an employee at work, where the deployment demands one. */
export async function ensureEmployeeSession({ allowOwnerFallback = false } = {}): Promise<boolean> {
  if (currentEmployee() || !isLoginDemanded() || !(await hasEmployees())) return true;
  const texts = {
    title: "Employee PIN",
    message: "Enter employee PIN to continue.",
    confirmLabel: "Login",
  };
  const employee = await openPermPinModal(texts, logIn);
  return employee !== undefined || (allowOwnerFallback && (await goOnAsOwner()));
}

async function logIn(pin: string): Promise<PinOutcome<Employee>> {
  try {
    const answer = await verifyEmployeePinCloud({ pin });
    const employee = approvalOf(answer, { pin })?.employee;
    if (!employee) return { refused: answer.error || "Invalid PIN" };
    saveEmployeeSession(employee);
    return { result: employee };
  } catch (error) {
    console.warn("[PERM] ensureEmployeeSession failed:", error);
    return { refused: `Employee login error: ${messageOf(error)}` };
  }
}

async function goOnAsOwner(): Promise<boolean> {
  const message = "Continue as Owner (no employee permissions enforced)?";
  if (!(await askConfirm({ title: "Confirm", message }))) return false;
  // a right that only an owner's role has
  const note = { reason: "Continue as Owner", action: "owner_mode" };
  if (!(await askEmployeePin("manageEmployees", note))) return false;
  endLoginDemand();
  return true;
}

/** A branch without employees has nobody who could log in. The server is asked: offline, a device knows of none. */
async function hasEmployees(): Promise<boolean> {
  try {
    const anybody = query(branchCollection("employees"), limit(1));
    const found = await withLimit(getDocsFromServer(anybody), 5 * SECOND);
    if (!found.empty) return true;
  } catch {
    // the screen must start without the cloud too
  }
  console.warn("[PERM] No employees found; allowing owner-mode.");
  return false;
}
