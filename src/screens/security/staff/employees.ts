import { doc, getDocFromServer } from "firebase/firestore";
import { html } from "lit-html";
import { randomText } from "../../../base/ids";
import { firstText, messageOf, textOf } from "../../../base/text";
import { branchCollection } from "../../../services/cloud/branch";
import { callFunction, NO_ANSWER } from "../../../services/cloud/client";
import { getRestaurantContext } from "../../../services/identity/context";
import { forgetPin } from "../../../services/permissions/device-pins";
import { hasEnoughDigits } from "../../../services/permissions/rules/pin";
import { isOwnerRole } from "../../../services/permissions/rules/rights";
import { badge } from "../../../ui/content/badge";
import { list } from "../../../ui/content/list";
import type { Rows } from "../../../ui/content/rows";
import { button } from "../../../ui/controls/button";
import { checkBox } from "../../../ui/controls/choices";
import { form, passwordField, selectField, textField } from "../../../ui/controls/field";
import { showMessage } from "../../../ui/overlays/dialog";
import { openModal } from "../../../ui/overlays/modal";
import { guardEntry } from "../../../ui/overlays/unsaved";
import { changeStaff, mayChangeStaff } from "../access";
import { answered, type Found, readAll } from "../cloud";
import { loadRoles, type Role, type RoleName, usualRole } from "./roles";

interface EmployeeRecord {
  id: string;
  name: string;
  roleId: string;
  isActive: boolean;
}

/** The branch's employees, and a form to add or change one. What was typed, a PIN too, goes with the dialog. */
export async function openEmployees(knownRoles: readonly Role[]): Promise<void> {
  let roles = knownRoles;
  let employees: readonly EmployeeRecord[] = [];
  let rows: Rows<EmployeeRecord> = { state: "loading" };
  const emptyForm = () => ({
    id: "",
    name: "",
    roleId: rows.state === "loaded" ? usualRole(roles, employees) : "",
    pin: "",
    isActive: true,
  });
  let fields = emptyForm();
  /** The record that is being changed, as it was when that began. */
  let edited: EmployeeRecord | undefined;
  let message = "";
  let isSaving = false;
  let isTyped = false;
  const entry = guardEntry(() => isTyped);
  /** Of the employee that is being added: made here, so that saving again after a lost answer adds nobody twice. */
  let newId = makeId();

  /** A role that was deleted is no choice: one has to be made. */
  const choiceOf = (roleId: string) => (roles.some(({ id }) => id === roleId) ? roleId : "");

  async function load(): Promise<void> {
    try {
      [roles, employees] = await Promise.all([loadRoles(), readEmployees()]);
      rows = { state: "loaded", rows: employees };
      const chosen = isTyped || edited ? choiceOf(fields.roleId) : "";
      fields.roleId = chosen || (edited ? "" : usualRole(roles, employees));
    } catch (error) {
      rows = { state: "failed", message: messageOf(error), retry: load };
    }
    modal.redraw();
  }

  function fill(next: typeof fields): void {
    fields = next;
    isTyped = false;
    modal.redraw();
  }

  function type(typed: Partial<typeof fields>): void {
    fields = { ...fields, ...typed };
    isTyped = true;
    modal.redraw();
  }

  function clear(): void {
    edited = undefined;
    message = "";
    newId = makeId();
    fill(emptyForm());
  }

  async function edit(employee: EmployeeRecord): Promise<void> {
    if (!(await entry.mayDiscard())) return;
    edited = employee;
    message = `Editing employee: ${employee.id}`;
    fill({ ...employee, roleId: choiceOf(employee.roleId), pin: "" });
  }

  /** What was typed while it was on its way stays, for the same employee. */
  function finish(id: string, sent: typeof fields): void {
    if (fields === sent) clear();
    else if (edited ? edited.id === id : [newId, fields.id.trim()].includes(id)) {
      edited = { ...sent, id };
      fields = { ...fields, id };
      newId = makeId();
    }
    message = `Saved: ${id}${isTyped ? ". What you have typed since is not saved yet." : ""}`;
    modal.redraw();
  }

  async function save(): Promise<void> {
    if (isSaving) return;
    const refusal = refusalOf(fields, edited?.id ?? "", employees);
    if (refusal) return showMessage(refusal);
    if (!(await mayChangeStaff())) return;
    const sent = fields;
    const opened = edited;
    const id = opened?.id || sent.id.trim() || newId;
    isSaving = true;
    message = "";
    modal.redraw();
    const before = employees.find((employee) => employee.id === id);
    const losesRights = !sent.isActive || sent.pin !== "" || before?.roleId !== sent.roleId;
    const failure = await changeStaff(async () =>
      upsertEmployee(opened ? await withChanges(sent, opened) : { ...sent, id }),
    ).then(() => "", messageOf);
    // whoever has just been dismissed may stand beside this till
    if (losesRights) await forgetPin(id);
    isSaving = false;
    modal.redraw();
    if (failure) showMessage(failure);
    else finish(id, sent);
    await load();
    // only the answer got lost
    if (failure === NO_ANSWER && id === newId && employees.some((employee) => employee.id === id)) {
      finish(id, sent);
    }
  }

  const noRoles = () =>
    rows.state === "loaded" && roles.length === 0 ? "Close this, and tap Add Role first." : undefined;
  const employeeForm = () => html`<h3>Add / Edit Employee</h3>
    ${textField({ label: "ID (optional)", name: "empId", placeholder: "auto if empty", value: fields.id, disabled: edited !== undefined, onInput: (id) => type({ id }) })}
    ${textField({ label: "Name", name: "empName", placeholder: "Employee name", value: fields.name, onInput: (name) => type({ name }) })}
    ${selectField({ label: "Role", name: "empRole", value: fields.roleId, options: roleOptions(roles, fields.roleId), error: noRoles(), onInput: (roleId) => type({ roleId }) })}
    ${passwordField({ label: "PIN (set/replace)", name: "empPin", placeholder: "PIN", hint: "At least four digits", autocomplete: "new-password", value: fields.pin, onInput: (pin) => type({ pin }) })}
    ${checkBox({ label: "Active", checked: fields.isActive, onChange: (isActive) => type({ isActive }) })}
    <p class="security-status" role="status">${message}</p>
    <div class="employees-actions">
      ${button({ label: "Clear", onTap: clear })}
      ${button({ label: isSaving ? "Saving..." : "Save Employee", look: "main", busy: isSaving })}
    </div>`;

  const modal = openModal({
    title: "Employees",
    size: "large",
    async onDismiss() {
      if (!(await entry.mayDiscard())) return;
      entry.end();
      modal.close();
    },
    content: () => html`<div class="employees">
      <div class="security-rows">
        ${list({
          label: "Employees",
          content: rows,
          emptyText: "No employees yet.",
          key: ({ id }) => id,
          row: (employee) => ({
            title: employee.name,
            detail: roles.find(({ id }) => id === employee.roleId)?.name ?? (employee.roleId || "—"),
            end: html`${employee.isActive ? badge("paid", "Active") : badge("off", "Off")}
            ${button({ label: "Edit", onTap: () => edit(employee) })}`,
          }),
        })}
      </div>
      ${form(save, employeeForm())}
    </div>`,
  });
  document.getElementById("empName")?.focus();
  await load();
}

