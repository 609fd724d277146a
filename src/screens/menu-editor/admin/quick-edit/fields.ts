/*
 * Draws the small form on an open card and passes on what is typed in it. What is shown is the
 * card with its unsaved changes laid over it. Each field hands a patch to `changeOnSpot`, or to
 * `note` while the text is not fit for others yet, and leaving a text field calls `saveNow`. The
 * state of all this is kept in `unsaved`, under the card's spot, so a redraw loses nothing.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { textOf } from "../../../../base/text";
import { hasPart } from "../../../../services/menu/rules/cards/behavior";
import { type CardPatch, patchedForm } from "../../../../services/menu/rules/cards/save-card";
import {
  type CardForm,
  type ChosenBehavior,
  cardFormOf,
  opensSubmenu,
} from "../../../../services/menu/rules/editing/card-form";
import { typedIn } from "../../../../services/menu/rules/editing/item-form";
import type { MenuCard } from "../../../../services/menu/rules/menu-types";
import { MEASURES } from "../../../../services/menu/rules/quick/quick-tree";
import { sign } from "../../../../ui/signs";
import { getState } from "../../state";
import type { CardOnScreen } from "../../tools";
import { openCardContents } from "../card-tools";
import { targetPicker } from "./target-picker";
import { changeOnSpot, isSoldOut, note, type Spot, saveNow, statusOf, typedOf } from "./unsaved";
import "./quick-edit.css";

/** Fields on the open card itself. Each saves by itself, so there is no button for it. */
export function startQuickEdit(): void {
  // Without a page the card is a category, which gets an empty template. The view is read at each
  // drawing and becomes part of the spot, so changes stay with the view they were typed in.
  openCardContents.fill(({ card, page }: CardOnScreen) =>
    page === undefined ? html`` : fields(card as MenuCard, { viewId: getState().viewId, page, id: card.id }),
  );
}

/**
 * The keys are what a choice writes into the patch, and their order here is the order in the list.
 * The empty key stands for a card without a behavior of its own.
 */
const BEHAVIORS: Record<ChosenBehavior | "", string> = {
  "": "(default)",
  ADD_TO_CART: "Add to Cart",
  OPEN_SUBMENU: "Open Submenu",
  NEXT: "Next",
  CHOICE: "Choice",
  OPTIONAL: "Optional",
  OPTIONAL_WITH_LEVEL: "Optional+Level",
  NOTE: "Note",
};

/**
 * Keeps just the names of fields that hold text, so `text` cannot be called for `levels` or
 * `isDefault`. The `-?` keeps undefined from slipping into the union through optional fields.
 */
type TextName = {
  [Name in keyof CardForm]-?: CardForm[Name] extends string | undefined ? Name : never;
}[keyof CardForm];

