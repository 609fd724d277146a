import { html, nothing, type TemplateResult } from "lit-html";
import { moneyText, toCents } from "../../../base/money";
import { sign } from "../../../ui/signs";
import type { CardPosition } from "../rules/menu-types";
import { type CardSections, sharesOf } from "../rules/places/card-shares";
import { lineLength } from "./line-length";
import "./photo-card.css";

/** What stands on a card of a menu that was laid out by hand. */
export interface PhotoFace {
  id: string;
  look: "dish" | "choice" | "extra" | "step" | "note";
  title: string;
  description: string;
  imageUrl: string;
  price: number;
  position: CardPosition;
  /** Pixels, on the screen that the page is drawn for. */
  textSize: number;
  /** Of the title, beside the usual 1. */
  textScale: number;
  colour?: string | undefined;
  titleColour?: string | undefined;
  isChosen?: boolean;
  isSoldOut?: boolean;
  /** What is still to be chosen: on the choice itself how much, on a step of what. */
  toDo?: string | undefined;
  options?: readonly PhotoOption[];
  /** Stand over the picture while the extra is chosen. */
  levels?: readonly { id: string; word: string; price: number; isChosen: boolean }[];
  canHaveLevels?: boolean;
}

export interface PhotoOption {
  id: string;
  label: string;
  price: number;
  count: number;
  /** It can be had several times, so it has a − and says how many. */
  repeats: boolean;
  isSoldOut: boolean;
}

/** `tools` stand over the card. */
export function photoCard(face: PhotoFace, tools: unknown = nothing): TemplateResult {
  const { id, look, position, isChosen = false, isSoldOut = false, toDo } = face;
  const { left, top, right, bottom } = position;
  const states = [
    isChosen && "photo-chosen",
    isSoldOut && "card-out-of-stock",
    toDo && "photo-to-do",
    look === "step" && toDo && "card-disabled",
  ];
  return html`<div
    role=${look === "choice" || look === "note" ? "group" : "button"}
    tabindex=${look === "choice" || look === "note" ? nothing : "0"}
    class=${["photo-card", `photo-${look}`, ...states].filter(Boolean).join(" ")}
    style="left:${left}%;top:${top}%;right:${right}%;bottom:${bottom}%${styleOf(face)}"
    data-card-id=${id}
    aria-disabled=${isSoldOut || (look === "step" && toDo) ? "true" : nothing}
    aria-pressed=${isChosen ? "true" : nothing}
  >
    ${look === "choice" ? choiceFace(face) : look === "step" ? stepFace(face) : dishFace(face)}
    ${isChosen ? html`<span class="photo-mark">${sign("check")}</span>` : nothing}
    ${isSoldOut ? html`<span class="photo-sold-out">Out of stock</span>` : nothing}${tools}
  </div>`;
}

function dishFace(face: PhotoFace) {
  const { title, description, price, imageUrl, levels = [], look } = face;
  const isPriced = (price > 0 && description === "") || imageUrl !== "";
  return html`${imageUrl ? picture(imageUrl) : nothing}${
    title
      ? html`<b class="photo-title ${isPriced ? "photo-title-priced" : ""}" dir="auto"><span>${title}</span></b>`
      : nothing
  }${description ? html`<span class="photo-description" dir="auto">${description}</span>` : nothing}${
    price > 0 && look !== "note"
      ? html`<span class="photo-price ui-number">${moneyText(toCents(price))}</span>`
      : nothing
  }${levels.length > 0 ? levelButtons(levels) : nothing}`;
}

/** Its place is there before it is loaded, and goes to the name when it cannot be. */
function picture(address: string) {
  const show =
    (isThere: boolean) =>
    ({ target }: Event) => {
      (target as HTMLElement).parentElement!.hidden = !isThere;
    };
  return html`<span class="photo-picture"
    ><img src=${address} alt="" decoding="async" draggable="false" @load=${show(true)} @error=${show(false)}
  /></span>`;
}

function levelButtons(levels: NonNullable<PhotoFace["levels"]>) {
  return html`<span class="photo-levels">
    ${levels.map(
      ({ id, word, price, isChosen }) =>
        html`<button type="button" data-option=${id} class=${isChosen ? "chosen" : ""} aria-pressed=${isChosen}>
          ${word}${price > 0 ? ` (+${moneyText(toCents(price))})` : ""}
        </button>`,
    )}
  </span>`;
}

