import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import { moneyText, toCents } from "../../../base/money";
import { type SignName, sign } from "../../../ui/signs";
import { getCartItemLineTotal, type PathEntry } from "../../orders/rules/items/line";
import { type LineText, lineTexts } from "../../orders/rules/items/line-texts";
import type { Cart } from "../cart";
import { type CartLine, isLocked, replaceLine, setNote, takeAway } from "../rules/lines";
import "./rows.css";

/** What differs between the screens. A row keeps these functions until its line changes, so they read the state. */
export interface RowOptions {
  /** The id of the line that is being edited. */
  selected?: string | undefined;
  /** A tap on the row. */
  onOpen?: (line: CartLine) => void;
  /** Somebody else changes the lines: − asks for so many units less, + for one more. */
  onStep?: (line: CartLine, by: number) => void;
  /** After −, + or × has changed the line or taken it away. */
  onChange?: (lineId: string) => void;
  /** Whether there is more of it for a tap on +. Says by itself what there is not. */
  mayAdd?: (line: CartLine) => boolean;
  /** A tap that would change what a paid order has already. */
  onLocked?: (line: CartLine) => void;
  /** Puts × beside what was chosen: the menu may have words for its absence. */
  onTakeOff?: (line: CartLine, entry: PathEntry) => void;
  /** Puts × at the end of each row. */
  hasCross?: boolean;
  /** "2 x $4.50 = $9.00" */
  hasUnitPrices?: boolean;
  /** The type of each text, on a device that has its own. */
  typeOfText?: ((text: LineText) => string) | undefined;
  /** What else there is to say: why a line was voided, that it is locked. */
  remark?: (line: CartLine) => string;
}

type ShownCart = Pick<Cart, "lines" | "mode" | "set">;

/** The lines of a cart as a list. One changed line redraws one row. */
export function cartRows(cart: ShownCart, options: RowOptions): TemplateResult {
  const { lines, mode } = cart;
  if (lines.length === 0) return html`<p class="cart-none">Cart is empty</p>`;
  const idOf = ({ lineId }: CartLine) => lineId;
  return html`<ul class="cart-rows">
    ${repeat(lines, idOf, (line) => {
      const isSelected = line.lineId === options.selected;
      return guard([line, isSelected, mode], () => row(cart, line, options, isSelected));
    })}
  </ul>`;
}

function row(cart: ShownCart, line: CartLine, options: RowOptions, isSelected: boolean): TemplateResult {
  const { lineId, quantity, voided, isNote } = line;
  const locked = isLocked(line, cart.mode);
  /** The tap of a button, which the row must not hear too. */
  const tap = (work: () => void) => (event: Event) => {
    event.stopPropagation();
    if (locked) options.onLocked?.(line);
    else if (!voided) work();
  };
  const set = (lines: CartLine[]) => {
    cart.set(lines);
    options.onChange?.(lineId);
  };
  const take = (count: number) =>
    tap(() => {
      if (options.onStep) options.onStep(line, -count);
      else set(takeAway(cart.lines, lineId, count, cart.mode));
    });
  const more = tap(() => {
    if (options.onStep) return options.onStep(line, 1);
    // a second tap can come before the row shows the first
    const now = cart.lines.find((other) => other.lineId === lineId);
    if (now && options.mayAdd?.(now) !== false)
      set(replaceLine(cart.lines, { ...now, quantity: now.quantity + 1 }));
  });
  // a note by itself goes with its line, which is all that somebody else is asked for
  const dropNote = options.onStep
    ? isNote && take(quantity)
    : tap(() => set(setNote(cart.lines, lineId, "", 0)));

  const texts = lineTexts(line);
  const notes = texts.filter(({ kind }) => isNote || kind === "note");
  const [name, ...chosen] = texts.filter((text) => !notes.includes(text));
  const { onOpen, onTakeOff, remark, typeOfText } = options;
  const typeOf = (text: LineText) => typeOfText?.(text) ?? nothing;
  const states = [isSelected && "cart-selected", voided && "cart-voided", locked && "cart-locked"];
  return html`<li
    class=${["cart-item", ...states].filter(Boolean).join(" ")}
    aria-disabled=${voided ? "true" : nothing}
    @click=${() => !voided && onOpen?.(line)}
  >
    ${
      name &&
      html`<div class="cart-item-top">
        <span class="cart-item-qty">
          ${button("cart-qty-btn", "minus", "One less", take(1))}
          <span class="qty-text ui-number">${quantity}</span>
          ${button("cart-qty-btn", "plus", "One more", more)}
        </span>
        <span class="cart-item-price ui-number">${priceOf(line, options)}</span>
        ${options.hasCross ? button("cart-remove-btn", "cross", "Remove item", take(quantity)) : nothing}
      </div>`
    }
    <div class="cart-item-info">
      ${name && html`<p class="cart-item-details first-line" style=${typeOf(name)}>${name.text}</p>`}
      ${chosen.map((each) => {
        const { text, entry } = each;
        return onTakeOff && entry?.__src
          ? removable(
              text,
              typeOf(each),
              button(
                "cart-remove-btn",
                "cross",
                "Remove",
                tap(() => onTakeOff(line, entry)),
              ),
            )
          : html`<p class="cart-item-details sub-line" style=${typeOf(each)}>${text}</p>`;
      })}
      ${
        notes.length > 0
          ? removable(
              notes.map(noteText).join("\n"),
              typeOf(notes[0]!),
              dropNote ? button("cart-remove-btn", "cross", "Remove note", dropNote) : nothing,
              true,
            )
          : nothing
      }
      ${remark?.(line) ? html`<p class="cart-item-remark">${remark(line)}</p>` : nothing}
    </div>
  </li>`;
}

type OnTap = (event: Event) => void;

function button(look: string, drawing: SignName, title: string, onTap: OnTap) {
  return html`<button type="button" class=${look} title=${title} aria-label=${title} @click=${onTap}>
    ${sign(drawing)}
  </button>`;
}

function removable(
  text: string,
  type: string | typeof nothing,
  cross: TemplateResult | typeof nothing,
  isNote = false,
) {
  return html`<p class="cart-item-details sub-line removable ${isNote ? "noted" : ""}" style=${type}>
    ${isNote ? sign("note") : nothing}<span>${text}</span>${cross}
  </p>`;
}

function priceOf(line: CartLine, { hasUnitPrices }: RowOptions) {
  const total = moneyText(getCartItemLineTotal(line));
  if (!hasUnitPrices || line.voided || line.quantity === 1) return total;
  return html`<small>${line.quantity} x ${moneyText(toCents(line.unitPrice))} = </small>${total}`;
}

/** A note that costs something ends in its price, without cents where there are none. */
function noteText({ text, price }: LineText): string {
  return price > 0 ? `${text} ${moneyText(toCents(price)).replace(/\.00$/, "")}` : text;
}
