import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { currentTime } from "../../../../base/clock";
import { readNumber } from "../../../../base/money";
import { SavedLater } from "../../../../services/cloud/branch";
import { printTestTicket } from "../../../../services/kitchen-print/print";
import { getKitchenPrinters, saveKitchenPrinters } from "../../../../services/kitchen-print/printers";
import {
  type ExtraPrintGroup,
  groupName,
  ownGroupOf,
} from "../../../../services/kitchen-print/rules/print-groups";
import {
  type AdvanceSection,
  DEFAULT_ADVANCE,
  DEFAULT_FONT_FAMILY,
  DEFAULT_FONT_PT,
  defaultAdvanceForExtraPrinter,
  FONT_FAMILIES,
  GROUP_ALL_ID,
  type KitchenPrintV2Printer,
  mergePrinters,
  newPrinterId,
  outputModeForConnection,
  profileIdForPrinter,
  sanitizePrinter,
  sanitizePrinters,
} from "../../../../services/kitchen-print/rules/printers";
import { getProfile } from "../../../../services/printing/profiles";
import { LANGUAGE_MODES } from "../../../../services/printing/rules/language";
import { paperNamed, paperOf, papersFor } from "../../../../services/printing/rules/printer-config";
import type { Status } from "../../../../services/printing/views/status";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { numberField, selectField, textField } from "../../../../ui/controls/field";
import { createConnectionFields } from "./installed";

/** A printer as it stands in the form: numbers are what was typed. */
type Draft = Omit<KitchenPrintV2Printer, "fontPt" | "copies" | "leftShiftChars" | "port" | "advance"> & {
  fontPt: unknown;
  copies: unknown;
  leftShiftChars: unknown;
  port: unknown;
  advance: Record<AdvanceSection, { on: boolean; scale: unknown; bold: boolean; always: boolean }>;
};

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
const SECTIONS = Object.keys(ADVANCE_LABELS) as AdvanceSection[];

/** The branch's kitchen printers in a form. Tickets go by what is stored: nothing here counts before it is saved. */
export function createRoutes({ say }: Status, redraw: () => void) {
  let stored = getKitchenPrinters();
  let draft: Draft[] = [];
  /** Those that print every order whole. A tick that was only just set can still be taken back. */
  let whole: string[] = [];
  const take = (printers: readonly KitchenPrintV2Printer[]) => {
    draft = [...printers];
    whole = printers.filter(({ groupIds }) => groupIds.includes(GROUP_ALL_ID)).map(({ id }) => id);
  };
  const startAnew = () => {
    stored = getKitchenPrinters();
    // a branch that has stored none begins with the main one
    take(stored.length > 0 ? stored : sanitizePrinters([]));
  };
  startAnew();
  let isSaved = false;

  /** What was left empty is as usual, and groups that the menu has no longer stay with their printer. */
  const read = (printers: readonly Draft[] = draft) =>
    printers.map((printer, at) => {
      const { takesSince, branchSince } = stored.find(({ id }) => id === printer.id) ?? {};
      return sanitizePrinter(
        {
          ...printer,
          name: printer.name.trim(),
          isMain: at === 0,
          fontPt: readNumber(printer.fontPt) || DEFAULT_FONT_PT,
          profileId: profileIdForPrinter({ id: printer.id }),
          // noted when it is saved, whatever is typed meanwhile
          takesSince,
          branchSince,
        },
        at + 1,
      );
    });
  /** A station that nobody sends anything to would never print: a new one takes what the menu sends to its name. */
  const nameStations = () => {
    const isIdle = ({ id, isMain, groupIds }: Draft) =>
      !isMain && groupIds.length === 0 && !stored.some((printer) => printer.id === id);
    draft = draft.map((printer) =>
      isIdle(printer) ? { ...printer, groupIds: [ownGroupOf(printer)] } : printer,
    );
  };
  const change = (id: string, fields: Partial<Draft>) => {
    draft = draft.map((printer) => (printer.id === id ? { ...printer, ...fields } : printer));
    redraw();
  };
  const add = () => {
    const name = `Printer ${draft.length + 1}`;
    const advance = defaultAdvanceForExtraPrinter();
    const place = draft.length + 1;
    const id = newPrinterId(currentTime());
    take([...read(), sanitizePrinter({ id, name, advance }, place)]);
    redraw();
    // it stands below the others, out of sight
    requestAnimationFrame(() => document.querySelector(`[data-printer="${id}"]`)?.scrollIntoView());
  };
  const test = async (id: string) => {
    const printer = read().find((one) => one.id === id);
    if (!printer) return;
    say(`Sending test to "${printer.name}" only…`);
    const { success, error = "" } = await printTestTicket(printer);
    if (success) say(`Test print sent to "${printer.name}". Check the printer.`, "ok");
    else say(`Test failed: ${error}`, "error");
  };
  const connection = createConnectionFields({
    name: "kv2",
    redraw,
    test: (id) => void test(id),
    texts: {
      loading: "Loading printers…",
      unreachable: "Unable to reach ZelPrinterService",
      found: (count) =>
        count > 0
          ? `Loaded ${count} printer(s). Type or pick a name.`
          : "No USB printers found — you can still type the name manually.",
    },
  });

  function card(printer: Draft, at: number, groups: readonly ExtraPrintGroup[]): TemplateResult {
    const { id, isMain } = printer;
    const outputMode = outputModeForConnection(printer.connectionType);
    // where nobody has chosen it here, this device may know it
    const { paperWidth, paperColumns } = (printer.paperWidth ? printer : getProfile(printer.profileId)) ?? {};
    const set = (fields: Partial<Draft>) => change(id, fields);
    const field = (part: string) => `kv2-${id}-${part}`;
    const number = (label: string, part: "fontPt" | "copies" | "leftShiftChars", after = "") =>
      numberField({
        label,
        name: field(part),
        value: String(printer[part] ?? ""),
        ...(after && { after }),
        onInput: (value) => set({ [part]: value }),
      });
    const { fontFamily = DEFAULT_FONT_FAMILY } = printer;
    const families = FONT_FAMILIES.includes(fontFamily) ? FONT_FAMILIES : [fontFamily, ...FONT_FAMILIES];
    const options = (values: readonly string[]) => values.map((value) => ({ value, label: value }));
    return html`<article class="printers-card" data-printer=${id}>
      <header>
        <h3>${isMain ? "Main Printer (full receipt)" : `Printer ${at + 1}`}</h3>
        ${isMain ? nothing : button({ label: "Delete", sign: "trash", look: "delete", onTap: () => remove(id) })}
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
          onInput: (mode) => set({ languageMode: mode as Draft["languageMode"] }),
        })}
        ${number("Shift", "leftShiftChars")}
      </div>
      <div class="printers-chips">${chips(printer, groups, whole.includes(id), set)}</div>
      <details>
        <summary>Advance (receipt layout)</summary>
        ${advanceView(printer, set)}
      </details>
    </article>`;
  }

  function remove(id: string): void {
    take(read().filter((printer) => printer.id !== id));
    redraw();
  }

  /** A list that an older version has stored is read like the draft, or it would seem changed. */
  const isChanged = () =>
    JSON.stringify(read()) !== JSON.stringify(read(stored.length > 0 ? stored : sanitizePrinters([])));

  /** Somebody has saved: what is typed here stays, in the list as it is now. */
  function takeNews(): void {
    if (!isChanged()) {
      startAnew();
      return;
    }
    const next = getKitchenPrinters();
    take(mergePrinters(stored, read(), next));
    stored = next;
  }

  return {
    isChanged,
    isSaved: () => isSaved,
    takeNews,
    async save() {
      say("Saving…");
      nameStations();
      try {
        await saveKitchenPrinters(read(), [...stored]);
        // with a slow cloud somebody goes on typing
        takeNews();
        isSaved = true;
        say("Saved to cloud. All kitchen devices will sync.", "ok");
      } catch (error) {
        say(failureText(error), "error");
      }
    },
    /** Without groups the menu is still being read. */
    view: (groups: readonly ExtraPrintGroup[] | undefined, refresh: () => void): TemplateResult => html`
      <div class="printers-bar">
        ${button({ label: "+ Add Printer", onTap: add })}
        ${button({ label: "Refresh groups from menu", sign: "refresh", onTap: refresh })}
        <span>${groups ? `Found ${groups.length} extra print group${groups.length === 1 ? "" : "s"} in menu` : "Reading the menu…"}</span>
      </div>
      ${repeat(
        draft,
        ({ id }) => id,
        (printer, at) => card(printer, at, groups ?? []),
      )}
    `,
  };
}

