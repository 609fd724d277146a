/*
 * Turns a CardForm into lit-html templates, and sends what is typed or ticked back as patches
 * through `set`. The kind of card and its behavior decide which groups of fields are drawn;
 * hasPart and opensSubmenu answer that for the behavior and the target. Most text fields get their
 * value, error and handler from one helper, which goes by the field's name in the form. No state
 * is held here, so a field changes for good only when the caller takes the patch and draws again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { readNumber } from "../../../../base/money";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { numberField, selectField, textArea, textField } from "../../../../ui/controls/field";
import { hasPart } from "../../rules/cards/behavior";
import { suggestedImage } from "../../rules/cards/save-card";
import type { NewSubmenu } from "../../rules/cards/targets";
import {
  type CardErrors,
  type CardForm,
  type CardKind,
  type ChosenBehavior,
  NEW_SUBMENU,
  opensSubmenu,
} from "../../rules/editing/card-form";
import { newRow } from "../../rules/editing/group-form";
import { typedIn } from "../../rules/editing/item-form";
import type { CardBehavior } from "../../rules/menu-types";
import { MEASURES } from "../../rules/quick/quick-tree";
import { type KitchenTools, optionRow } from "./option-row";
import "./card-form.css";

/** What somebody says of a card: only what its kind needs is asked. The screen keeps the form and draws again. */

interface CardFields {
  /**
   * Fields that are not drawn keep their values here: changing the behavior does not clear what
   * was typed for the former one.
   */
  form: CardForm;
  /**
   * For a kind other than "card" the behavior and look fields are left out, and the target is
   * asked directly.
   */
  kind: CardKind;
  /**
   * Keyed by the form's field names, with two additions: "options" for the list of options as a
   * whole, and "price:" plus a row's id for the price of one option.
   */
  errors: CardErrors;
  /** The submenus that it can open. */
  targets: readonly { value: string; label: string }[];
  /** One that it can get. */
  newSubmenu: NewSubmenu;
  /**
   * A patch holds whole values. A change in one option sends the full list of rows, and a change
   * in one level sends the full levels object, so laying the patch over the top level of the form
   * is enough.
   */
  set(patch: Partial<CardForm>): void;
  /** Below the picture's address. */
  picture?: unknown;
  /** Asks for the kitchen's printers that get it, too. */
  printers(chosen: readonly string[], onChange: (chosen: string[]) => void): TemplateResult;
  /** For a screen that also has the kitchen's second language and printers. */
  kitchen?: KitchenTools | undefined;
}

/**
 * The order here is the order in the select. The Record type makes a behavior without a label a
 * compile error.
 */
const BEHAVIORS: Record<ChosenBehavior, string> = {
  ADD_TO_CART: "Add to Cart",
  OPEN_SUBMENU: "Open Submenu",
  NEXT: "Next (Open Submenu / Add to Cart)",
  CHOICE: "Choice (Requirement)",
  OPTIONAL: "Optional (Toggle Add-on)",
  OPTIONAL_WITH_LEVEL: "Optional with Level",
  NOTE: "Note (Text Only)",
};
const BEHAVIOR_OPTIONS = Object.entries(BEHAVIORS).map(([value, label]) => ({ value, label }));

/**
 * The names of the form's fields that hold a string. A boolean such as usesImage or a list such as
 * rows becomes never and drops out of the union, and -? keeps undefined from slipping in through
 * optional fields.
 */
type TextName = {
  [Name in keyof CardForm]-?: CardForm[Name] extends string ? Name : never;
}[keyof CardForm];

export function cardFormFields(fields: CardFields): TemplateResult {
  const { form, kind } = fields;
  const isCard = kind === "card";
  // The behavior counts for a card alone: another kind still gets its price and image, even with
  // "NOTE" left in its form.
  const isNote = isCard && form.behavior === "NOTE";
  return html`<div class="card-form">
    <div class="card-pair card-name">
      ${textField({ ...text(fields, "title"), name: "addTitle", label: "Title", placeholder: "Card title" })}
      ${
        isNote
          ? nothing
          : numberField({
              ...text(fields, "price"),
              name: "addPrice",
              label: "Price",
              placeholder: "0",
              ...(!isCard && { hint: "Shown only. Guests pay the prices of the dishes." }),
            })
      }
    </div>
    ${textArea({
      ...text(fields, "description"),
      name: "addDescription",
      label: "Description (optional)",
      placeholder: "Description",
    })}
    ${isNote ? nothing : html`<hr />${imageFields(fields)}`}
    <hr />
    ${isCard ? behaviorFields(fields) : targetFields(fields)}
    ${isCard ? html`<hr />${lookFields(fields)}` : nothing}
  </div>`;
}

