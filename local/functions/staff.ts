/*
 * Checks the PINs of employees, logs those checks and saves employees. A PIN entered online is
 * compared in checkPin; one that a till accepted by itself is reported later with a mark, which
 * findByMark compares with the current one. The owner's PINs come from the settings and not from
 * the database, so they are handled beside the stored employees. Saving an employee needs an
 * earlier verifyEmployeePin for manageEmployees in the same branch, which leaves its approval with
 * the caller.
 */
import { textOf } from "../../src/base/text";
import { DAY } from "../../src/base/time";
import {
  DEPLOYMENT_ID,
  hasEnoughDigits,
  normalisePin,
  type VerifyEmployeePinResponse,
} from "../../src/services/permissions/rules/pin";
import { isKiosk } from "../access/rules";
import { addLogEntry, type LogEntry } from "../access/security-log";
import { allowStaffChanges, forgetApprovals, logStaffChange } from "../access/staff-changes";
import { type Fields, type Reader, Timestamp } from "../database/types";
import { branchOf } from "./caller";
import {
  currentMark,
  type Employee,
  findByPin,
  findEmployee,
  hasOwner,
  isRole,
  markOfPin,
  mayDo,
  saveEmployee,
} from "./employees";
import { readId } from "./orders/store";
import { countGuess } from "./pin-guesses";
import { type CallableFunction, type FunctionContext, Refusal } from "./types";

/**
 * Says whose PIN it is and whether that employee may do what is asked for. A wrong PIN is an answer, not an
 * error. Every check for a right goes into the branch's security log.
 */
export const verifyEmployeePin: CallableFunction<"verifyEmployeePin"> = async (data, context) => {
  const permission = textOf(data.requiredPermissionKey);
  // With a branch code only that branch is searched, otherwise all branches of the account.
  const branches = data.branchCode ? [branchOf(data, context)] : context.caller.branches;
  // The guess is counted before any PIN is compared. A text means that no more guesses are taken
  // now; otherwise it is a function, to be called once the PIN has proved valid.
  const counted = await countGuess(context, branchOf(data, context));
  if (typeof counted === "string") return { valid: false, hasPermission: false, error: counted };
  const answers: { branch: string; answer: VerifyEmployeePinResponse }[] = [];
  for (const branch of branches) {
    answers.push({ branch, answer: await checkPin(branch, textOf(data.pin), permission, context) });
  }
  // The best answer wins, not the first. If the PIN is unknown in A, valid in B without the right,
  // and allowed in C, the answer is that of C.
  const best =
    answers.find(({ answer }) => answer.hasPermission) ??
    answers.find(({ answer }) => answer.valid) ??
    answers[0];
  if (!best)
    throw new Refusal("permission-denied", "This account has no branch. Choose the restaurant again.");
  // A valid PIN without the asked right also counts as a good guess, since it was not a wrong one.
  if (best.answer.valid) counted();
  if (permission !== "") await logCheck(best.branch, best.answer, data, context);
  // The approval holds for the branch that gave the answer, not for all that were searched.
  // upsertEmployee looks for it there.
  if (permission === "manageEmployees" && best.answer.hasPermission) {
    allowStaffChanges(context.caller, best.branch, best.answer, context.now());
  }
  return best.answer;
};

export const endStaffChanges: CallableFunction<"endStaffChanges"> = (_, { caller }) => {
  forgetApprovals(caller);
  return {};
};

/**
 * Without a permission this only asks whose PIN it is, and hasPermission is then true for every
 * active employee.
 */
async function checkPin(
  branch: string,
  pin: string,
  permission: string,
  context: FunctionContext,
): Promise<VerifyEmployeePinResponse> {
  const { database } = context;
  const found = await findByPin(database, branch, pin);
  // The owner's PIN goes first: if an employee has the same one, the owner is answered.
  const employee = isOwnersPin(pin, branch, context) ? OWNER : found;
  // An unknown PIN and one of an employee who is switched off get the same answer, so it does not
  // tell which it was.
  if (!employee?.isActive) return { valid: false, hasPermission: false, error: "Invalid PIN." };
  const hasPermission = permission === "" || mayDo(database, branch, employee.roleId, permission);
  const { id: employeeId, name: employeeName, roleId, pinSetAt } = employee;
  return {
    valid: true,
    hasPermission,
    employeeId,
    employeeName,
    roleId,
    pinMark: await markOfPin(database, branch, pin),
    ...(pinSetAt && { pinSetAt }),
    ...(hasPermission ? {} : { error: "Not allowed." }),
  };
}

