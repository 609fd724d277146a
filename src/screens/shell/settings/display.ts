/*
 * Lets the sizes of fonts, cart and orders grid be changed step by step. A tap goes through `step`
 * to `stepSize`, and the redraw reads the sizes again with `readSize`, for the steppers as well as
 * for the samples below the board.
 */
import { html, type TemplateResult } from "lit-html";
import { readSize, type SizeName, stepSize } from "../../../services/devices/preferences";
import { button } from "../../../ui/controls/button";
import { showToast } from "../../../ui/overlays/toast";
import type { OpenSettingsPage } from "./page";
import "./display.css";

/** The board itself shows what a step does. What it does not have stands below it in its size. */
export const displayPage: OpenSettingsPage = ({ redraw }) => {
  const step = (name: SizeName, direction: 1 | -1) => {
    if (stepSize(name, direction) !== "stored") {
      showToast("This device's storage is full, so the size stays as it was.", "error");
    }
    redraw();
  };
  const stepper = (name: SizeName, id: string, title: string): TemplateResult => {
    const size = readSize(name);
    // Columns and rows are whole counts and shown as they are. The other sizes are factors shown
    // in percent: 1.1 becomes "110%", and the rounding removes the tiny remainder that 1.1 * 100
    // leaves in floating point.
    const isCount = name === "columns" || name === "rows";
    // Only for the labels and titles. `stepSize` is given a direction and no amount, so this
    // number has to agree with the step it takes.
    const by = isCount ? 1 : 5;
    return html`<div class="size-stepper">
      ${button({ id: `${id}MinusBtn`, label: `-${by}`, title: `${title} −${by}`, look: "soft", onTap: () => step(name, -1) })}
      <output id="${id}${isCount ? "" : "Scale"}Val" class="ui-number">${isCount ? size : `${Math.round(size * 100)}%`}</output>
      ${button({ id: `${id}PlusBtn`, label: `+${by}`, title: `${title} +${by}`, look: "soft", onTap: () => step(name, 1) })}
    </div>`;
  };

  return {
    isBesideBoard: true,
    // The divisors set the size at which a sample's factor is 1: a card size of 0.9 gives `--card:
    // 1`, and a cart size of 1.35 gives `--cart: 1`.
    content: () => html`<div class="size-board"></div>
      <div
        class="size-samples"
        style="--details: ${readSize("details")}; --card: ${readSize("cards") / 0.9}; --cart: ${readSize("cart") / 1.35}"
      >
        ${sample("Order details", "1- Cheeseburger")}${sample("M2 card", "Cheeseburger")}${sample("Cart", "1 Cheeseburger")}
      </div>
      <ul class="size-list">
        <li><h2>Order Details Font</h2>${stepper("details", "settingsDetailsFont", "Order Details Font")}</li>
        <li>
          <h2>Orders Grid Size</h2>
          <div class="size-pair">
            <span>Cols</span><span>Rows</span>
            ${stepper("columns", "settingsOrdersCols", "Cols")}${stepper("rows", "settingsOrdersRows", "Rows")}
          </div>
        </li>
        <li><h2>Orders Font</h2>${stepper("orders", "settingsOrdersFont", "Orders Font")}</li>
        <li><h2>M2 Card Font</h2>${stepper("cards", "settingsM2Font", "M2 Card Font")}</li>
        <li><h2>Cart Size</h2>${stepper("cart", "settingsM2Cart", "Cart Size")}</li>
      </ul>`,
  };
};

const sample = (place: string, dish: string) =>
  html`<div><small>${place}</small><b><span>${dish}</span><span class="ui-number">$10.50</span></b></div>`;