export function failureText(error: unknown, what = "Save failed"): string {
  const message = error instanceof Error ? error.message : String(error);
  // a save that goes out once the connection is back has not failed
  return error instanceof SavedLater ? message : `${what}: ${message}`;
}

function chips(
  printer: Draft,
  groups: readonly ExtraPrintGroup[],
  isWhole: boolean,
  set: (fields: Partial<Draft>) => void,
) {
  const { isMain, groupIds } = printer;
  const chip = (id: string, label: string, isLocked: boolean) => {
    const toggle = () =>
      set({ groupIds: groupIds.includes(id) ? groupIds.filter((one) => one !== id) : [...groupIds, id] });
    return html`<label class="printers-chip">
      <input type="checkbox" class="ui-tick" .checked=${live(groupIds.includes(id))} ?disabled=${isLocked} @change=${toggle} />${label}
    </label>`;
  };
  const all = chip(GROUP_ALL_ID, "All", isMain || isWhole);
  if (isMain) return html`${all}${groups.map(({ id, name }) => chip(id, name, true))}`;
  const own = ownGroupOf(printer);
  // a tick must not move the others under the finger
  const offered = new Set([
    own,
    ...groups.map(({ id }) => id),
    ...groupIds.filter((id) => id !== GROUP_ALL_ID),
  ]);
  const nameOf = (id: string) => (id === own ? printer.name : groupName(id));
  return html`${all}${[...offered].map((id) => chip(id, nameOf(id), false))}
    <p class="ui-field-note">
      What is to print here, the menu says: in New Order, Admin Mode, edit a dish or a category and tick it under "Extra Printers".
    </p>`;
}

function advanceView({ id, advance }: Draft, set: (fields: Partial<Draft>) => void): TemplateResult {
  const row = (section: AdvanceSection) => {
    const { on, scale, bold, always } = advance[section];
    const change = (fields: object) =>
      set({ advance: { ...advance, [section]: { ...advance[section], ...fields } } });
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