const makeId = () => `emp_${randomText(12)}`;

/** Why the form cannot be saved as it is. */
function refusalOf(
  { id, name, roleId, pin }: EmployeeRecord & { pin: string },
  edited: string,
  employees: readonly EmployeeRecord[],
): string | undefined {
  if (name.trim() === "") return "Employee name required";
  if (roleId === "") return "Role required";
  if (pin.trim() !== "" && !hasEnoughDigits(pin)) return "A PIN has at least four digits.";
  if (edited === "" && isOwnerRole(roleId) && pin.trim() === "") {
    return "Please give the boss a PIN: it opens what others may not do.";
  }
  const owner = id.trim() === edited ? undefined : employees.find((employee) => employee.id === id.trim());
  return owner && `${owner.name} has this ID. Tap Edit beside the name to change that employee.`;
}

async function upsertEmployee({
  id,
  name,
  roleId,
  pin,
  isActive,
}: EmployeeRecord & { pin: string }): Promise<void> {
  const branchCode = getRestaurantContext().branch;
  const request = { id, name: name.trim(), roleId, pin: pin.trim() || null, isActive, branchCode };
  await answered(callFunction("upsertEmployee", request));
}

/** What was changed here, on the record as it is by now: another window may have changed the rest meanwhile. */
async function withChanges<Form extends EmployeeRecord>(form: Form, opened: EmployeeRecord): Promise<Form> {
  const stored = await answered(getDocFromServer(doc(branchCollection("employees"), opened.id)));
  const current = employeeOf({ id: opened.id, fields: stored.data() ?? opened });
  const own = Object.entries(form).filter(([key, value]) => value !== opened[key as keyof EmployeeRecord]);
  return { ...form, ...current, ...Object.fromEntries(own) };
}

async function readEmployees(): Promise<EmployeeRecord[]> {
  const found = await readAll(branchCollection("employees"));
  return found.map(employeeOf).sort((one, other) => one.name.localeCompare(other.name));
}

function employeeOf({ id, fields }: Found): EmployeeRecord {
  return {
    id,
    name: firstText(fields.name, id),
    roleId: textOf(fields.roleId),
    isActive: fields.isActive !== false,
  };
}

function roleOptions(roles: readonly RoleName[], chosen: string) {
  const options = roles.map(({ id, name }) => ({ value: id, label: name }));
  return chosen === "" ? [{ value: "", label: "Select a role…" }, ...options] : options;
}
