import { getDocsFromServer, limit, query } from "firebase/firestore";
import { messageOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { askConfirm } from "../../ui/overlays/dialog";
import { branchCollection } from "../cloud/branch";
import { approvalOf, verifyEmployeePinCloud } from "./pin-check";
import { askEmployeePin, openPermPinModal, showRefusal } from "./prompts";
import { currentEmployee, endLoginDemand, isLoginDemanded, saveEmployeeSession } from "./session";

/** Whether the screen may start: with an employee at work, where the deployment demands one. */
export async function ensureEmployeeSession({ allowOwnerFallback = false } = {}): Promise<boolean> {
  if (currentEmployee() || !isLoginDemanded() || !(await hasEmployees())) return true;
  try {
    const texts = {
      title: "Employee PIN",
      message: "Enter employee PIN to continue.",
      confirmLabel: "Login",
    };
    const isLoggedIn = await openPermPinModal(texts, logIn);
    return isLoggedIn ?? (allowOwnerFallback && (await goOnAsOwner()));
  } catch (error) {
    console.warn("[PERM] ensureEmployeeSession failed:", error);
    showRefusal(`Employee login error: ${messageOf(error)}`);
    return false;
  }
}

async function logIn(pin: string): Promise<boolean> {
  const answer = await verifyEmployeePinCloud({ pin });
  const employee = approvalOf(answer, { pin })?.employee;
  if (employee) saveEmployeeSession(employee);
  else showRefusal(answer.error || "Invalid PIN");
  return employee !== undefined;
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
