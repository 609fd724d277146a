import { doc, getDoc, getDocFromCache } from "firebase/firestore";
import { recordOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { branchCollection } from "../cloud/branch";
import { askForDocument } from "../cloud/follow";
import { isOwnerRole, type PermissionKey, type Permissions, roleAllows } from "./rules/rights";
import { currentEmployee, isLoginDemanded } from "./session";

export interface Role {
  id: string;
  name: string | undefined;
  permissions: Permissions;
}

/** Read once a screen: a role that is changed counts from the next start of the screen. */
const roles = new Map<string, Role>();

/** Nothing when there is no such role. Fails when it can be read neither in the cloud nor on the device. */
async function fetchRole(roleId: string): Promise<Role | undefined> {
  const known = roles.get(roleId);
  if (known) return known;
  const document = doc(branchCollection("roles"), roleId);
  // somebody waits for the answer with an action half done
  const snapshot = await withLimit(askForDocument(document, getDoc), 3 * SECOND).catch(() =>
    getDocFromCache(document),
  );
  const fields = snapshot.data();
  if (!fields) return undefined;
  const { name, permissions } = fields;
  const role = {
    id: roleId,
    name: typeof name === "string" ? name : undefined,
    permissions: recordOf(permissions),
  };
  roles.set(roleId, role);
  return role;
}

/** Whether the employee at work may do it. Asks nobody. Fails when the role cannot be read. */
export async function can(key: PermissionKey): Promise<boolean> {
  const employee = currentEmployee();
  if (!employee) return !isLoginDemanded();
  if (isOwnerRole(employee.roleId)) return true;
  const role = await fetchRole(employee.roleId);
  return role !== undefined && roleAllows(role.id, role.permissions, key);
}

/** Whether the role has the right in the cloud at this moment. Fails when that cannot be asked. */
export async function isAllowedNow(roleId: string, key: PermissionKey): Promise<boolean> {
  if (isOwnerRole(roleId)) return true;
  const { readRecord } = await import("../cloud/records");
  const role = await readRecord(`${branchCollection("roles").path}/${roleId}`);
  return roleAllows(roleId, role?.permissions, key);
}