/**
 * An address of undefined and an empty one look the same in the field, with the suggestion for the
 * title as placeholder. They differ in the form: clearing the field gives "", and ticking the box
 * again turns that "" into undefined. The patch has to name imageUrl for this, as leaving it out
 * would keep the "". An address that was typed survives unticking and ticking.
 */
function imageFields({ form, errors, set, picture }: CardFields) {
  const { imageUrl, usesImage, title } = form;
  return html`${textField({
    name: "addImage",
    label: "Image URL (optional)",
    placeholder: suggestedImage(title),
    value: imageUrl ?? "",
    error: errors.imageUrl,
    disabled: !usesImage,
    onInput: (imageUrl) => set({ imageUrl }),
  })}
  ${picture ?? nothing}
  ${checkBox({
    id: "addUseImage",
    label: "Use Image",
    checked: usesImage,
    // an empty address follows the title again
    onChange: (usesImage) => set({ usesImage, ...(usesImage && !imageUrl && { imageUrl: undefined }) }),
  })}`;
}

function behaviorFields(fields: CardFields) {
  const { form, set } = fields;
  const { behavior } = form;
  const choose = selectField({
    name: "addBehavior",
    label: "Behavior:",
    value: behavior,
    options: BEHAVIOR_OPTIONS,
    // A choice starts with one empty row to fill in. Rows from an earlier visit to such a behavior
    // are kept, so switching away and back loses nothing.
    onInput(value) {
      const isNewChoice = hasPart(value, "options") && form.rows.length === 0;
      set({ behavior: value as CardBehavior, ...(isNewChoice && { rows: [newRow()] }) });
    },
  });
  // The parts are asked for one by one, so a behavior with several of them gets several groups.
  // One with a step leaves this branch and gets the next action and the choice keys it depends on
  // instead.
  if (!hasPart(behavior, "step")) {
    return html`<div class="card-pair">${choose} ${targetFields(fields)}</div>
      ${hasPart(behavior, "extra") ? extraFields(fields) : nothing} ${hasPart(behavior, "options") ? choiceFields(fields) : nothing}
      ${hasPart(behavior, "levels") ? levelFields(fields) : nothing}`;
  }
  const nextAction = selectField({
    name: "addNextAction",
    label: "Next Action:",
    value: form.nextAction,
    options: [
      { value: "OPEN_SUBMENU", label: "Open Submenu" },
      { value: "ADD_TO_CART", label: "Add to Cart" },
    ],
    // The cast holds because the select offers just these two values.
    onInput: (value) => set({ nextAction: value as CardForm["nextAction"] }),
  });
  return html`<div class="card-pair">${choose} ${nextAction}</div>
    <div class="card-pair">${targetFields(fields)}</div>
    ${textField({
      ...text(fields, "dependsOn"),
      name: "addDependsOnChoiceKeys",
      label: "Depends On Choice Keys (comma-separated):",
      placeholder: "e.g. size, drink",
      hint: "Enter choice keys that must be selected before this NEXT card is enabled",
    })}`;
}

/**
 * To be spread before a control's own properties, since later ones win: the target's select
 * replaces this onInput with its own. The value and the error share one name, so an error has to
 * be filed under the field it belongs to.
 */
const text = ({ form, errors, set }: CardFields, name: TextName) => ({
  value: form[name],
  error: errors[name],
  onInput: (value: string) => set(typedIn(form, name, value)),
});

/**
 * The text for the unticked state makes sense only for an extra that starts ticked. Unticking the
 * default hides that field but leaves its text in the form.
 */
function extraFields(fields: CardFields) {
  const { form, set } = fields;
  return html`${checkBox({
    id: "optionalDefaultInput",
    label: "Selected by default when submenu opens",
    checked: form.isDefault,
    onChange: (isDefault) => set({ isDefault }),
  })}
  ${
    form.isDefault
      ? textField({
          ...text(fields, "defaultOffLabel"),
          name: "optionalDefaultOffLabelInput",
          label: "When unchecked text (optional):",
          placeholder: "e.g. No cheese",
          hint: "Shown in order details when this default option is unchecked by the customer.",
        })
      : nothing
  }`;
}

