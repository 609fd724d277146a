/*
 * Opens the editor in which a group of options is made, changed or pasted as a copy. One form
 * value lives in the closure of openForm: inputs hand patches to set, which replaces the form,
 * drops the old errors and redraws. On saving, check fills the errors, change turns the form into
 * a record and finish shows where it went. The start value is kept beside the form, as the base
 * for finding renamed options.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { timedId } from "../../../../base/ids";
import { readNumber } from "../../../../base/money";
import { priceField, readTypedAmount } from "../../../../base/typed-amount";
import { renameStockMark } from "../../../../services/menu/out-of-stock";
import { groupDraft, withGroupDraft } from "../../../../services/menu/rules/editing/drafts";
import {
  checkGroup,
  type GroupErrors,
  type GroupForm,
  groupFields,
  groupFormOf,
  newGroupForm,
  newRow,
  type OptionRow,
  withGroupForm,
} from "../../../../services/menu/rules/editing/group-form";
import { typedIn } from "../../../../services/menu/rules/editing/item-form";
import {
  LEVEL_LABELS,
  type MenuPlace,
  openGroupPlaces,
  placeBelow,
} from "../../../../services/menu/rules/editing/places";
import type { QuickLevel } from "../../../../services/menu/rules/menu-types";
import { type QuickRecords, withQuickRecord } from "../../../../services/menu/rules/quick/quick-changes";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { numberField, textField } from "../../../../ui/controls/field";
import { showToast } from "../../../../ui/overlays/toast";
import { sign } from "../../../../ui/signs";
import { showLevel } from "../arrange/levels";
import { keepInView } from "../open-item";
import { clipboardButtons } from "./clipboard";
import { openEditor } from "./editor";
import { currentRecords, hasMenu, openPath } from "./menu";
import { ownPlace, placeFields } from "./place-fields";
import { pickRoutes } from "./routes";

/** The form of a group of options: what guests can choose for a dish, and by which rules. */

export function addGroup(): void {
  // The last offered place is taken as the start. With none offered, the group starts at level3
  // below an empty path.
  const place = offeredPlaces().at(-1)?.place ?? placeBelow([], "level3");
  openForm({ id: timedId("cus"), start: newGroupForm(place), mode: "new" });
}

const offeredPlaces = () => openGroupPlaces(openPath());

export function editGroup(id: string): void {
  const group = currentRecords().customizations.find((other) => other.id === id);
  if (!group) {
    showToast("Customization not found.", "error");
    return;
  }
  openForm({ id, start: groupFormOf(group), mode: "edit" });
}

const LEVELS: readonly QuickLevel[] = ["level1", "level2", "level3"];

/**
 * A form opens as "new" or "edit"; "copy" comes about by pasting alone.
 */
type Mode = "new" | "edit" | "copy";

const WORDS: Record<Mode, { title: string; save: string; done: string }> = {
  new: { title: "+ Customization", save: "Save", done: "✅ Customization saved." },
  edit: { title: "✏️ Edit Customization", save: "Update", done: "✅ Customization updated." },
  copy: { title: "Paste Customization Copy", save: "Save Copy", done: "✅ Customization saved." },
};

