import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../base/text";
import {
  isOwnerRole,
  namesWithoutEffect,
  PERMISSION_GROUPS,
  type Permissions,
} from "../../../services/permissions/rules/rights";
import { notice } from "../../../ui/content/card";
import { list } from "../../../ui/content/list";
import { type Rows, rowsNote } from "../../../ui/content/rows";
import { button } from "../../../ui/controls/button";
import { checkBox } from "../../../ui/controls/choices";
import { askConfirm, askText, showMessage } from "../../../ui/overlays/dialog";
import { guardEntry } from "../../../ui/overlays/unsaved";
import { changeStaff, mayChangeStaff } from "../access";
import { written } from "../cloud";
import {
  createRole,
  deleteRole,
  loadRoles,
  type Role,
  type RoleName,
  readPermissions,
  savePermissions,
} from "./roles";

/** The list of roles, and beside it what the chosen one may do. */

/** The role that was chosen last. */
interface Editor extends RoleName {
  /** Not there while they are read, nor when that has failed. */
  permissions?: Permissions;
  /** What was ticked or unticked here, and is not saved. */
  changes: Permissions;
  failure?: string;
  isSaving?: boolean;
}

let roles: Rows<Role> = { state: "loading" };
let editor: Editor | undefined;
let redraw = () => {};

/** `draw` is called whenever the panels look different. */
export async function startRoles(draw: () => void): Promise<void> {
  redraw = draw;
  redraw();
  await reload();
  if (roles.state === "failed") await showMessage(`Security load failed: ${roles.message}`);
}

export function knownRoles(): readonly Role[] {
  return roles.state === "loaded" ? roles.rows : [];
}

async function reload(): Promise<void> {
  try {
    roles = { state: "loaded", rows: await loadRoles() };
  } catch (error) {
    console.error("[SECURITY] Roles not loaded:", error);
    roles = { state: "failed", message: messageOf(error), retry: reloadVisibly };
  }
  redraw();
}

function reloadVisibly(): void {
  roles = { state: "loading" };
  redraw();
  reload();
}

const isDirty = ({ changes }: Editor) => Object.keys(changes).length > 0;

/** Before something leads away from the role that is being changed. */
export const { mayDiscard } = guardEntry(() => editor !== undefined && isDirty(editor));

async function select({ id, name }: RoleName): Promise<void> {
  if (!(await mayDiscard())) return;
  editor = { id, name, changes: {} };
  redraw();
  await read(editor);
}

async function read(opened: Editor): Promise<void> {
  try {
    opened.permissions = await readPermissions(opened.id);
  } catch (error) {
    if (!opened.permissions) opened.failure = messageOf(error);
  }
  // another role may have been chosen meanwhile
  if (editor === opened) redraw();
}

function allow(edited: Editor, key: string, isAllowed: boolean): void {
  edited.changes = { ...edited.changes, [key]: isAllowed };
  redraw();
}

async function save(edited: Editor): Promise<void> {
  if (!(await mayChangeStaff())) return;
  const send = async () => {
    const { changes } = edited;
    // from now on only what is ticked anew is unsaved, until the cloud refuses
    Object.assign(edited, { permissions: { ...edited.permissions, ...changes }, changes: {} });
    edited.isSaving = true;
    redraw();
    const write = savePermissions(edited.id, changes);
    write.catch(() => {
      edited.changes = { ...changes, ...edited.changes };
      // another window may have deleted it
      reload();
    });
    return written(write, () => void read(edited));
  };
  const outcome = await changeStaff(send).then((waiting) => waiting ?? "Saved.", messageOf);
  edited.isSaving = false;
  redraw();
  await showMessage(outcome, edited.name);
}

async function addRole(): Promise<void> {
  if (!(await mayChangeStaff())) return;
  let id = "";
  const name = await askText({
    title: "Role name:",
    emptyText: "Role name is required",
    confirmLabel: "Add Role",
    async work(entry) {
      id = await changeStaff(() => createRole(entry));
    },
  });
  if (name === undefined) return;
  await reload();
  await select({ id, name });
  await showMessage("Role created.", name);
}

async function removeRole(id: string): Promise<void> {
  if (!(await mayChangeStaff())) return;
  let waiting: string | undefined;
  const removed = () => {
    if (editor?.id === id) editor = undefined;
    reload();
  };
  await askConfirm({
    title: `Delete role "${id}"?`,
    message: "This does NOT auto-update employees using it.",
    confirmLabel: "Delete Role",
    dangerous: true,
    async work() {
      waiting = await changeStaff(() => written(deleteRole(id), removed));
    },
  });
  if (waiting) await showMessage(waiting);
}

export function rolePanels(): TemplateResult {
  const id = editor?.id;
  const choose = id === undefined ? "Select a role first." : undefined;
  return html`<div class="roles">
    <section class="ui-card">
      <h2>Roles</h2>
      <div class="roles-list">
        ${list({
          label: "Roles",
          content: roles,
          emptyText: '(No roles yet) Click "Add Role"',
          key: (role) => role.id,
          row: ({ name }) => ({ title: name }),
          onTap: select,
          isChosen: (role) => role.id === id,
        })}
      </div>
      <div class="roles-actions">
        ${button({ label: "Add Role", sign: "plus", onTap: addRole })}
        ${button({ label: "Delete Role", sign: "trash", look: "delete", disabled: choose, onTap: () => removeRole(id!) })}
      </div>
    </section>
    <section class="ui-card">
      <header><h2>Permissions</h2><p role="status">${statusText()}</p></header>
      <div class="roles-rights">${editor ? rights(editor) : hasNoRoles() ? notice("info", FIRST_ROLE) : nothing}</div>
      <div class="roles-actions">
        ${button({
          label: "Save",
          look: "main",
          large: true,
          busy: editor?.isSaving ?? false,
          disabled:
            choose ?? (editor?.isSaving || (editor && isDirty(editor)) ? undefined : "Nothing has changed."),
          onTap: () => save(editor!),
        })}
      </div>
    </section>
  </div>`;
}

function statusText(): string {
  if (roles.state === "failed") return `Error loading security data: ${roles.message}`;
  if (!editor) return hasNoRoles() ? 'No roles found. Click "Add Role".' : "Select a role…";
  return `Editing: ${editor.name}${isOwnerRole(editor.id) ? " (all permissions enforced)" : ""}`;
}

function hasNoRoles(): boolean {
  return roles.state === "loaded" && roles.rows.length === 0;
}

const FIRST_ROLE =
  "Begin with a role named Boss: it may do everything. Then add the employee who has it, with a PIN.";

function rights(edited: Editor) {
  const { id, permissions, changes, failure } = edited;
  if (failure) return rowsNote({ state: "failed", message: failure, retry: () => select(edited) }, "");
  if (!permissions) return rowsNote({ state: "loading" }, "");
  const groups = PERMISSION_GROUPS.map(
    ({ title, keys }) => html`<fieldset ?disabled=${isOwnerRole(id)}>
      <legend>${title}</legend>
      <div>
        ${keys.map(({ key, label }) =>
          checkBox({
            label,
            checked: (changes[key] ?? permissions[key]) === true,
            onChange: (isAllowed) => allow(edited, key, isAllowed),
          }),
        )}
      </div>
    </fieldset>`,
  );
  return html`<div>${groups}</div>
    <p class="roles-unasked">
      No screen asks for these, so their ticks change nothing: ${namesWithoutEffect().join(", ")}.
    </p>`;
}