/** Whoever has a PIN of the deployment. */
const OWNER: Employee = { id: DEPLOYMENT_ID, name: "Owner", roleId: "boss", isActive: true };

/**
 * The owner has no document among the employees and would not be found by a search there.
 */
function findApprover(database: Reader, branch: string, id: string): Employee | undefined {
  return id === OWNER.id ? OWNER : findEmployee(database, branch, id);
}

function ownersPins(branch: string, { database, settings }: FunctionContext): string[] {
  const { ownerPin = "", bootstrapPin } = settings;
  // The bootstrap PIN drops out as soon as the branch has an owner. PINs without a value are
  // removed, since an empty entry would otherwise equal an unset PIN.
  return [ownerPin, hasOwner(database, branch) ? "" : bootstrapPin].filter((pin) => normalisePin(pin) !== "");
}

/** However it is grouped, as every other PIN. */
function isOwnersPin(pin: string, branch: string, context: FunctionContext): boolean {
  return ownersPins(branch, context).some((known) => normalisePin(known) === normalisePin(pin));
}

/**
 * A till opens its drawer at once by a PIN that it knows, and reports that afterwards: here it goes into the log, and
 * the till hears whether the PIN still counts.
 */
export const logPinApproval: CallableFunction<"logPinApproval"> = async (data, context) => {
  const branch = branchOf(data, context);
  // The till's own id names the log entry. A repeated report therefore finds the first one and
  // adds nothing.
  const approvalId = readId(data.approvalId);
  if (approvalId === "") throw new Refusal("invalid-argument", "The approval has no id.");
  const [employeeId, permission, reason] = [data.employeeId, data.requiredPermissionKey, data.reason].map(
    textOf,
  ) as [string, string, string];
  const employee = findApprover(context.database, branch, employeeId);
  const shown = { id: employeeId, pinMark: textOf(data.pinMark), permission };
  const isValid = (await findByMark(branch, shown, context)) !== undefined;
  // Limits the age to between 0 and 365 days: -5000 becomes 0, so no entry lies in the future.
  // Anything but a number counts as just now.
  const agoMs = typeof data.agoMs === "number" ? Math.min(365 * DAY, Math.max(0, data.agoMs)) : 0;
  const path = `branches/${branch}/securityLogs/${approvalId}`;
  await context.database.transaction((transaction) => {
    // the till reports again when it has heard no answer
    if (transaction.get(path)) return;
    // Approved even if the PIN does not count, because the till has already acted on it. The doubt
    // is written into the reason and the name instead.
    const entry: LogEntry = {
      type: "pin_check",
      createdAt: Timestamp.fromMillis(context.now() - agoMs),
      approved: true,
      action: textOf(data.action),
      requestedPermissionKey: permission,
      reason: isValid ? reason : `${reason} (this PIN does not count, or no longer)`,
      employeeId,
      // beside the name nobody overlooks it: anybody at a till can say that it was the boss
      employeeName: `${employee?.name ?? employeeId}${isValid ? "" : " (not confirmed)"}`,
    };
    addLogEntry(transaction, branch, entry, approvalId);
  });
  return { isValid };
};

/** What a till did by a PIN, and reports now. */
interface ShownPin {
  /** Of the employee. */
  id: string;
  /**
   * Stands for the PIN, which is not sent with the report. verifyEmployeePin gives it out as
   * pinMark.
   */
  pinMark: string;
  permission: string;
}

/** Whom the books name for it. The mark proves whose PIN it was, not the name that came with it. */
export async function nameByMark(
  branch: string,
  { said, ...shown }: ShownPin & { said: string },
  context: FunctionContext,
): Promise<{ name: string; isProven: boolean }> {
  // Without proof the books keep the name that was said, marked as such: "Anna (not confirmed)".
  const employee = await findByMark(branch, shown, context);
  return { name: employee?.name ?? `${said} (not confirmed)`, isProven: employee !== undefined };
}