function openForm(opening: { id: string; start: GroupForm; mode: Mode }): void {
  if (!hasMenu()) return;
  const { start } = opening;
  // An edited group is offered its own place alone, a new one the places open on the screen. The
  // list is made once and stays as it is while the form changes.
  const offered = opening.mode === "edit" ? ownPlace(start.place, currentRecords().items) : offeredPlaces();
  // The Set keeps the start's level from standing twice: a group at level2 gets three choices, one
  // at a level outside LEVELS gets its own as a fourth, so that the select can show it.
  const levels = [...new Set([...LEVELS, start.place.level])].map((value) => ({
    value,
    label: LEVEL_LABELS[value],
  }));
  // Both can change when a copy is pasted, so the callbacks below read them when they run.
  let { id, mode } = opening;
  let form = start;
  let errors: GroupErrors | undefined;
  let isUnfolded = false;
  // Replaces the form and never alters it in place, since isChanged compares it with start by
  // identity: a letter typed and deleted again still counts as a change. Errors go with the first
  // edit and come back at the next check.
  const set = (patch: Partial<GroupForm>) => {
    form = { ...form, ...patch };
    errors = undefined;
    editor.redraw();
  };
  // Here id is the row's and hides the group's id outside. A patch for a row that has been removed
  // meanwhile changes no row.
  const setRow = (id: string) => (patch: Partial<OptionRow>) =>
    set({ rows: form.rows.map((row) => (row.id === id ? { ...row, ...patch } : row)) });

  const change = (menu: QuickRecords) =>
    withQuickRecord(menu, "customizations", id, (stored) => {
      // New groups and copies are built from the form alone. Their id was fixed before saving, so
      // a second try writes the same record again and not another group.
      if (mode !== "edit") return { id, ...groupFields(form) };
      if (!stored) throw new Error("Customization not found. It was deleted on another device.");
      return withGroupForm(stored, { opened: start, form });
    });

  const clipboard = () => {
    const { copy, paste } = clipboardButtons("customization", {
      // A group whose labels are all blank gives undefined: there is nothing worth copying.
      read: () => (form.rows.some(({ label }) => label.trim() !== "") ? groupDraft(form) : undefined),
      onCopied: () => editor.redraw(),
      paste(draft) {
        // A copy pasted over an opened group needs a fresh id, else saving would overwrite that
        // group. A new form has one already, and so has a second paste, because mode is then
        // "copy"; hence the test stands before mode changes.
        if (mode === "edit") id = timedId("cus");
        mode = "copy";
        set(withGroupDraft(form, draft));
      },
    });
    return html`${copy}${paste}`;
  };

  const editor = openEditor({
    name: "quickCustomization",
    prefix: "cust",
    size: "wide",
    title: () => WORDS[mode].title,
    saveLabel: () => WORDS[mode].save,
    done: () => WORDS[mode].done,
    failed: "❌ Failed to save customization: ",
    refused: { action: "save_customization", where: "m2QuickCustomizations" },
    isChanged: () => form !== start,
    check() {
      errors = checkGroup(form);
      return errors === undefined;
    },
    // Stock marks move for an edit alone. A copy leaves the opened group under its old names, so
    // the marks must stay with them.
    prepare: async () => mode === "edit" && takeStockMarks(start, form),
    change,
    finish() {
      showLevel(form.place);
      keepInView(id);
    },
    // Rows are keyed by id, so removing one leaves the inputs of the others in place. The add
    // button looks for the new row's input right after set, which counts on redraw having put it
    // on the page by then.
    content: () => html`
      <div id="custClipboardBar">${clipboard()}</div>
      ${placeFields({
        name: "cust",
        place: form.place,
        levels,
        levelLabel: "Level (where options appear)",
        offered,
        items: currentRecords().items,
        error: errors?.parents,
        isUnfolded,
        parentsFirst: true,
        onUnfold(next) {
          isUnfolded = next;
          editor.redraw();
        },
        onChange: (place: MenuPlace) => set({ place }),
      })}
      ${textField({ name: "custTitle", label: "Title (optional)", placeholder: "e.g. Spices", value: form.title, onInput: (title) => set({ title }) })}
      <section class="menu-options">
        <h3>Options</h3>
        ${repeat(
          form.rows,
          (row) => row.id,
          (row) =>
            optionRow(row, errors?.prices[row.id], {
              set: setRow(row.id),
              remove: () => set({ rows: form.rows.filter((other) => other.id !== row.id) }),
            }),
        )}
        ${errors?.options ? html`<p class="ui-field-note ui-field-error">${errors.options}</p>` : nothing}
        ${button({
          id: "custAddOptionBtn",
          label: "+ Add Option",
          onTap() {
            set({ rows: [...form.rows, newRow()] });
            document.querySelector<HTMLElement>(".menu-option:last-of-type input")?.focus();
          },
        })}
        <p>${choiceText(form)}</p>
        <p class="ui-field-note"><b>Modifier Print Destinations</b> Use each option row printer button to send that option only to selected custom routes.</p>
      </section>
      ${rulesFields(form, errors, set)}`,
  });
  document.querySelector<HTMLElement>(".menu-option input")?.focus();
}

/** What has sold out stays so under its new name. */
async function takeStockMarks(before: GroupForm, { rows }: GroupForm): Promise<void> {
  // Rows are matched by id, so "Oat" that became "Oat milk" is found wherever it stands. A row
  // added in this form has no earlier label, and an emptied label gives no new name; both are
  // skipped.
  for (const { id, label } of rows) {
    const from = before.rows.find((row) => row.id === id)?.label ?? "";
    const to = label.trim();
    if (from !== "" && to !== "" && from !== to) await renameStockMark({ kind: "item", from, to });
  }
}

type RowText =
  "label" | "price" | "prep" | "printToKitchen" | "printToKitchenSecondLanguage" | "defaultOffLabel";

