/*
 * Provides the settings sections that change a whole menu: font, grid and, for menus without
 * cards, maintenance. menuTools reads the current values once and returns a function that draws
 * the sections from them, so typed text outlives a redraw. The buttons pass the typed texts to
 * applyFont or applyGrid, which check Admin Mode and the ranges, ask for confirmation and then
 * save.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { readNumber } from "../../../../base/money";
import { isCardView } from "../../../../services/menu/place";
import { button } from "../../../../ui/controls/button";
import { numberField, selectField } from "../../../../ui/controls/field";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { getStanding } from "../../layout/areas";
import { changeSteps } from "../../layout/arrange";
import { DEFAULT_STEPS } from "../../layout/geometry";
import { DEFAULT_FONT, readItemFont } from "../../menu/item-font";
import { getState } from "../../state";
import { tellIfFull } from "../arrange/full-areas";
import { tellSaving } from "../tell";
import { changeItemFont } from "./item-font";

/** What changes all cards of a menu at once: in the settings, as nobody does it often. */

interface Host {
  /**
   * Called on each input and at the start and end of a task, as the typed values and the busy mark
   * are plain variables that do not cause drawing by themselves.
   */
  redraw(): void;
  close(): void;
}

/**
 * The values are strings because the select field is compared with entered.weight, which is text
 * too; applyFont turns the choice into a number.
 */
const WEIGHTS = [
  { value: "400", label: "400 (Normal)" },
  { value: "500", label: "500 (Medium)" },
  { value: "600", label: "600 (SemiBold)" },
  { value: "700", label: "700 (Bold)" },
  { value: "800", label: "800 (ExtraBold)" },
  { value: "900", label: "900 (Black)" },
];

export function menuTools({ redraw, close }: Host): () => TemplateResult {
  const { width, height } = getStanding()?.steps ?? DEFAULT_STEPS;
  const font = readItemFont();
  // Held as text so that half-typed input stays as it is. Steps are fractions of the layout and
  // are shown as percentages with one decimal: 0.125 gives 125, then 12.5, and a third gives 333,
  // then 33.3.
  const entered = {
    size: String(font.size ?? DEFAULT_FONT.size),
    weight: String(font.weight ?? DEFAULT_FONT.weight),
    columns: String(Math.round(width * 1_000) / 10),
    rows: String(Math.round(height * 1_000) / 10),
  };
  // The name of the function at work, or an empty string when idle. Both buttons compare with it,
  // so applyFont and applyGrid need different names.
  let running = "";
  const field = (name: keyof typeof entered) => ({
    value: entered[name],
    onInput(value: string) {
      entered[name] = value;
      redraw();
    },
  });
  // Makes the tap handler for a task: it marks the task as running, waits for it with the values
  // entered by then, and clears the mark. The wait includes the confirmation dialog, so the button
  // is busy during the question as well.
  const run = (work: (values: typeof entered) => Promise<unknown>) => async () => {
    running = work.name;
    redraw();
    await work(entered);
    running = "";
    redraw();
  };
  const isRunning = (work: { name: string }) => running === work.name;

  return () => html`
    ${isCardView(getState().viewId) ? nothing : maintenance(close)}
    <section>
      <div>
        <h3>Menu Items Font Size</h3>
        <p>Change font size for all menu items at once.</p>
        <div class="menu-tool">
          ${numberField({ name: "globalFontSizeInput", label: "Font Size (px):", ...field("size") })}
          ${selectField({ name: "globalFontWeightInput", label: "Font Weight:", options: WEIGHTS, ...field("weight") })}
          ${button({ id: "applyGlobalFontSizeBtn", label: "Apply to All Items", busy: isRunning(applyFont), onTap: run(applyFont) })}
        </div>
        <p>This will update all existing items. New items will use this size/weight by default.</p>
      </div>
    </section>
    <section>
      <div>
        <h3>Grid Size (Columns/Rows)</h3>
        <p>Change the snap grid. Column width and row height are based on these percentages.</p>
        <p>Example: 20% means each column is 20% of the layout width.</p>
        <div class="menu-tool">
          ${numberField({ name: "m2ColPctInput", label: "Column width %:", placeholder: "12", ...field("columns") })}
          ${numberField({ name: "m2RowPctInput", label: "Row height %:", placeholder: "10", ...field("rows") })}
          ${button({ id: "applyM2GridStepBtn", label: "Apply Grid", busy: isRunning(applyGrid), onTap: run(applyGrid) })}
        </div>
        <p>Note: Making cells bigger can reduce capacity and may show an alert if items no longer fit.</p>
      </div>
    </section>`;
}

