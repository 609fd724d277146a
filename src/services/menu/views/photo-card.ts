/*
 * Draws one card of a menu laid out by hand, at its place in percent and in type sizes worked out
 * beforehand by the fit functions. `photoCard` builds the frame, its states and marks, and picks
 * the inside by `look`: a heading with option rows, a step with what it waits for, or the texts of
 * a dish. Stored colours pass through `colourOf` before they reach a style. Taps are not handled
 * here; the markup carries ids in data attributes instead.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { moneyText, toCents } from "../../../base/money";
import { sign } from "../../../ui/signs";
import type { PhotoFace } from "./photo-face";
import { fitCard, fitOptions, fitStep, LEAST_SIZE } from "./photo-fit";
import "./photo-card.css";

/** `tools` stand over the card while the menu is changed: then it can be used, whatever guests may have of it. */
export function photoCard(face: PhotoFace, tools: unknown = nothing): TemplateResult {
  const { id, look, position, isChosen = false, isSoldOut = false, toDo, colour } = face;
  const { left, top, right, bottom } = position;
  const isWaiting = look === "step" && toDo !== undefined;
  const states = `${isChosen ? " photo-chosen" : ""}${isSoldOut ? " card-out-of-stock" : ""}${toDo ? " photo-to-do" : ""}${isWaiting ? " card-disabled" : ""}`;
  // Each number is the distance from its own edge: left 10 and right 60 leave a width of 30
  // percent, the same sum that the fit functions use for the type.
  const place = `left:${left}%;top:${top}%;right:${right}%;bottom:${bottom}%`;
  const style = colour ? `${place};background-color:${colourOf(colour)}` : place;
  // a level that is marked says it, too
  const isMarked = isChosen && !face.levels?.length;
  const marks = html`${isMarked ? html`<span class="photo-mark">${sign("check")}</span>` : nothing}${
    isSoldOut ? html`<span class="photo-sold-out">Out of stock</span>` : nothing
  }${tools}`;
  // A choice holds buttons of its own and a note has no tap, so neither frame is a button.
  if (look === "choice" || look === "note") {
    const contents = look === "choice" ? choiceFace(face) : dishFace(face);
    // Set on the frame, from where heading and options inherit it. A note needs none, as
    // `dishFace` sizes each text itself.
    const size = look === "choice" ? `;font-size:${fitOptions(face)}px` : "";
    return html`<div role="group" class="photo-card photo-${look}${states}" style="${style}${size}" data-card-id=${id}>
      ${contents}${marks}
    </div>`;
  }
  return html`<div
    role="button"
    tabindex="0"
    class="photo-card photo-${look}${states}"
    style=${style}
    data-card-id=${id}
    aria-disabled=${tools === nothing && (isSoldOut || isWaiting) ? "true" : nothing}
    aria-pressed=${isChosen ? "true" : nothing}
    >${look === "step" ? stepFace(face) : dishFace(face)}${isMarked || isSoldOut || tools !== nothing ? marks : nothing}</div
  >`;
}

/** Everything stands at a place of its own, so that no card is laid out twice. */
function dishFace(face: PhotoFace) {
  const { title, description, price, imageUrl, levels = [], look, titleColour } = face;
  const fit = fitCard(face);
  // all of it: on a dark card nobody could read the rest
  const colour = titleColour ? `;color:${colourOf(titleColour)}` : "";
  // Levels show their own prices, and without a picture the fit moves the title down to 8 pixels
  // from the bottom, so the card's price appears beside levels only when there is a picture.
  const hasPrice = price > 0 && look !== "note" && (levels.length === 0 || imageUrl !== "");
  // A title of two words at 28 pixels counts as 2 × 1.2 × 28 = 67.2 pixels. With an inner height
  // of 120 that is more than half, so the card is low.
  const isLow = hasPrice && fit.isLow;
  // a low window leaves such a card even less: three lines have to fit
  const sizeOf = (size: number) =>
    isLow ? `clamp(${LEAST_SIZE}px,28cqh*var(--cq,1),${size}px)` : `${size}px`;
  // in larger type a third line would push out the first one
  const mayGoOn = !imageUrl && !description && levels.length === 0 && fit.size <= 28;
  // Placed by its bottom edge, so more lines grow upwards. An em in `titleBottom` refers to the
  // font size in this same style, which therefore has to stay on this element.
  const name = html`<b class=${mayGoOn ? "photo-title photo-title-long" : "photo-title"} data-size=${fit.fullSize} style="bottom:${fit.titleBottom};font-size:${sizeOf(fit.size)}${colour}">${title}</b>`;
  const amount = hasPrice
    ? html`<span class="photo-price ui-number" style="top:${fit.priceTop};font-size:${sizeOf(fit.priceSize)}${colour}">${moneyText(toCents(price))}</span>`
    : nothing;
  // Nothing is lost by leaving here: a low card has neither picture nor description, and a price
  // without a picture means there are no levels.
  if (isLow) return html`<span class="photo-low">${name}${amount}</span>`;
  return html`${
    imageUrl
      ? html`<img class="photo-picture" src=${imageUrl} style="height:${fit.imageHeight}%" alt="" loading="lazy" decoding="async" draggable="false" />`
      : nothing
  }${name}${
    description
      ? html`<span class="photo-description" style="top:${fit.descriptionTop};height:${fit.descriptionHeight};font-size:${fit.descriptionSize}px${colour}">${description}</span>`
      : nothing
  }${amount}${levels.length > 0 ? levelButtons(levels) : nothing}`;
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
      <span>${title}</span>${toDo ? html`<em>${sign("alert")}<span>${toDo}</span></em>` : nothing}${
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
        ${sign(count > 0 ? "circleCheck" : "circle")}<span>${label}</span>
        ${price === 0 ? nothing : html`<small class="ui-number">${extraPriceText(price)}</small>`}
        ${
          repeats && count > 0
            ? html`<b class="ui-number">${count}</b><i role="button" aria-label="One less" data-takes-one>${sign("minus")}</i>`
            : nothing
        }
      </div>`,
    )}`;
}

/**
 * Zero does not arrive here, as `choiceFace` leaves it out. A lower price brings its own minus in
 * place of the plus.
 */
function extraPriceText(price: number): string {
  return price > 0 ? `+${moneyText(toCents(price))}` : `$${price.toFixed(2)}`;
}

function stepFace(face: PhotoFace) {
  const { title, toDo, colour, titleColour = "black" } = face;
  // white, as on the usual ground, it could not be read on each other one
  const ink = colour ? `;color:${colourOf(titleColour)}` : "";
  const fit = fitStep(face);
  // `fitStep` counts the letters of "Choose: " too, so a change of that word has to be made in
  // both places.
  return html`<b style="font-size:${fit.size}px${ink}">${title}</b>${
    toDo
      ? html`<em style="font-size:${fit.toDoSize}px">${sign("alert")}<span>Choose: ${toDo}</span></em>`
      : nothing
  }`;
}

/** Colours come from the menu, and nothing else may: they stand in a style. */
function colourOf(stored: string): string {
  // The pattern covers the whole text, so "red;left:0" or a url() becomes "inherit" and cannot add
  // another rule to the style. " #FFF " passes, trimmed.
  return /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/]+\))$/i.test(stored.trim())
    ? stored.trim()
    : "inherit";
}
