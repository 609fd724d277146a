import { html, nothing, type TemplateResult } from "lit-html";
import { editingSign } from "../../../ui/editing-signs";
import { sign } from "../../../ui/signs";
import { getState } from "../state";
import type { CardOnScreen } from "../tools";
import { isBusy, runOnce } from "./busy";
import { copyBox } from "./copies/copies";
import { isEdited } from "./forms/edited";
import { PARTS } from "./parts";
import { changeTextSize, setStandard, typeStandard, useStandard } from "./sizes";
import { stockButton } from "./stock-button";

/**
 * What can be done with a card, each with its button. The first ones stand on the card itself, the others behind its three
 * dots. A form or tool fills its entry.
 */

interface CardButton {
  /** The buttons are found by it from outside. */
  className: string;
  label: string | ((card: CardOnScreen) => string);
  title: string | ((card: CardOnScreen) => string);
  /** In place of the label. */
  sign?: TemplateResult;
  /** The label stands beside the sign where there is room. */
  hasWord?: boolean;
  /** Which cards have it. */
  isFor(card: CardOnScreen): boolean;
  /** Of a switch or a box to tick. */
  isOn?(card: CardOnScreen): boolean;
  /** As long as a promise runs, the button is busy. What fails is told with its message. */
  onTap(card: CardOnScreen): unknown;
}

export type CardButtonId =
  | "copy"
  | "smaller"
  | "larger"
  | "setStandard"
  | "typeStandard"
  | "useStandard"
  | "delete"
  | "edit"
  | "stock"
  | "photo";

const isCategory = ({ page }: CardOnScreen) => page === undefined;
const always = () => true;

export const CARD_BUTTONS: Record<CardButtonId, CardButton> = {
  copy: copyBox,
  smaller: {
    className: "card-font-dec-button",
    label: "A-",
    title: "Decrease category font size",
    isFor: isCategory,
    onTap: (card) => changeTextSize(card, -1),
  },
  larger: {
    className: "card-font-inc-button",
    label: "A+",
    title: "Increase category font size",
    isFor: isCategory,
    onTap: (card) => changeTextSize(card, 1),
  },
  setStandard: {
    className: "card-standard-set-button",
    label: "Set Std",
    title: (card) =>
      isCategory(card)
        ? "Set this category size as main menu standard"
        : "Set this card size as submenu standard",
    isFor: always,
    onTap: setStandard,
  },
  typeStandard: {
    className: "card-standard-manual-button",
    label: "Std %",
    title: "Set standard size manually (example: 20%*35%)",
    isFor: always,
    onTap: typeStandard,
  },
  useStandard: {
    className: "card-standard-apply-button",
    label: "Use Std",
    title: (card) =>
      isCategory(card)
        ? "Apply main menu standard size to this category"
        : "Apply submenu standard size to this card",
    isFor: always,
    onTap: useStandard,
  },
  delete: {
    className: "card-delete-button",
    label: "Delete",
    title: "Delete card",
    sign: sign("trash"),
    isFor: always,
    onTap: async (card) => (await PARTS.delete()).deleteCard(card),
  },
  edit: {
    className: "card-edit-button",
    label: "Edit",
    title: "Edit card",
    sign: sign("pencil"),
    isFor: always,
    isOn: ({ card: { id }, page }) => isEdited({ id, page, viewId: getState().viewId }),
    onTap: async (card) => (await PARTS.forms()).openEditCardPanel(card),
  },
  stock: stockButton,
  photo: {
    className: "card-upload-photo-button",
    label: "Upload Photo",
    title: "Upload photo from device",
    sign: editingSign("camera"),
    isFor: always,
    onTap: async (card) => (await PARTS.photo()).uploadCardPhoto(card),
  },
};

/** On the card itself. */
export const AT_HAND: readonly CardButtonId[] = ["edit", "stock"];
/** Behind the three dots, as they stand beside each other. */
export const OTHERS: readonly CardButtonId[] = [
  "smaller",
  "larger",
  "setStandard",
  "typeStandard",
  "useStandard",
  "delete",
  "edit",
  "stock",
  "photo",
];

export const buttonsFor = (card: CardOnScreen, ids: readonly CardButtonId[]) =>
  ids.filter((id) => CARD_BUTTONS[id].isFor(card));

/** All that can change on the buttons while the card stays the same. */
export const markOfButtons = (card: CardOnScreen) =>
  buttonsFor(card, ["copy", ...AT_HAND, "photo"])
    .map((id) => `${id}${CARD_BUTTONS[id].isOn?.(card)}${isBusy(keyOf(id, card))}`)
    .join();

const keyOf = (id: CardButtonId, { card, page }: CardOnScreen) => JSON.stringify([id, page, card.id]);

/** A photo is on its way to it. */
export const isUploading = (card: CardOnScreen) => isBusy(keyOf("photo", card));

/** As if the button were tapped; `work` takes the place of what it does. */
export const tapCardButton = (
  id: CardButtonId,
  card: CardOnScreen,
  work = () => CARD_BUTTONS[id].onTap(card),
) => runOnce(keyOf(id, card), work);

export function cardButton(id: CardButtonId, card: CardOnScreen, hasRoom = true): TemplateResult {
  const { className, label, title, sign, hasWord = sign === undefined, isOn } = CARD_BUTTONS[id];
  const [word = "", tip] = [label, title].map((text) => (typeof text === "string" ? text : text(card)));
  const on = isOn?.(card);
  const busy = isBusy(keyOf(id, card));
  return html`<button
    type="button"
    class=${on ? `${className} active` : className}
    title=${tip || nothing}
    aria-label=${hasWord ? word : tip || word}
    aria-pressed=${on === undefined ? nothing : String(on)}
    aria-busy=${busy ? "true" : nothing}
    @click=${() => tapCardButton(id, card)}
  >${busy && sign ? html`<span class="ui-spinner"></span>` : sign}${hasWord && (hasRoom || !sign) ? word : nothing}</button>`;
}
