import { html, nothing, type TemplateResult } from "lit-html";
import { sign } from "../../../ui/signs";
import { lineLength } from "./line-length";
import "./card.css";

/** What stands on a card. It fills its cell, and the whole cell takes the tap. */
export interface CardFace {
  id: string;
  title: string;
  /** A line below the title: what it is, or what it costs more. */
  detail?: string | undefined;
  /** What was said of it already: how many, and its note. */
  set?: string;
  imageUrl?: string | undefined;
  isChosen?: boolean;
  isSoldOut?: boolean;
  /** An option that can be had several times keeps the place of its − from the start. */
  count?: number | undefined;
  /** Where the card stands among the options of its group: they touch each other. */
  run?: { isStart: boolean; isEnd: boolean } | undefined;
  /** Names the group of an option. */
  group?: string;
  /** It finishes the dish, or leads on from it. */
  isStep?: boolean;
  /** Pixels before the device's scale, and the weight. Without them the menu's own type holds. */
  fontSize?: number | undefined;
  fontWeight?: number | undefined;
}

/** In ems of bold type. Names that would fit must not stand smaller than those beside them. */
function widthOf(word: string): number {
  const count = (letters: RegExp) => word.match(letters)?.length ?? 0;
  const [narrow, capitals, wide] = [count(/[Iijltfr.,'()/-]/g), count(/[A-HJ-LN-VX-Z&]/g), count(/[MWmw]/g)];
  return 0.61 * word.length - 0.23 * narrow + 0.12 * capitals + 0.32 * wide;
}

/**
 * What else is said takes a line from the name. Without a picture there may be room for more lines than the least that every
 * card has.
 */
function widthsOf({ title, detail, set, isSoldOut, imageUrl, group }: CardFace): string {
  const words = title.trim().split(/\s+/).map(widthOf);
  const onLines = (lines: number) => lineLength(words, lines, 0.3).toFixed(2);
  if (detail || set || isSoldOut) {
    if (imageUrl && !isSoldOut) return `--ems:${onLines(1)}`;
    return group || isSoldOut ? `--ems:${onLines(1)};--ems-of-four:${onLines(2)}` : `--ems:${onLines(2)}`;
  }
  return imageUrl ? `--ems:${onLines(2)}` : `--ems:${onLines(2)};--ems-of-four:${onLines(4)}`;
}

function ownFont({ fontSize, fontWeight }: CardFace): string {
  const size = fontSize ? `;--own-size:${fontSize}px` : "";
  return fontWeight ? `${size};--own-weight:${fontWeight}` : size;
}

export function menuCard(face: CardFace, cell: string): TemplateResult {
  const { id, title, detail, set, imageUrl, isSoldOut = false, run, group, isStep = false } = face;
  // there is nothing to add or to take off
  const count = isSoldOut && face.count === 0 ? undefined : face.count;
  const isChosen = face.isChosen === true && !isStep;
  const look = [
    "menu-card",
    group !== undefined && "quick-custom-option",
    isChosen && (group === undefined ? "quick-selected" : "optional-selected"),
    isStep && "menu-step",
    isSoldOut && "card-out-of-stock",
    count !== undefined && "repeats",
    run?.isStart && "run-start",
    run?.isEnd && "run-end",
  ];
  const about = detail ? html`<small class="menu-card-detail">${detail}</small>` : nothing;
  return html`<div
    role="button"
    tabindex="0"
    class=${look.filter(Boolean).join(" ")}
    style="grid-area:${cell}${ownFont(face)}"
    data-card-id=${id}
    data-customization-id=${group ?? nothing}
    aria-disabled=${isSoldOut ? "true" : nothing}
    aria-pressed=${isChosen ? "true" : "false"}
  >
    ${imageUrl ? picture(imageUrl, isSoldOut) : nothing}
    <span class="menu-card-title" style=${widthsOf(face)}
      ><span>${title}</span>${isSoldOut ? SOLD_OUT : about}${
        set && !isSoldOut ? html`<small class="menu-card-set">${set}</small>` : nothing
      }</span
    >
    ${count === undefined ? nothing : counter(count)}
  </div>`;
}

/** Its place is there before it is loaded, and goes to the name when it cannot be. */
function picture(address: string, isSoldOut: boolean) {
  const show =
    (isThere: boolean) =>
    ({ target }: Event) => {
      (target as HTMLElement).parentElement!.hidden = !isThere;
    };
  return html`<span class="menu-card-image-frame"
    ><img class="menu-card-image" src=${address} alt="" decoding="async" draggable="false" @load=${show(true)} @error=${show(false)}
    />${isSoldOut ? html`<span class="menu-card-out-of-stock-badge">${sign("circleMinus")}</span>` : nothing}</span
  >`;
}

const SOLD_OUT = html`<small class="menu-card-out-of-stock-center">Out of stock</small>`;

function counter(count: number) {
  return html`<span class="quick-custom-count ui-number"
    >${count > 0 ? count : nothing}<span class="quick-custom-dec" title="Decrease">${sign("minus")}</span></span
  >`;
}