function fields(card: MenuCard, spot: Spot): TemplateResult {
  // Typed values win over the card's, so news that redraws the card does not wipe a field that is
  // being filled in.
  const form = patchedForm(cardFormOf(card, "card"), typedOf(spot));
  const change = (patch: CardPatch) => changeOnSpot(spot, patch);
  const leave = () => saveNow(spot);
  /**
   * A half-typed name would lead nowhere, and without a price tills sell for nothing: what others go by waits until its field
   * is left.
   */
  const text = (label: string, name: TextName, placeholder = "", type = "text") => {
    // A choice key waits on every card, a title only while the card is sold out.
    const isName = name === "choiceKey" || (name === "title" && isSoldOut(spot));
    const wordIn = ({ target }: Event) => (target as HTMLInputElement).value;
    // A price waits only while it is blank. Going from 5 to 12 by way of an empty field, "" is
    // noted, then "1" and "12" are changes at once.
    const waits = (event: Event) => isName || (name === "price" && wordIn(event).trim() === "");
    const patch = (event: Event) => typedIn(form, name, wordIn(event));
    // `live` compares with what the field holds now and not with what was drawn last, so text that
    // the person has altered is still set right. On `change` a waiting value first becomes a real
    // change and is then saved; the other way round `saveNow` would run without it. `blur` also
    // saves when no `change` was fired.
    return html`<label class="qe-${name}"
      ><span>${label}</span
      ><input
        type=${type}
        class=${type === "decimal" ? "ui-number" : nothing}
        inputmode=${type === "decimal" ? "decimal" : nothing}
        autocomplete="off"
        placeholder=${placeholder || nothing}
        .value=${live(form[name] ?? "")}
        @input=${(event: Event) => (waits(event) ? note : changeOnSpot)(spot, patch(event))}
        @change=${(event: Event) => {
          if (waits(event)) change(patch(event));
          leave();
        }}
        @blur=${leave}
    /></label>`;
  };
  // A choice is whole at once, so it goes to `onChoose` without any waiting and without a call to
  // `leave`.
  const select = (
    label: string,
    value: string,
    options: Record<string, string>,
    onChoose: (value: string) => void,
  ) =>
    html`<label
      ><span>${label}</span
      ><span class="ui-input"
        ><select @change=${(event: Event) => onChoose((event.target as HTMLSelectElement).value)}>
          ${Object.entries(options).map(([id, word]) => html`<option value=${id} .selected=${live(id === value)}>${word}</option>`)}
        </select>
        ${sign("down")}</span
      ></label
    >`;
  const tick = (
    label: string,
    hint: string,
    checked: boolean,
    onChange: (isOn: boolean) => void,
  ) => html`<label
    class="ui-check"
    ><span>${label}</span
    ><input type="checkbox" class="ui-tick" .checked=${live(checked)} @change=${(event: Event) => onChange((event.target as HTMLInputElement).checked)} />
    <small>${hint}</small></label
  >`;
  // without one a card opens what it leads to, or waits for the page's next step
  const behavior = typedOf(spot).behavior ?? textOf(card.behavior).toUpperCase();
  // A behavior that was typed wins even when it is "", the default, because `??` passes over only
  // undefined. The card's own is put in capitals first, so "note" counts as NOTE.
  const isNote = behavior === "NOTE";
  const { kind, text: says } = statusOf(spot);
  // The behavior decides which fields are drawn, so choosing another one changes the form at the
  // next drawing. "Req" is ticked for any smallest number above 0: a card with 2 shows it ticked,
  // and unticking and ticking it again leaves 1.
  return html`<div class="card-quick-edit" dir="ltr">
    ${text("Title", "title")}
    ${select("Behav", behavior, BEHAVIORS, (value) => change({ behavior: value as CardForm["behavior"] }))}
    ${isNote ? nothing : text("$", "price", "Price", "decimal")} ${text("Desc", "description")}
    ${
      // a note has none of these
      isNote
        ? nothing
        : html`${text("URL", "imageUrl", "https://…")} ${text("Prep", "prep", "6 wings, 1 fries")}
            ${text("Kitch", "printToKitchen", "kitchen short name")}`
    }
    <div class="qe-row">
      ${text("TtlClr", "titleColor", "", "color")} ${text("BgClr", "backgroundColor", "", "color")}
      ${text("Scale%", "receiptFontScale", "", "decimal")}
    </div>
    ${
      hasPart(behavior, "step")
        ? select(
            "Next",
            form.nextAction,
            { OPEN_SUBMENU: "Open Submenu", ADD_TO_CART: "Add to Cart" },
            (value) => change({ nextAction: value as CardForm["nextAction"] }),
          )
        : nothing
    }
    ${
      opensSubmenu(form, "card")
        ? html`<div class="qe-label"><span>Target</span>${targetPicker({ viewId: spot.viewId, target: form.target, newSubmenu: form.newSubmenu, choose: change, leave })}</div>`
        : nothing
    }
    ${hasPart(behavior, "step") ? text("Depends", "dependsOn", "size, drink") : nothing}
    ${
      hasPart(behavior, "options")
        ? html`${text("Key", "choiceKey", "e.g. size")}
          ${tick("Req", "required", Number(form.minNumber) > 0, (isOn) => change({ minNumber: isOn ? "1" : "0" }))}`
        : nothing
    }
    ${
      hasPart(behavior, "extra")
        ? html`${tick("Def", "default selected", form.isDefault, (isDefault) => change({ isDefault }))}
          ${text("OffLbl", "defaultOffLabel", "e.g. No cheese")}`
        : nothing
    }
    ${hasPart(behavior, "levels") ? levels() : nothing}
    <p class="qe-saving ${kind === "pending" ? "" : `qe-${kind}`}" role="status">${says}</p>
  </div>`;

  // Stands after the return and can still be called above it, since function declarations are
  // hoisted. It needs `form`, `change` and `leave` from around it.
  function levels() {
    const typed = typedOf(spot).levels ?? {};
    // What was typed is taken even when empty, so a cleared field stays clear. Only without typed
    // text does an empty level fall back to the usual: with a card price of 3, a level without a
    // price shows 3. That is just shown and becomes a change once somebody types. Nothing waits
    // here as it does in `text`: each letter is a change.
    const input = (name: keyof CardForm["levels"], placeholder: string, usual: string) => html`<input
      type="text"
      class=${name.startsWith("price") ? "ui-number" : ""}
      inputmode=${name.startsWith("price") ? "decimal" : nothing}
      autocomplete="off"
      placeholder=${placeholder}
      aria-label=${placeholder}
      .value=${live(typed[name] ?? (form.levels[name] || usual))}
      @input=${(event: Event) => change({ levels: { [name]: (event.target as HTMLInputElement).value } })}
      @change=${leave}
      @blur=${leave}
    />`;
    // Counted from 1 for people: the first measure reads "Default L1", while the value chosen is
    // its id.
    const words = Object.fromEntries(MEASURES.map(([id], at) => [id, `Default L${at + 1}`]));
    // Each measure gives two fields: its id names the one for the word, `priced` the one for the
    // price.
    return html`${MEASURES.map(
      ([id, priced, word], at) =>
        html`<div class="qe-label"><span>L${at + 1}</span>${input(id, word, word)}${input(priced, "$", form.price || "0")}</div>`,
    )}
    ${select("DefLvl", form.defaultLevel, words, (value) => change({ defaultLevel: value as CardForm["defaultLevel"] }))}`;
  }
}
