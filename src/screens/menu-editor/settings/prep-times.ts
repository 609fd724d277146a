/*
 * Draws and saves the kitchen's prep times: the default minutes, the switch for automatic times
 * and the rules by orders in progress. Stored settings are read into valid numbers and then turned
 * to text for the fields. Edits go to form.type, and valuesOf gives drawing and saving the same
 * combined values. A save checks that text, reads it back into numbers and passes them with the
 * earlier settings to changedFields.
 */
import { html, type TemplateResult } from "lit-html";
import { readNumber } from "../../../base/money";
import { type BranchSettings, changeBranchSettings } from "../../../services/cloud/branch-settings";
import { rowsNote } from "../../../ui/content/rows";
import { button } from "../../../ui/controls/button";
import { checkBox } from "../../../ui/controls/choices";
import { numberField } from "../../../ui/controls/field";
import { changedFields, createForm } from "./form";
import { nextPrepRule, readPrepRule, readPrepRules, readUsualPrep, USUAL_RULES } from "./prep-rules";
import type { OpenSection } from "./section";
import "./prep-times.css";

/** A rule as it stands in its fields. */
interface Row {
  minInProgress: string;
  /**
   * Empty for a range without an upper end: rowOf writes null this way, and readPrepRule turns it
   * back into null.
   */
  maxInProgress: string;
  prepMinutes: string;
}

interface Values {
  minutes: string;
  isAutomatic: boolean;
  rows: readonly Row[];
}

