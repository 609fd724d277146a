/*
 * Shows one amount field with its on-screen keys and holds the typed text for the caller to read.
 * Percent and cash keep their texts apart, so changing the type brings back what the other one
 * held. The field and the keys both end in enter, which stores the text, clears the error and
 * redraws; choose, refuse and empty go through show, which also puts the focus back.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { type Key, keypad, typeKey } from "../../../ui/controls/keypad";
import { readTypedDiscount } from "../rules/discount";
import type { DiscountType } from "../rules/order-document";
import "./discount-entry.css";

const FIELDS = {
  percent: { id: "discountPercentInput", placeholder: "e.g. 10", unit: "%" },
  cash: { id: "discountCashInput", placeholder: "e.g. 2.00", unit: "$" },
};

interface DiscountEntry {
  view(): TemplateResult;
  getType(): DiscountType;
  choose(type: DiscountType): void;
  /** Nothing for what is no discount; an empty field is 0. */
  read(): number | undefined;
  refuse(reason: string): void;
  empty(): void;
  /** Puts the focus there. The first key replaces the discount that there is. */
  start(): void;
}

/** A share or an amount, and the keys for it. */
export function createDiscountEntry(props: {
  discount: { type: DiscountType; value: number } | undefined;
  labels: Record<DiscountType, string>;
  redraw: () => void;
}): DiscountEntry {
  const { discount, labels, redraw } = props;
  const typed = { percent: "", cash: "" };
  // A discount of 0 leaves the field empty, so that its placeholder shows.
  if (discount?.value) typed[discount.type] = String(discount.value);
  let type = discount?.type ?? "percent";
  let error = "";
  let isTyped = false;

  const enter = (text: string) => {
    typed[type] = text;
    isTyped = true;
    error = "";
    redraw();
  };
  const start = () => {
    // The next key then starts from an empty text: with 10 in the field, a 5 is not added behind
    // it. Selecting the text does the same for a real keyboard.
    isTyped = false;
    const field = document.getElementById(FIELDS[type].id) as HTMLInputElement | null;
    field?.focus();
    field?.select();
  };
  const show = (next: DiscountType, reason = "") => {
    type = next;
    error = reason;
    // Has to come before start, which looks for the field under the id of the new type.
    redraw();
    start();
  };

  return {
    getType: () => type,
    choose: (next) => show(next),
    read: () => readTypedDiscount(type, typed[type]),
    refuse: (reason) => show(type, reason),
    empty() {
      Object.assign(typed, { percent: "", cash: "" });
      show(type);
    },
    start,
    view() {
      const { id, placeholder, unit } = FIELDS[type];
      return html`<div class="ui-amount">
        <label>${labels[type]}
          <span class="discount-entry ${type}" data-unit=${unit}><input
            id=${id}
            class="ui-number"
            inputmode="none"
            autocomplete="off"
            placeholder=${placeholder}
            .value=${live(typed[type])}
            @input=${({ target }: Event) => enter((target as HTMLInputElement).value)}
          /></span>
        </label>
        <p id="discountMsg" class="ui-entry-error" role="alert">${error}</p>
        ${keypad("plain", (key: Key) => enter(typeKey(isTyped ? typed[type] : "", key)))}
      </div>`;
    },
  };
}