function targetFields(fields: CardFields) {
  const { form, kind, targets, set } = fields;
  // Choosing NEW_SUBMENU fills in the proposed name, and choosing an existing submenu empties it,
  // so a name typed before is dropped. With "Soups" proposed, clearing the name field still shows
  // "Soups" as its placeholder.
  const { proposed, usedBy } = fields.newSubmenu;
  if (!opensSubmenu(form, kind)) return nothing;
  return html`${selectField({
    ...text(fields, "target"),
    name: "addTargetSubmenu",
    label: "Target Submenu:",
    options: targets,
    onInput: (target) => set({ target, newSubmenu: target === NEW_SUBMENU ? proposed : "" }),
  })}
  ${
    form.target === NEW_SUBMENU
      ? textField({
          ...text(fields, "newSubmenu"),
          name: "addTargetSubmenuNew",
          label: "New Submenu Name:",
          // what it is called when nothing is typed
          placeholder: proposed || "Enter submenu name",
          ...(usedBy && { hint: `Opens the page that ${usedBy} uses, too.` }),
        })
      : nothing
  }`;
}

/**
 * Rows are keyed by id, so removing one in the middle leaves the inputs of the others in place. At
 * most one row is the default: choosing b clears a, and choosing b again leaves none. After "+ Add
 * Option" the last row gets the focus at once, so `set` has to have drawn by the time it returns;
 * otherwise the focus lands on the row before.
 */
function choiceFields(fields: CardFields) {
  const { form, errors, set, kitchen } = fields;
  // Forbidding multiples sets maxQuantity to "1" and locks its field. Allowing them again unlocks
  // it, still at "1".
  const { rows, minNumber, allowMultiple, maxQuantity } = form;
  // Required has no field of its own; it is read from the minimum. An empty or unreadable minimum
  // counts as 0, so the box is off. With "3" it is on; unticking writes "0", and ticking again
  // writes "1", as the 3 is not remembered.
  const least = Math.max(0, readNumber(minNumber) ?? 0);
  return html`${textField({
    ...text(fields, "choiceKey"),
    name: "choiceKeyInput",
    label: "Choice Key:",
    placeholder: "e.g. size, drink",
  })}
  ${checkBox({
    id: "choiceRequiredInput",
    label: "Required:",
    checked: least > 0,
    onChange: (isRequired) => set({ minNumber: isRequired ? String(Math.max(1, least)) : "0" }),
  })}
  <section id="choiceOptionsContainer" class="card-options">
    <h3>Choice Options (label, price, default):</h3>
    ${repeat(
      rows,
      ({ id }) => id,
      (row) =>
        optionRow(row, {
          error: errors[`price:${row.id}`],
          kitchen,
          set: (patch) =>
            set({ rows: rows.map((other) => (other.id === row.id ? { ...other, ...patch } : other)) }),
          choose: () =>
            set({
              rows: rows.map((other) => ({ ...other, isDefault: other.id === row.id && !row.isDefault })),
            }),
          remove: () => set({ rows: rows.filter((other) => other.id !== row.id) }),
        }),
    )}
    ${errors.options ? html`<p class="ui-field-note ui-field-error">${errors.options}</p>` : nothing}
    ${button({
      id: "choiceAddOptionBtn",
      label: "+ Add Option",
      onTap() {
        set({ rows: [...rows, newRow()] });
        document.querySelector<HTMLElement>(".choice-option-row:last-of-type input")?.focus();
      },
    })}
  </section>
  <h3>Choice Rules</h3>
  ${numberField({ ...text(fields, "minNumber"), name: "choiceMinNumberInput", label: "Minimum number" })}
  ${numberField({
    ...text(fields, "maxOptions"),
    name: "choiceMaxOptionsInput",
    label: "Max different options (0 = unlimited)",
  })}
  ${checkBox({
    id: "choiceAllowMultiInput",
    label: "Allow multiple of same option",
    checked: allowMultiple,
    onChange: (allowMultiple) => set({ allowMultiple, ...(!allowMultiple && { maxQuantity: "1" }) }),
  })}
  ${numberField({
    name: "choiceMaxQtyInput",
    label: "Max quantity per option",
    value: maxQuantity,
    disabled: !allowMultiple,
    onInput: (maxQuantity) => set({ maxQuantity }),
  })}`;
}

