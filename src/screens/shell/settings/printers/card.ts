/*
 * Draws one kitchen printer as a card: its connection, font and paper, the chips of its print
 * groups and the layout of its receipt. No state is kept here. Inputs call `set` with the fields
 * they change, and the changed draft comes back with the next drawing. Paper width and columns are
 * taken together, from the draft or, where that has no width, from the profile, so the two are not
 * mixed from both places.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import {
  type ExtraPrintGroup,
  groupName,
  ownGroupOf,
} from "../../../../services/kitchen-print/rules/print-groups";
import {
  type AdvanceSection,
  DEFAULT_ADVANCE,
  DEFAULT_FONT_FAMILY,
  FONT_FAMILIES,
  GROUP_ALL_ID,
  outputModeForConnection,
} from "../../../../services/kitchen-print/rules/printers";
import { getProfile } from "../../../../services/printing/profiles";
import { LANGUAGE_MODES } from "../../../../services/printing/rules/language";
import { paperNamed, paperOf, papersFor } from "../../../../services/printing/rules/printer-config";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { numberField, selectField, textField } from "../../../../ui/controls/field";
import type { PrinterDraft } from "./form";
import type { createConnectionFields } from "./installed";

/**
 * Takes only the fields that change; a nested one such as `advance` has to be handed over whole.
 */
type Change = (fields: Partial<PrinterDraft>) => void;

interface Card {
  printer: PrinterDraft;
  /** From 0: the first one is the main one. */
  at: number;
  /** Those of the menu. */
  groups: readonly ExtraPrintGroup[];
  /** It is stored as one that prints every order whole. A tick that was only just set can still be taken back. */
  isWhole: boolean;
  /**
   * Made by the caller and drawn here with this printer's id, draft and `set`.
   */
  connection: ReturnType<typeof createConnectionFields>;
  set: Change;
  remove: () => void;
}

/**
 * Being a `Record`, it does not compile while a section lacks its label. The order of the keys is
 * also the order of the rows.
 */
const ADVANCE_LABELS: Record<AdvanceSection, string> = {
  dateTime: "Date / time",
  orderNumber: "Order number",
  orderType: "Order type",
  printerName: "Printer name",
  restaurantName: "Restaurant name",
  restaurantAddress: "Restaurant address",
  restaurantPhone: "Restaurant phone",
  primaryLanguage: "Primary language",
  secondLanguage: "Second language",
  itemPrice: "Item price (right)",
  modifierPrice: "Modifier price (in parens)",
  customerName: "Customer name",
  customerInfo: "Customer info (phone, address…)",
  paymentInfo: "Payment info",
  orderNotes: "Order notes",
};
/**
 * `Object.keys` gives string keys in the order they were written, but types them as plain strings,
 * hence the cast.
 */
const SECTIONS = Object.keys(ADVANCE_LABELS) as AdvanceSection[];

/** One of the branch's kitchen printers in Printer Setup. */
export function printerCard({ printer, at, groups, isWhole, connection, set, remove }: Card): TemplateResult {
  const { id, isMain } = printer;
  // Derived from the connection at each drawing, so that the choice of papers follows when the
  // connection type changes.
  const outputMode = outputModeForConnection(printer.connectionType);
  // where nobody has chosen it here, this device may know it
  const { paperWidth, paperColumns } = (printer.paperWidth ? printer : getProfile(printer.profileId)) ?? {};
  // Sets the inputs of several cards apart: for the printer "pass" the part "copies" becomes
  // "kv2-pass-copies".
  const field = (part: string) => `kv2-${id}-${part}`;
  // The label's `part` is both the key read from the draft and the key written back. A value that
  // is not set shows as an empty input.
  const number = (label: string, part: "fontPt" | "copies" | "leftShiftChars", after = "") =>
    numberField({
      label,
      name: field(part),
      value: String(printer[part] ?? ""),
      ...(after && { after }),
      onInput: (value) => set({ [part]: value }),
    });
  const { fontFamily = DEFAULT_FONT_FAMILY } = printer;
  // A font outside the list is put in front of it; otherwise the select would have no option for
  // the value it is to show.
  const families = FONT_FAMILIES.includes(fontFamily) ? FONT_FAMILIES : [fontFamily, ...FONT_FAMILIES];
  const options = (values: readonly string[]) => values.map((value) => ({ value, label: value }));
  return html`<article class="printers-card" data-printer=${id}>
      <header>
        <h3>${isMain ? "Main Printer (full receipt)" : `Printer ${at + 1}`}</h3>
        ${isMain ? nothing : button({ label: "Delete", sign: "trash", look: "delete", onTap: remove })}
      </header>
      <div class="printers-fields">
        ${connection(id, printer, set)}
        ${textField({ label: "Name", name: field("name"), value: printer.name, onInput: (name) => set({ name }) })}
      </div>
      <div class="printers-fields">
        ${selectField({
          label: "Font",
          name: field("font"),
          value: fontFamily,
          options: options(families),
          onInput: (family) => set({ fontFamily: family }),
        })}
        ${number("Size", "fontPt", "pt")}
        ${selectField({
          label: "Paper",
          name: field("paper"),
          value: paperOf({ paperWidth, paperColumns, outputMode }).value,
          options: papersFor({ outputMode }),
          onInput: (paper) => set(paperNamed(paper)),
        })}
        ${number("Copies", "copies")}
        ${selectField({
          label: "Lang",
          name: field("language"),
          value: printer.languageMode,
          options: options(LANGUAGE_MODES),
          onInput: (mode) => set({ languageMode: mode as PrinterDraft["languageMode"] }),
        })}
        ${number("Shift", "leftShiftChars")}
      </div>
      <div class="printers-chips">${chips(printer, groups, isWhole, set)}</div>
      <details>
        <summary>Advance (receipt layout)</summary>
        ${advanceView(printer, set)}
      </details>
    </article>`;
}

