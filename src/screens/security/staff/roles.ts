import {
  deleteDoc,
  doc,
  type FirestoreError,
  getDocFromServer,
  orderBy,
  query,
  runTransaction,
  serverTimestamp,
  updateDoc,
} from "firebase/firestore";
import { randomText } from "../../../base/ids";
import { firstText, recordOf } from "../../../base/text";
import { branchCollection } from "../../../services/cloud/branch";
import { getCloud, NO_ANSWER } from "../../../services/cloud/client";
import {
  ALL_PERMISSION_KEYS,
  buildPermissions,
  isOwnerRole,
  type Permissions,
} from "../../../services/permissions/rules/rights";
import { ANSWER_LIMIT, answered, readOrdered } from "../cloud";

/** The branch's roles in the cloud. */

export interface RoleName {
  id: string;
  name: string;
}

export interface Role extends RoleName {
  /** It may do everything. */
  isFull: boolean;
}

export async function loadRoles(): Promise<Role[]> {
  const roles = branchCollection("roles");
  const found = await readOrdered(query(roles, orderBy("name")), roles);
  return found.map(({ id, fields }) => {
    const permissions = allPermissions(id, fields.permissions);
    const isFull = ALL_PERMISSION_KEYS.every((key) => permissions[key] === true);
    return { id, name: firstText(fields.name, id), isFull };
  });
}

/**
 * The role that a new employee gets when nobody chooses one. The first is the boss. Whoever is in a hurry later must not make
 * another boss of a new cashier, nor give him the rights of whoever keeps the books.
 */
export function usualRole(
  roles: readonly Role[],
  employees: readonly { roleId: string; isActive: boolean }[],
): string {
  if (!employees.some(({ roleId }) => isOwnerRole(roleId))) {
    return roles.find(({ id }) => isOwnerRole(id))?.id ?? "";
  }
  const countOf = (role: Role) =>
    employees.filter(({ roleId, isActive }) => isActive && roleId === role.id).length;
  const [usual] = roles.filter(({ isFull }) => !isFull).sort((one, other) => countOf(other) - countOf(one));
  return usual?.id ?? "";
}

export async function readPermissions(id: string): Promise<Permissions> {
  const role = await answered(getDocFromServer(doc(branchCollection("roles"), id)));
  return allPermissions(id, role.get("permissions"));
}

/** Every right of the table, and what else the role has stored. An owner's role has them all. */
export function allPermissions(roleId: string, stored: unknown): Permissions {
  const own = recordOf(stored);
  return { ...buildPermissions(false), ...own, ...(isOwnerRole(roleId) && buildPermissions(true)) };
}

/** Only what was ticked or unticked: another window may have changed the others meanwhile. */
export async function savePermissions(id: string, changes: Permissions): Promise<void> {
  const rights = Object.entries(changes).map(([key, isAllowed]) => [`permissions.${key}`, isAllowed]);
  const fields = { ...Object.fromEntries(rights), updatedAt: serverTimestamp() };
  try {
    // no merge: a role that was deleted meanwhile would come back without a name, and be listed nowhere
    await updateDoc(doc(branchCollection("roles"), id), fields);
  } catch (error) {
    if ((error as FirestoreError).code !== "not-found") throw error;
    throw new Error("This role has been deleted. Please add it again.");
  }
}

export function deleteRole(id: string): Promise<void> {
  return deleteDoc(doc(branchCollection("roles"), id));
}

/** New roles that were sent, and nothing was heard of them: the cloud may have them all the same. */
const unheard = new Set<string>();

/** Answers the new role's id. */
export async function createRole(name: string): Promise<string> {
  const roles = branchCollection("roles");
  const givenUpAt = performance.now() + ANSWER_LIMIT;
  const slug = slugifyRoleId(name);
  let id = slug;
  // the kit runs it again when it gets no answer
  const creation = runTransaction(getCloud().database, async (transaction) => {
    for (let tries = 0; (await transaction.get(doc(roles, id))).exists(); tries++) {
      if (unheard.has(id)) return;
      if (tries === 20)
        throw new Error("There are too many roles with this name. Please choose another one.");
      id = `${slug}_${randomText(4)}`;
    }
    // by then the person has been told that it did not work
    if (performance.now() >= givenUpAt) throw new Error(NO_ANSWER);
    const [createdAt, updatedAt] = [serverTimestamp(), serverTimestamp()];
    transaction.set(doc(roles, id), { name, permissions: buildPermissions(false), createdAt, updatedAt });
    unheard.add(id);
  });
  await answered(creation);
  unheard.delete(id);
  return id;
}

/** "Shift lead" is shift_lead. A name without any usable letter gets the time. */
export function slugifyRoleId(name: string, now = Date.now()): string {
  const words = name
    .toLowerCase()
    .replace(/[^a-z0-9\s_-]/g, "")
    .trim();
  return words.replace(/[\s_]+/g, "_").replace(/^-+|-+$/g, "") || `role_${now}`;
}