function choiceFace({ title, toDo, options = [], price }: PhotoFace) {
  return html`<h3>
      <span dir="auto">${title}</span>${toDo ? html`<em>${sign("alert")}${toDo}</em>` : nothing}${
        price > 0 ? html`<small class="ui-number">${moneyText(toCents(price))}</small>` : nothing
      }
    </h3>
    ${options.map(
      ({ id, label, price, count, repeats, isSoldOut }) => html`<div
        role="button"
        tabindex="0"
        data-option=${id}
        class=${["photo-option", count > 0 && "chosen", isSoldOut && "gone"].filter(Boolean).join(" ")}
        title=${isSoldOut ? "Out of stock" : nothing}
        aria-disabled=${isSoldOut ? "true" : nothing}
        aria-pressed=${count > 0 ? "true" : "false"}
      >
        ${sign(count > 0 ? "circleCheck" : "circle")}<span dir="auto">${label}</span>
        ${price === 0 ? nothing : html`<small class="ui-number">${extraPriceText(price)}</small>`}
        ${
          repeats && count > 0
            ? html`<b class="ui-number">${count}</b><i role="button" aria-label="One less" data-takes-one>${sign("minus")}</i>`
            : nothing
        }
      </div>`,
    )}`;
}

function extraPriceText(price: number): string {
  return price > 0 ? `+${moneyText(toCents(price))}` : `$${price.toFixed(2)}`;
}

function stepFace({ title, toDo }: PhotoFace) {
  return html`<b class="photo-title"><span dir="auto">${title}</span></b>${
    toDo ? html`<em>${sign("alert")}<span>Still to choose: ${toDo}</span></em>` : nothing
  }`;
}

/** The menu's region on the screen that the page is drawn for. Elsewhere everything shrinks alike. */
const REGION = { width: 1363, height: 885 };
/** A longer name is cut after its second line. */
const LEAST_SIZE = 17;

/**
 * Sizes of type at which the texts fit their shares, worked out from the number of letters: measuring forty cards would
 * cost more than drawing them.
 */
function styleOf(face: PhotoFace): string {
  const { position, look, title, description, imageUrl, price, textSize, textScale, options = [] } = face;
  const width = ((100 - position.left - position.right) / 100) * REGION.width - 36;
  const height = ((100 - position.top - position.bottom) / 100) * REGION.height - 14;
  const style = [face.colour && `background:${colourOf(face.colour)}`];
  if (look === "choice") {
    const longest = Math.max(...options.map(({ label, price }) => label.length + (price ? 7 : 0)), 1);
    const size = Math.min(
      textSize * 0.75,
      (height / (options.length + 1)) * 0.62,
      (width - 44) / longest / 0.54,
    );
    return `;--size:${sizeText(size)};${style.filter(Boolean).join(";")}`;
  }
  const words = title.trim().split(/\s+/);
  const lines = words.length > 1 ? 2 : 1;
  const fits = width / lineLength(words, lines) / 0.6;
  const others = (price > 0 ? 1.2 : 0) + (description ? 1.3 : 0);
  const isHigh = (height * (imageUrl ? 0.6 : 0.92)) / (lines * 1.2 + others);
  // what is chosen for a dish steps back behind it, where there are many such cards
  const base = look === "extra" && !imageUrl && height < 240 ? textSize * 0.75 : textSize;
  const size = Math.min(base * textScale, fits, isHigh);
  const sections: CardSections = {
    title,
    hasImage: imageUrl !== "",
    hasDescription: description !== "",
    hasPrice: price > 0,
    hasLevels: face.canHaveLevels === true,
  };
  const rows = rowsOf(sections);
  const small = Math.min(size * 0.9, Math.sqrt((width * height * 0.2) / (description.length + 1) / 0.75));
  return [
    `;--size:${sizeText(size)}`,
    `--size-price:${sizeText(Math.min(base, isHigh))}`,
    ...(description ? [`--size-small:${sizeText(small)}`] : []),
    ...(look === "step" ? [] : [`--rows:${rows}`]),
    ...(imageUrl ? [`--rows-bare:${rowsOf({ ...sections, hasImage: false })}`] : []),
    ...(face.titleColour ? [`--title:${colourOf(face.titleColour)}`] : []),
    ...style,
  ]
    .filter(Boolean)
    .join(";");
}

const sizeText = (size: number) => `${Math.max(LEAST_SIZE, Math.round(size * 10) / 10)}px`;

/** A name takes from its picture what two lines need. */
function rowsOf(card: CardSections): string {
  const { image, title, description, price } = sharesOf(card);
  const row = (share: number, least: string) =>
    share > 0 ? `minmax(${least},${Math.round(share * 10) / 10}fr) ` : "";
  return (
    row(image, "0") +
    row(title, "min-content") +
    row(description, "0") +
    row(price, "min-content")
  ).trimEnd();
}

/** Colours come from the menu, and nothing else may: they stand in a style. */
function colourOf(stored: string): string {
  return /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/]+\))$/i.test(stored.trim())
    ? stored.trim()
    : "inherit";
}