function optionRow(
  row: OptionRow,
  error: string | undefined,
  { set, remove }: { set: (patch: Partial<OptionRow>) => void; remove: () => void },
): TemplateResult {
  /** Whoever types "0,5" sees what it was taken for. */
  const showAsRead = () => {
    // Runs when the field is left, not at each key, so that nobody's typing is rewritten halfway.
    // Blank text stays blank, and text that gives no price stays for the check to judge.
    const price = readTypedAmount(row.price);
    if (price !== undefined && row.price.trim() !== "") set({ price: priceField(price) });
  };
  // live compares with what the input really holds, not with what was drawn last, so a value that
  // typedIn or showAsRead has altered replaces the typed text. Where nothing is given, the
  // attribute or listener is left out.
  const input = (name: RowText, placeholder: string, title = placeholder) => html`<input
    class=${name}
    type="text"
    inputmode=${name === "price" ? "decimal" : nothing}
    autocomplete="off"
    placeholder=${placeholder}
    aria-label=${title}
    title=${title}
    aria-invalid=${name === "price" && error ? "true" : nothing}
    .value=${live(row[name])}
    @input=${(event: Event) => set(typedIn(row, name, (event.target as HTMLInputElement).value))}
    @change=${name === "price" ? showAsRead : nothing}
  />`;
  const { length } = row.routes;
  // The text for an unchecked default is shown while isDefault is on. Switching it off hides the
  // input but leaves its text in the row.
  return html`<div class="menu-option" role="group" aria-label=${row.label || "New option"}>
    ${input("label", "Option label")} ${input("price", "0", "Price")} ${input("prep", "Prep")}
    ${input("printToKitchen", "Kitchen Text (// hide)")}
    ${input("printToKitchenSecondLanguage", "Kitchen Text 2nd (print only)")}
    ${button({
      label: length > 0 ? `Printer (${length})` : "Printer",
      title:
        length > 0 ? `Selected ${length} custom route(s)` : "Select custom printer routes for this option",
      onTap: () => pickRoutes(row.routes, (routes) => set({ routes })),
    })}
    <span title="Pre-selected by default when customer reaches this level">
      ${checkBox({ label: "Default", checked: row.isDefault, onChange: (isDefault) => set({ isDefault }) })}
    </span>
    <button type="button" class="menu-option-remove" title="Remove option" aria-label="Remove option: ${row.label}" @click=${remove}>${sign("cross")}</button>
    ${row.isDefault ? input("defaultOffLabel", "When unchecked text (optional, e.g. No cheese)", "Shown in order details when this default option is unchecked") : nothing}
    ${error ? html`<p class="ui-field-note ui-field-error">${error}</p>` : nothing}
  </div>`;
}

/** In plain words beside the options: the numbers that say so stand further down. */
function choiceText({ maxOptions }: GroupForm): string {
  // "2.7" counts as 2. Text without a number counts as 0, and anything below 1 reads as no limit.
  const most = Math.floor(readNumber(maxOptions) ?? 0);
  if (most === 1) return 'Guests have only one of these. For several, raise "Max different options" below.';
  return most > 1 ? `Guests have up to ${most} of these.` : "Guests have as many of these as they like.";
}

function rulesFields(
  form: GroupForm,
  errors: GroupErrors | undefined,
  set: (patch: Partial<GroupForm>) => void,
) {
  // Required is no field of its own: it is minNumber above 0. Ticking the box turns "0" into "1",
  // unticking writes "0".
  const least = readNumber(form.minNumber) ?? 0;
  // Switching repeats off also sets maxQuantity to "1", because its field is then disabled and an
  // old "5" would stay where nobody could edit it. Switching them on leaves the quantity alone.
  return html`<section class="menu-rules">
    ${checkBox({
      label: "⭐ Required (must pick at least 1 option)",
      checked: least > 0,
      onChange: (isOn) => set({ minNumber: isOn ? String(Math.max(1, least)) : "0" }),
    })}
    ${checkBox({
      label: "Can customers select options more than once",
      checked: form.allowMultiple,
      onChange: (allowMultiple) => set({ allowMultiple, ...(!allowMultiple && { maxQuantity: "1" }) }),
    })}
    ${numberField({
      name: "custMinNumber",
      label: "Rules: Minimum number",
      value: form.minNumber,
      error: errors?.minNumber ?? "",
      onInput: (minNumber) => set({ minNumber }),
    })}
    ${numberField({
      name: "custMaxOptions",
      label: "Rules: Max different options (0 = unlimited)",
      value: form.maxOptions,
      onInput: (maxOptions) => set({ maxOptions }),
    })}
    ${numberField({
      name: "custMaxQty",
      label: "Rules: Maximum quantity (per option)",
      value: form.maxQuantity,
      disabled: !form.allowMultiple,
      ...(!form.allowMultiple && {
        hint: 'Enable "Can customers select options more than once" to edit max quantity.',
      }),
      onInput: (maxQuantity) => set({ maxQuantity }),
    })}
  </section>`;
}