/** What the kitchen promises, by how much it has to do. */
export const prepTimesSection: OpenSection = ({ branch, stored, redraw }) => {
  const form = createForm<Values>(redraw);

  // Where no stored rule can be read, the rows of USUAL_RULES stand in the fields, and a save then
  // writes them like typed ones.
  const valuesOf = (settings: BranchSettings): Values => {
    const rules = readPrepRules(settings.kitchenAutoPrepRules);
    return form.values({
      minutes: String(readUsualPrep(settings.defaultPrepMinutes)),
      isAutomatic: settings.kitchenAutoPrepEnabled === true,
      rows: (rules.length > 0 ? rules : USUAL_RULES).map(rowOf),
    });
  };

  const save = () =>
    form.save({
      name: "The kitchen prep settings",
      done: "✅ Kitchen prep settings saved.",
      failed: "❌ Failed to save kitchen prep settings: ",
      async write() {
        // Present because content draws the save button only once the settings are read. It is
        // taken once, so that the values and the comparison in changedFields start from the same
        // settings.
        const before = stored()!;
        const { minutes, isAutomatic, rows } = valuesOf(before);
        // What is no number counts as 0 and is refused below. "7.9" is saved as 7, while "0.5"
        // becomes 0 and is refused as well.
        const usual = Math.floor(readNumber(minutes) ?? 0);
        if (usual < 1) throw new Error("Default prep time must be at least 1 minute.");
        // This has to come before readPrepRules, which drops such rows without a word: somebody's
        // half-filled rule would vanish on saving. An upper end that is neither empty nor a number
        // is caught here, too.
        const unclear = rows.findIndex((row) => !readPrepRule(row));
        if (unclear >= 0)
          throw new Error(`Rule ${unclear + 1} needs its least number of orders and its minutes.`);
        // Rules are saved sorted and put right, so a row from 30 to 25 is stored as 30 to 30.
        // Removing all rows stores the usual rules, not an empty list.
        const wanted = {
          defaultPrepMinutes: usual,
          kitchenAutoPrepEnabled: isAutomatic,
          kitchenAutoPrepRules: rows.length > 0 ? readPrepRules(rows) : USUAL_RULES,
        };
        // without the cloud nothing changes: days later it would undo what somebody else has set since
        await changeBranchSettings(branch, () => changedFields(before, wanted));
      },
    });

  const rulesList = (values: Values): TemplateResult => {
    const { rows } = values;
    /** On a slow machine somebody is in the next field before this one is drawn. */
    const typed = () => form.values(values);
    // form.type gets the whole list, so it must be built from the rows as typed by now. Built from
    // the drawn ones, it would lose what was entered in another field since the last drawing.
    const change = (at: number, patch: Partial<Row>) =>
      form.type({ rows: typed().rows.map((row, index) => (index === at ? { ...row, ...patch } : row)) });
    // Rows have no id and are known by their place alone. The value is bound as a property because
    // the attribute would set only the default, which an input no longer shows once somebody has
    // typed in it.
    const cell = (
      at: number,
      field: keyof Row,
      label: string,
      placeholder: string,
    ) => html`<div class="ui-input">
      <input
        class="ui-input-number ui-number"
        inputmode="numeric"
        aria-label="Rule ${at + 1}: ${label}"
        placeholder=${placeholder}
        .value=${rows[at]![field]}
        @input=${(event: Event) => change(at, { [field]: (event.target as HTMLInputElement).value })}
      />
    </div>`;
    // Incomplete rows are ignored when the next range is worked out, but they stay in the list.
    // With 0 to 10 and 11 to 20 and a default of "12", the new row starts at 21, has no end and
    // takes 12 minutes.
    const add = () => {
      const { rows, minutes } = typed();
      form.type({ rows: [...rows, rowOf(nextPrepRule(readPrepRules(rows), minutes))] });
    };
    return html`<fieldset id="kitchenAutoPrepRulesList" class="prep-rules">
      <legend>Auto Rules (IN PROGRESS → Prep Minutes)</legend>
      <p class="setting-note">Example: 0-10 → 12m, 11-20 → 15m, 21+ → custom.</p>
      <div class="prep-heads" aria-hidden="true"><span>From orders</span><span>To orders</span><span>Minutes</span></div>
      ${rows.map(
        (_, at) => html`<div class="kitchen-auto-prep-rule-row">
          ${cell(at, "minInProgress", "from so many orders", "Min IN_PROGRESS")}
          ${cell(at, "maxInProgress", "to so many orders", "Max (blank = no max)")}
          ${cell(at, "prepMinutes", "minutes", "Prep minutes")}
          ${button({
            label: `Remove rule ${at + 1}`,
            sign: "cross",
            shape: "bare",
            look: "quiet",
            onTap: () => form.type({ rows: typed().rows.filter((_, index) => index !== at) }),
          })}
        </div>`,
      )}
      ${button({ id: "addKitchenAutoPrepRuleBtn", label: "+ Add Rule", look: "soft", onTap: add })}
    </fieldset>`;
  };

  return {
    content: () => {
      const settings = stored();
      if (!settings) return rowsNote({ state: "loading" }, "")!;
      const values = valuesOf(settings);
      return html`<div class="setting-body prep-times">
        <div>
          ${numberField({
            label: "Default Prep Time (minutes):",
            name: "kitchenDefaultPrepTimeInput",
            value: values.minutes,
            onInput: (minutes) => form.type({ minutes }),
          })}
          ${checkBox({
            id: "kitchenAutoPrepEnabledToggle",
            label: "Enable Auto Prep Time",
            checked: values.isAutomatic,
            onChange: (isAutomatic) => form.type({ isAutomatic }),
          })}
          ${form.actions({
            id: "saveKitchenPrepSettingsBtn",
            statusId: "kitchenPrepSettingsStatus",
            label: "Save Kitchen Prep Settings",
            look: "main",
            large: true,
            onTap: () => void save(),
          })}
        </div>
        ${rulesList(values)}
      </div>`;
    },
  };
};

/**
 * A missing end needs its own case, since String(null) would put the word "null" into the field.
 */
function rowOf({ minInProgress, maxInProgress, prepMinutes }: (typeof USUAL_RULES)[number]): Row {
  return {
    minInProgress: String(minInProgress),
    maxInProgress: maxInProgress === null ? "" : String(maxInProgress),
    prepMinutes: String(prepMinutes),
  };
}
