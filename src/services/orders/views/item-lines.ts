/*
 * Draws an order's lines as a list, with a cancel button on some of them when the caller passes
 * onCancel. itemLinesOf turns the order's lines into what is to be shown, and cartItem makes a
 * list entry of each. The list sets font and base size as style variables, from which the size of
 * each text is then calculated.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { moneyText } from "../../../base/money";
import { type ItemLine, type ItemLinesOptions, itemLinesOf } from "../rules/items/item-lines";
import type { OrderLine } from "../rules/items/line";
import { displayType, typeOfText } from "./display-type";
import "./item-lines.css";

interface CartItemsOptions extends ItemLinesOptions {
  /** Stands before the name. */
  quantityText?: (quantity: number) => string;
  /** Puts a button behind each line that can still be cancelled, by the line's place in the order. */
  onCancel?: (index: number) => void;
}

/** The lines of an order with what was chosen, noted, voided and refunded. */
export function renderCartItemsList(
  lines: readonly OrderLine[],
  options: CartItemsOptions = {},
): TemplateResult {
  if (lines.length === 0) return html`<p class="cart-empty">No items recorded for this order.</p>`;
  return html`<ul class="cart-items" style=${displayType()}>
    ${itemLinesOf(lines, options).map((line) => cartItem(line, options))}
  </ul>`;
}

/**
 * The quantity stands before the first text alone: a line of 2 with three texts shows ×2 once.
 */
function cartItem(
  line: ItemLine,
  { quantityText = (quantity) => `×${quantity}`, onCancel }: CartItemsOptions,
) {
  // Undefined cents leave the price out, while 0 is still shown as an amount. The button hands
  // back the line's own index, not its place in the drawn list.
  const { state, texts, quantity, cents, remark, index } = line;
  return html`<li class="cart-item cart-item-${state}">
    <div class="cart-item-info">
      ${texts.map(
        (text, place) =>
          html`<div class="cart-item-details" style=${typeOfText(text)}>
            ${place === 0 ? html`<b class="cart-item-quantity">${quantityText(quantity)}</b> ` : nothing}${text.text}
          </div>`,
      )}
      ${remark ? html`<span class="cart-item-remark">${remark}</span>` : nothing}
    </div>
    <div class="cart-item-controls">
      ${cents === undefined ? nothing : html`<span class="cart-item-price ui-number">${moneyText(cents)}</span>`}
      ${
        onCancel && state === "ordered"
          ? html`<button
              type="button"
              class="cart-item-cancel-btn"
              title="Cancel item"
              aria-label="Cancel item"
              @click=${() => onCancel(index)}
            >
              🗑
            </button>`
          : nothing
      }
    </div>
  </li>`;
}