function chips(printer: PrinterDraft, groups: readonly ExtraPrintGroup[], isWhole: boolean, set: Change) {
  const { isMain, groupIds } = printer;
  // A tick adds the id at the end of `groupIds`, the next one takes it out. `live` compares with
  // the tick in the DOM and not with the value drawn last, so a box that the browser has flipped
  // by itself is still brought in line with the draft.
  const chip = (id: string, label: string, isLocked: boolean) => {
    const toggle = () =>
      set({ groupIds: groupIds.includes(id) ? groupIds.filter((one) => one !== id) : [...groupIds, id] });
    return html`<label class="printers-chip">
      <input type="checkbox" class="ui-tick" .checked=${live(groupIds.includes(id))} ?disabled=${isLocked} @change=${toggle} />${label}
    </label>`;
  };
  // Locked on the main printer and on one that is stored as whole.
  const all = chip(GROUP_ALL_ID, "All", isMain || isWhole);
  // On the main printer the chips only show, since each of them is locked.
  if (isMain) return html`${all}${groups.map(({ id, name }) => chip(id, name, true))}`;
  // Heads the chips, followed by the groups of the menu and then by ticked ids that are in
  // neither. With "a" as its own, "b" and "c" in the menu and "c" and "d" ticked, the set gives a,
  // b, c, d: a duplicate keeps its first place, and a tick moves nothing.
  const own = ownGroupOf(printer);
  // a tick must not move the others under the finger
  const offered = new Set([
    own,
    ...groups.map(({ id }) => id),
    ...groupIds.filter((id) => id !== GROUP_ALL_ID),
  ]);
  // Its own group goes by the name in the draft, so a new name shows on the chip at once.
  const nameOf = (id: string) => (id === own ? printer.name : groupName(id));
  return html`${all}${[...offered].map((id) => chip(id, nameOf(id), false))}
    <p class="ui-field-note">
      What is to print here, the menu says: in New Order, Admin Mode, edit a dish or a category and tick it under "Extra Printers".
    </p>`;
}

/**
 * Each row edits one section of `advance`: whether it shows, its size and whether it is bold.
 */
function advanceView({ id, advance }: PrinterDraft, set: Change): TemplateResult {
  // Emptying the size gives `Number("")`, which is 0, and `|| ""` turns that into an empty text.
  // So the input stays blank while a new number is typed, instead of jumping to 0.
  const row = (section: AdvanceSection) => {
    const { on, scale, bold, always } = advance[section];
    // Copies the layout and the section, because `set` needs `advance` as a whole. A new size for
    // `itemPrice` thus keeps its `on` and `bold`, and the other sections as they are.
    const change = (fields: object) =>
      set({ advance: { ...advance, [section]: { ...advance[section], ...fields } } });
    // Drawn as bold and locked, whatever the draft says of it.
    const isAlwaysBold = section === "restaurantName";
    return html`<div class="printers-section">
      ${checkBox({
        label: ADVANCE_LABELS[section],
        checked: on,
        disabled: always,
        onChange: (checked) => change({ on: checked }),
      })}
      <input
        type="number"
        min="50"
        max="300"
        step="5"
        aria-label="${ADVANCE_LABELS[section]}, size in percent"
        id="kv2-${id}-${section}"
        .value=${String(scale ?? "")}
        @input=${({ target }: Event) => change({ scale: Number((target as HTMLInputElement).value) || "" })}
      />%
      <label class="printers-bold" title="Bold"><input
        type="checkbox"
        class="ui-tick"
        .checked=${bold || isAlwaysBold}
        ?disabled=${isAlwaysBold}
        @change=${({ target }: Event) => change({ bold: (target as HTMLInputElement).checked })}
      />B</label>
    </div>`;
  };
  // Goes by the default layout, so a row stays in its list whatever the draft holds. The lock on
  // its tick goes by `always` in the draft.
  const isAlways = (section: AdvanceSection) => DEFAULT_ADVANCE[section].always;
  return html`<p>
      Defaults on first printer. Date, order # and order type always print. Checkbox = show · % = size · B = bold.
      <em>Left shift</em> (above) pads the left edge only — text still uses the full paper width to the right and wraps to the
      next line when full.
    </p>
    <h4>Always on receipt</h4>
    ${SECTIONS.filter(isAlways).map(row)}
    <h4>Receipt sections</h4>
    ${SECTIONS.filter((section) => !isAlways(section)).map(row)}`;
}