function maintenance(close: () => void): TemplateResult {
  // the settings of a screen without a shell are open to everybody
  const run = (tool: (typeof MAINTENANCE)[number]) =>
    getState().isAdminMode ? tool.run(close) : refuse("Enable Admin Mode first.");
  return html`<section id="m2MaintenanceSection">
    <div>
      <h3>Maintenance (m2)</h3>
      <p>Search any menu item and see its category and full path in the current view.</p>
      <p>Fix hidden items by resetting m2 quick-items behavior for this view (writes to Firebase).</p>
      <p>Only available for m2 views.</p>
    </div>
    ${MAINTENANCE.map((tool) => button({ ...tool, onTap: () => run(tool) }))}
  </section>`;
}

/** Each closes the settings first, when it shows something of its own. */
const MAINTENANCE: readonly {
  id: string;
  label: string;
  run: (close: () => void) => unknown;
}[] = [
  {
    id: "m2AdminItemSearchSettingsBtn",
    label: "Find Item (Category Lookup)",
    // The module is loaded before the settings close, so they stay in view while it loads and also
    // if loading fails.
    async run(close) {
      const { openFindItem } = await import("../find/find-item");
      close();
      openFindItem();
    },
  },
  {
    id: "fixHiddenItemsBtn",
    label: "Fix Hidden Items",
    async run(close) {
      const { fixHiddenItems } = await import("../import/repair");
      close();
      await fixHiddenItems();
    },
  },
];

function refuse(text: string): void {
  showToast(text, "error", { ttlMs: 4_200 });
}

async function applyFont({ size: typed, weight: chosen }: { size: string; weight: string }): Promise<void> {
  // whoever may change every card has said so by the PIN
  if (!getState().isAdminMode) return refuse("Please enable Admin Mode to change the font of all items.");
  // Number turns an empty or blank text into 0, so a cleared field means the default size, as does
  // a typed 0. Other input goes through readNumber.
  const size = Number(typed) === 0 ? DEFAULT_FONT.size : readNumber(typed);
  // Both limits are allowed: 8 and 72 pass, 7 and 73 are refused. The first test catches input
  // that gave no number.
  if (!size || size < 8 || size > 72) return refuse("Font size must be between 8 and 72 pixels.");
  const weight = Number(chosen);
  const message = `This will update font size to ${size}px and weight to ${weight} for ALL menu items. Continue?`;
  if (await askConfirm({ title: "Apply to All Items", message, confirmLabel: "Continue" }))
    await changeItemFont({ size, weight });
}

async function applyGrid({ columns, rows }: { columns: string; rows: string }): Promise<void> {
  if (!getState().isAdminMode) return refuse("Please enable Admin Mode to change grid size.");
  // The same rule as for the font: an empty field or 0 stands for the usual percentage, so
  // clearing both fields asks for 12 and 10, the numbers in the placeholders.
  const read = (typed: string, usual: number) => (Number(typed) === 0 ? usual : readNumber(typed));
  const [width, height] = [read(columns, 12), read(rows, 10)];
  // Allows 5 and 50 themselves. As a type guard it also rules out undefined, so the divisions
  // below work on numbers.
  const isStep = (percent: number | undefined): percent is number =>
    percent !== undefined && percent >= 5 && percent <= 50;
  if (!isStep(width) || !isStep(height)) return refuse("Column/Row % must be between 5 and 50.");
  const message = `Apply grid: Columns=${width}% Rows=${height}% ?`;
  if (!(await askConfirm({ title: "Apply Grid", message, confirmLabel: "Apply" }))) return;
  const about = { action: "save_view_layout", viewId: getState().viewId };
  // The fields hold percentages while the layout takes fractions: 12 becomes 0.12. The save is
  // started here and awaited at the end, so the check for full areas need not wait for it, while
  // the button stays busy until the save has ended.
  const saving = tellSaving(changeSteps({ width: width / 100, height: height / 100 }), { about });
  tellIfFull();
  await saving;
}
