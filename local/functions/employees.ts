import { createHash } from "node:crypto";
import { randomText } from "../../src/base/ids";
import { isRecord, textOf } from "../../src/base/text";
import { readTime } from "../../src/base/time";
import { normalisePin } from "../../src/services/permissions/rules/pin";
import { isOwnerRole, roleAllows } from "../../src/services/permissions/rules/rights";
import { hashSecret, LONGEST_SECRET, makeSalt, PINS } from "../auth/secrets";
import {
  type Changes,
  type Database,
  type Fields,
  type Reader,
  SERVER_TIME,
  type Transaction,
} from "../database/types";
import { Refusal } from "./types";

export interface Employee {
  id: string;
  name: string;
  roleId: string;
  isActive: boolean;
  /** Older records do not say it. */
  pinSetAt?: number | undefined;
}

export function mayDo(database: Reader, branch: string, roleId: string, permission: string): boolean {
  const role = database.get(`branches/${branch}/roles/${roleId}`);
  return roleAllows(roleId, role?.fields.permissions, permission);
}

/** An owner's role is one also without a document: it has nothing to say that would count. */
export function isRole(database: Reader, branch: string, roleId: string): boolean {
  return isOwnerRole(roleId) || database.get(`branches/${branch}/roles/${roleId}`) !== undefined;
}

/** The employee of the branch to whom the PIN belongs, also one who is no longer active. */
export async function findByPin(
  database: Database,
  branch: string,
  pin: string,
): Promise<Employee | undefined> {
  const { salt, hashes } = pinsOf(database, branch);
  if (normalisePin(pin) === "" || pin.length > LONGEST_SECRET || salt === "") return undefined;
  const hash = await hashSecret(normalisePin(pin), salt);
  const id = Object.keys(hashes).find((owner) => hashes[owner] === hash);
  return id === undefined ? undefined : findEmployee(database, branch, id);
}

export function findEmployee(database: Reader, branch: string, id: string): Employee | undefined {
  return employeesOf(database, branch).find((employee) => employee.id === id);
}

/**
 * By its mark a device can ask later whether a PIN still counts, without keeping the PIN. Whoever reads the mark
 * cannot try PINs on it: it also takes the branch's salt, which never leaves this machine.
 */
export async function markOfPin(database: Database, branch: string, pin: string): Promise<string> {
  return markOf(await hashSecret(normalisePin(pin), await saltOf(database, branch)));
}

/** Of the PIN that the employee has now; empty without one. */
export function currentMark(database: Reader, branch: string, employeeId: string): string {
  const hash = textOf(pinsOf(database, branch).hashes[employeeId]);
  return hash && markOf(hash);
}

function markOf(pinHash: string): string {
  return createHash("sha256").update(pinHash).digest("base64url").slice(0, 16);
}

/** Whether somebody in the branch can open every gate. Until then the deployment's bootstrap PIN does. */
export function hasOwner(database: Reader, branch: string): boolean {
  const { hashes } = pinsOf(database, branch);
  return employeesOf(database, branch).some(
    ({ id, roleId, isActive }) => isActive && isOwnerRole(roleId) && Object.hasOwn(hashes, id),
  );
}

/** Stores an employee, with a new id when it has none. Without a PIN the stored one stays. */
export async function saveEmployee(
  database: Database,
  branch: string,
  employee: Omit<Employee, "id"> & { id?: string; pin?: string },
  log?: (transaction: Transaction) => void,
): Promise<string> {
  const { name, roleId, isActive, pin = "" } = employee;
  const id = employee.id ?? `emp_${randomText(12)}`;
  if (pin.length > LONGEST_SECRET) {
    throw new Refusal("invalid-argument", "This PIN is too long. Please choose a shorter one.");
  }
  const hash = pin === "" ? undefined : await hashSecret(normalisePin(pin), await saltOf(database, branch));
  await database.transaction((transaction) => {
    const { hashes } = pinsOf(transaction, branch);
    if (hash && Object.keys(hashes).some((owner) => owner !== id && hashes[owner] === hash)) {
      throw new Refusal("already-exists", "This PIN is taken. Please choose another one.");
    }
    const hadOwner = hasOwner(transaction, branch);
    // by this a till sees that it keeps an older PIN. The mark must not stand here: showing it counts as knowing the PIN
    const changes: Changes = { name, roleId, isActive, ...(hash && { pinSetAt: SERVER_TIME }) };
    transaction.merge(`branches/${branch}/employees/${id}`, changes);
    log?.(transaction);
    if (hash) transaction.merge(`${PINS}/${branch}`, { hashes: { [id]: hash } });
    if (hadOwner && !hasOwner(transaction, branch)) {
      throw new Refusal(
        "failed-precondition",
        "The branch needs an active employee with the role boss or admin. Give it to somebody else first.",
      );
    }
  });
  return id;
}

/** One salt a branch, so that a PIN is found by hashing it once, however many employees there are. */
async function saltOf(database: Database, branch: string): Promise<string> {
  const { salt } = pinsOf(database, branch);
  if (salt !== "") return salt;
  return database.transaction((transaction) => {
    // two first employees may be stored at the same time
    const made = pinsOf(transaction, branch).salt || makeSalt();
    transaction.merge(`${PINS}/${branch}`, { salt: made });
    return made;
  });
}

/** The hashes stand by employee. */
function pinsOf(database: Reader, branch: string): { salt: string; hashes: Fields } {
  const { salt, hashes } = database.get(`${PINS}/${branch}`)?.fields ?? {};
  return { salt: textOf(salt), hashes: isRecord(hashes) ? (hashes as Fields) : {} };
}

function employeesOf(database: Reader, branch: string): Employee[] {
  return database.query({ collection: `branches/${branch}/employees` }).map(({ path, fields }) => {
    const id = path.slice(path.lastIndexOf("/") + 1);
    return {
      id,
      name: textOf(fields.name) || id,
      roleId: textOf(fields.roleId),
      isActive: fields.isActive !== false,
      pinSetAt: readTime(fields.pinSetAt),
    };
  });
}