function levelFields({ form, errors, set }: CardFields) {
  const { levels, defaultLevel } = form;
  // The id is put together from the field's name: "price2" becomes "level2Price", and another name
  // ending in 2 becomes "level2Label". The pattern takes a single digit off the end. live compares
  // with what the input really shows, so the form's value is put back even when it has not changed
  // since the last drawing.
  const input = (name: keyof CardForm["levels"], placeholder: string) => html`<input
    id=${name.replace(/(\w+)(\d)/, (_, kind, at) => `level${at}${kind === "price" ? "Price" : "Label"}`)}
    type="text"
    class=${name.startsWith("price") ? "ui-input-number ui-number" : ""}
    inputmode=${name.startsWith("price") ? "decimal" : nothing}
    autocomplete="off"
    placeholder=${placeholder}
    aria-label=${placeholder}
    aria-invalid=${errors[name] ? "true" : nothing}
    .value=${live(levels[name])}
    @input=${(event: Event) => set({ levels: { ...levels, [name]: (event.target as HTMLInputElement).value } })}
  />`;
  // Levels are numbered by their position in MEASURES, while the default is stored as the
  // measure's id. Reordering MEASURES would therefore change the numbers on screen but not which
  // measure a saved default means.
  return html`<section class="card-options">
    <h3>Levels (for Optional with Level):</h3>
    ${MEASURES.map(
      ([id, priced, word], at) => html`<div class="card-level" role="group" aria-label="Level ${at + 1}">
        <span>Level ${at + 1}:</span>
        <div class="ui-input">${input(id, `Label (e.g. ${word})`)}</div>
        <div class="ui-input">${input(priced, "Price")}</div>
        ${errors[priced] ? html`<p class="ui-field-note ui-field-error">${errors[priced]}</p>` : nothing}
      </div>`,
    )}
  </section>
  ${selectField({
    name: "levelDefault",
    label: "Default:",
    value: defaultLevel,
    options: MEASURES.map(([value], at) => ({ value, label: `Level ${at + 1}` })),
    onInput: (value) => set({ defaultLevel: value as CardForm["defaultLevel"] }),
  })}`;
}

function lookFields(fields: CardFields) {
  const { form, set, printers, kitchen } = fields;
  // A colour goes straight into the form under the given name, without typedIn. The input event
  // also fires while the picker is still open, so one choice can send many patches.
  const colour = (
    name: "titleColor" | "backgroundColor",
    id: string,
    label: string,
  ) => html`<div class="ui-field">
    <label for=${id}>${label}</label>
    <div class="ui-input"><input id=${id} type="color" .value=${live(form[name])} @input=${(event: Event) => set({ [name]: (event.target as HTMLInputElement).value })} /></div>
  </div>`;
  // A note has no texts for the kitchen and no printers. For the others the printers are asked
  // with or without `kitchen`, which adds the second language and changes the example for prep.
  const kitchenTexts =
    form.behavior === "NOTE"
      ? nothing
      : html`${textField({
          ...text(fields, "printToKitchen"),
          name: "addPrintToKitchen",
          label: "Print to Kitchen (optional):",
          placeholder: "Short name for kitchen",
        })}
        ${
          kitchen
            ? textField({
                ...text(fields, "printToKitchenSecondLanguage"),
                name: "addPrintToKitchenSecondLanguage",
                label: "Print to Kitchen (second language, print only):",
                placeholder: "Short name for kitchen (second language)",
              })
            : nothing
        }
        ${textField({
          ...text(fields, "prep"),
          name: "addPrep",
          label: "Prep (optional):",
          placeholder: kitchen ? "e.g. wing, spicy, extra" : "e.g. 6 wings, 1 fries (comma separated)",
        })}
        ${printers(form.routes, (routes) => set({ routes }))}`;
  // Colours and the receipt's font scale are drawn for a note as well.
  return html`${kitchenTexts}
    <div class="card-pair">
      ${colour("titleColor", "addTitleColor", "Title Color:")}
      ${colour("backgroundColor", "addBackgroundColor", "Background Color:")}
    </div>
    ${numberField({
      ...text(fields, "receiptFontScale"),
      name: "addReceiptFontScale",
      label: "Receipt Font Scale (%):",
    })}`;
}
