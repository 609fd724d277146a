import { randomText } from "../../src/base/ids";
import { textOf } from "../../src/base/text";
import { TOO_MANY_GUESSES } from "../../src/services/permissions/rules/guesses";
import { hasEnoughDigits, type VerifyEmployeePinResponse } from "../../src/services/permissions/rules/pin";
import { isKiosk } from "../access/rules";
import { type Fields, SERVER_TIME } from "../database/types";
import { branchOf } from "./caller";
import { type Employee, findByPin, hasOwner, isRole, mayDo, saveEmployee } from "./employees";
import { countGuess } from "./pin-guesses";
import { type CallableFunction, type FunctionContext, Refusal } from "./types";

/**
 * Says whose PIN it is and whether that employee may do what is asked for. A wrong PIN is an answer, not an
 * error. Every check for a right goes into the branch's security log.
 */
export const verifyEmployeePin: CallableFunction<"verifyEmployeePin"> = async (data, context) => {
  const permission = textOf(data.requiredPermissionKey);
  const takeBack = countGuess(context);
  if (!takeBack) return { valid: false, hasPermission: false, error: TOO_MANY_GUESSES };
  const branches = data.branchCode ? [branchOf(data, context)] : context.caller.branches;
  const answers: { branch: string; answer: VerifyEmployeePinResponse }[] = [];
  for (const branch of branches) {
    answers.push({ branch, answer: await checkPin(branch, textOf(data.pin), permission, context) });
  }
  const best =
    answers.find(({ answer }) => answer.hasPermission) ??
    answers.find(({ answer }) => answer.valid) ??
    answers[0];
  if (!best)
    throw new Refusal("permission-denied", "This account has no branch. Choose the restaurant again.");
  if (best.answer.valid) takeBack();
  if (permission !== "") await logCheck(best.branch, best.answer, data, context);
  return best.answer;
};

async function checkPin(
  branch: string,
  pin: string,
  permission: string,
  { database, settings }: FunctionContext,
): Promise<VerifyEmployeePinResponse> {
  const employee = await findByPin(database, branch, pin);
  if (employee?.isActive) {
    const hasPermission = permission === "" || mayDo(database, branch, employee.roleId, permission);
    return {
      valid: true,
      hasPermission,
      ...who(employee),
      ...(hasPermission ? {} : { error: "Not allowed." }),
    };
  }
  if (pin !== "" && pin === settings.bootstrapPin && !hasOwner(database, branch)) {
    return { valid: true, hasPermission: true, ...who({ id: "bootstrap", name: "Owner", roleId: "boss" }) };
  }
  return { valid: false, hasPermission: false, error: "Invalid PIN." };
}

function who({ id, name, roleId }: Omit<Employee, "isActive">) {
  return { employeeId: id, employeeName: name, roleId };
}

async function logCheck(
  branch: string,
  { valid, hasPermission, employeeId = "", employeeName = "" }: VerifyEmployeePinResponse,
  data: Fields,
  { database }: FunctionContext,
): Promise<void> {
  await database.transaction((transaction) => {
    transaction.set(`branches/${branch}/securityLogs/${randomText(20)}`, {
      type: "pin_check",
      createdAt: SERVER_TIME,
      approved: valid && hasPermission,
      action: textOf(data.action),
      requestedPermissionKey: textOf(data.requiredPermissionKey),
      reason: textOf(data.reason),
      employeeId,
      employeeName,
    });
  });
}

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
  if (name === "") throw new Refusal("invalid-argument", "Please enter the employee's name.");
  if (roleId === "" || roleId.includes("/") || !isRole(context.database, branch, roleId)) {
    throw new Refusal("invalid-argument", "Please choose a role of the branch.");
  }
  if (id.includes("/")) throw new Refusal("invalid-argument", "An employee's ID cannot have a slash.");
  if (pin !== "" && !hasEnoughDigits(pin)) {
    throw new Refusal("invalid-argument", "A PIN has at least four digits.");
  }
  // that a PIN is taken also tells a guess
  if (pin !== "" && !countGuess(context)) throw new Refusal("failed-precondition", TOO_MANY_GUESSES);
  const employee = { name, roleId, pin, isActive: data.isActive !== false };
  return {
    employeeId: await saveEmployee(context.database, branch, id === "" ? employee : { id, ...employee }),
  };
};
