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
import { randomText } from "../../base/ids";
import { firstText, isRecord } from "../../base/text";
import { getCloud } from "../../services/cloud/client";
import { buildPermissions, isOwnerRole, type Permissions } from "../../services/permissions/rules/rights";
import { answered, branchCollection, readOrdered, written } from "./cloud";

/** The branch's roles in the cloud. */

export interface RoleName {
  id: string;
  name: string;
}

export interface EditedRole extends RoleName {
  permissions: Permissions;
}

export async function loadRoles(): Promise<RoleName[]> {
  const roles = branchCollection("roles");
  const found = await readOrdered(query(roles, orderBy("name")), roles);
  return found.map(({ id, fields }) => ({ id, name: firstText(fields.name, id) }));
}

export async function readRole(id: string): Promise<EditedRole> {
  const fields = (await answered(getDocFromServer(doc(branchCollection("roles"), id)))).data();
  return { id, name: firstText(fields?.name, id), permissions: allPermissions(id, fields?.permissions) };
}

/** Every right of the table, and what else the role has stored. An owner's role has them all. */
export function allPermissions(roleId: string, stored: unknown): Permissions {
  const own = isRecord(stored) ? stored : {};
  return { ...buildPermissions(false), ...own, ...(isOwnerRole(roleId) && buildPermissions(true)) };
}

export function saveRole({ id, permissions }: EditedRole, landed: () => void): Promise<void> {
  const fields = { permissions: allPermissions(id, permissions), updatedAt: serverTimestamp() };
  // no merge: a role that was deleted meanwhile would come back without a name, and be listed nowhere
  const write = updateDoc(doc(branchCollection("roles"), id), fields).catch((error: FirestoreError) => {
    throw error.code === "not-found" ? new Error("This role has been deleted. Please add it again.") : error;
  });
  return written(write, landed);
}

export function deleteRole(id: string, landed: () => void): Promise<void> {
  return written(deleteDoc(doc(branchCollection("roles"), id)), landed);
}

/** Answers the new role's id, which no other role has. */
export function createRole(name: string): Promise<string> {
  const roles = branchCollection("roles");
  const slug = slugifyRoleId(name);
  return runTransaction(getCloud().database, async (transaction) => {
    for (let tries = 0; tries < 20; tries++) {
      const id = tries === 0 ? slug : `${slug}_${randomText(4)}`;
      if ((await transaction.get(doc(roles, id))).exists()) continue;
      const [createdAt, updatedAt] = [serverTimestamp(), serverTimestamp()];
      transaction.set(doc(roles, id), { name, permissions: buildPermissions(false), createdAt, updatedAt });
      return id;
    }
    throw new Error("There are too many roles with this name. Please choose another one.");
  });
}

/** "Shift lead" is shift_lead. A name without any usable letter gets the time. */
export function slugifyRoleId(name: string, now = Date.now()): string {
  const words = name
    .toLowerCase()
    .replace(/[^a-z0-9\s_-]/g, "")
    .trim();
  return words.replace(/[\s_]+/g, "_").replace(/^-+|-+$/g, "") || `role_${now}`;
}