/** The employee, if the till was shown the PIN and it allows that. */
async function findByMark(
  branch: string,
  { id, pinMark, permission }: ShownPin,
  context: FunctionContext,
): Promise<Employee | undefined> {
  const employee = findApprover(context.database, branch, id);
  // The right is judged as of now, not as of the time at the till. Who has since been switched off
  // or lost the right is not confirmed.
  if (!employee?.isActive || !mayDo(context.database, branch, employee.roleId, permission)) return undefined;
  return (await isCurrentPin(branch, id, pinMark, context)) ? employee : undefined;
}

async function isCurrentPin(
  branch: string,
  employeeId: string,
  pinMark: string,
  context: FunctionContext,
): Promise<boolean> {
  const { database } = context;
  // An empty mark proves nothing, so it must not reach the comparisons below.
  if (pinMark === "") return false;
  if (employeeId !== OWNER.id) return pinMark === currentMark(database, branch, employeeId);
  // The owner may have two PINs that count, so the marks of both are made anew and either will do.
  // Once the bootstrap PIN no longer counts, its mark stops matching as well.
  const marks = await Promise.all(ownersPins(branch, context).map((pin) => markOfPin(database, branch, pin)));
  return marks.includes(pinMark);
}

/**
 * Also logs wrong PINs. Those answers carry no employee, hence the empty defaults.
 */
async function logCheck(
  branch: string,
  { valid, hasPermission, employeeId = "", employeeName = "" }: VerifyEmployeePinResponse,
  data: Fields,
  { database }: FunctionContext,
): Promise<void> {
  await database.transaction((transaction) =>
    addLogEntry(transaction, branch, {
      type: "pin_check",
      approved: valid && hasPermission,
      action: textOf(data.action),
      requestedPermissionKey: textOf(data.requiredPermissionKey),
      reason: textOf(data.reason),
      employeeId,
      employeeName,
    }),
  );
}

/**
 * All checks of the form come before a PIN is counted as a guess, so a missing name or a wrong
 * role uses up none.
 */
export const upsertEmployee: CallableFunction<"upsertEmployee"> = async (data, context) => {
  const branch = branchOf(data, context);
  const [id, name, roleId, pin] = [data.id, data.name, data.roleId, data.pin].map(textOf) as [
    string,
    string,
    string,
    string,
  ];
  if (isKiosk(context.caller)) {
    throw new Refusal("permission-denied", "Employees are managed at another device, not at a kiosk.");
  }
  // Held by branch: an approval for one branch does not open the employees of another.
  if (!context.caller.staffApprovers?.[branch]) {
    throw new Refusal("permission-denied", "This needs the PIN of somebody who manages employees.");
  }
  if (name === "") throw new Refusal("invalid-argument", "Please enter the employee's name.");
  if (roleId === "" || roleId.includes("/") || !isRole(context.database, branch, roleId)) {
    throw new Refusal("invalid-argument", "Please choose a role of the branch.");
  }
  if (id.includes("/")) throw new Refusal("invalid-argument", "An employee's ID cannot have a slash.");
  if (pin !== "" && !hasEnoughDigits(pin)) {
    throw new Refusal("invalid-argument", "A PIN has at least four digits.");
  }
  // that a PIN is taken also tells a guess
  const counted = pin !== "" && (await countGuess(context, branch));
  // Without a new PIN this is false and nothing was counted; only a text stops the change.
  if (typeof counted === "string") throw new Refusal("failed-precondition", counted);
  // Only an explicit false switches somebody off. A request that leaves the field out saves the
  // employee as active.
  const employee = { name, roleId, pin, isActive: data.isActive !== false };
  // Reads like "Anna: cook, off, new PIN". It says that the PIN changed, but never the PIN itself.
  const reason = `${name}: ${roleId}${employee.isActive ? "" : ", off"}${pin === "" ? "" : ", new PIN"}`;
  // An empty id is left out, not passed on as a name. The log entry is written through the
  // transaction that saveEmployee hands over, so that change and entry belong together.
  const employeeId = await saveEmployee(
    context.database,
    branch,
    id === "" ? employee : { id, ...employee },
    (transaction) => logStaffChange(transaction, context.caller, branch, { action: "employee_save", reason }),
  );
  return { employeeId };
};
