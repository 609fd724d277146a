/*
 * Draws the menu from the state in menu.ts and keeps none itself. menuBrowser shows the categories
 * while nothing is picked, and otherwise the levels along the picked path, each with its tiles and
 * then its groups of choices. Buttons only call tap or goBack; these change the state and have the
 * view drawn again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { moneyText, toCents } from "../../../base/money";
import type { QuickItem } from "../../../services/menu/rules/menu-types";
import {
  choicesOf,
  isOptionOut,
  type QuickMenu,
  type QuickPicks,
  stockOf,
} from "../../../services/menu/rules/quick/quick-choices";
import { priceOf } from "../../../services/menu/rules/quick/quick-entries";
import { levelsOf, type QuickGroup, titleOf } from "../../../services/menu/rules/quick/quick-tree";
import { sign } from "../../../ui/signs";
import { getMenu, getPicks, goBack, tap } from "./menu";
import "./browser.css";

/** Categories first, then what there is of one, with all that can be chosen for it. */
export function menuBrowser(): TemplateResult {
  const menu = getMenu();
  const picks = getPicks();
  // No menu yet is something else than a menu without categories: the first can still change by
  // itself when records arrive.
  if (!menu) return html`<p role="status">Loading menu data...</p>`;
  if (menu.categories.length === 0) {
    return html`<p>No menu categories found. Please configure the kiosk menu first.</p>`;
  }
  if (!picks) {
    return html`<div class="edit-menu-categories">${menu.categories.map((category) => tile(menu, category, false))}</div>`;
  }
  // Each level on the path stays in view, so another dish or size can be tapped without going
  // back. A tile is pressed if its id is on the path.
  return html`<div id="editSubmenuView">
    <button type="button" class="register-leave" @click=${goBack}>${sign("back")}Back</button>
    <div id="editSubmenuCards">
      ${levelsOf(menu, picks.path).map(
        ({ items, groups }) =>
          html`${
            items.length > 0
              ? html`<section>${items.map((item) => tile(menu, item, picks.path.includes(item.id)))}</section>`
              : nothing
          }${groups.map((group) => choices(menu, picks, group))}`,
      )}
    </div>
  </div>`;
}

/**
 * A sold-out tile is marked but still takes the tap, so that tap can say what is out of stock.
 * "Out of stock" then stands in place of the price, and a price of 0 is left out.
 */
function tile(menu: QuickMenu, item: QuickItem, isChosen: boolean): TemplateResult {
  const price = toCents(priceOf(item));
  const isSoldOut = menu.isSoldOut(stockOf(item));
  return html`<button
    type="button"
    class="edit-menu-tile"
    aria-pressed=${isChosen ? "true" : "false"}
    aria-disabled=${isSoldOut ? "true" : nothing}
    @click=${() => tap({ id: item.id })}
  >
    ${item.imageUrl ? html`<img src=${item.imageUrl} alt="" decoding="async" />` : nothing}
    <b>${titleOf(item)}</b>
    ${isSoldOut ? html`<small>Out of stock</small>` : price > 0 ? html`<small class="ui-number">${moneyText(price)}</small>` : nothing}
  </button>`;
}

/** An add-on is on or off, and can have measures; of other groups each option is a choice. */
function choices(menu: QuickMenu, picks: QuickPicks, group: QuickGroup): TemplateResult {
  const { id, title, addOn, options } = group;
  // Empty if nothing of the group is chosen, which for an add-on means that it is off.
  const chosen = choicesOf(picks, id);
  const isOn = chosen.length > 0;
  const button = (label: string, isPressed: boolean, onTap: () => void, isSoldOut = false) =>
    html`<button type="button" aria-pressed=${isPressed ? "true" : "false"} aria-disabled=${isSoldOut ? "true" : nothing} @click=${onTap}>
      ${label}
    </button>`;
  // An add-on shows its measures only while it is on, and only if there is more than one. With
  // three measures that is none, then three; with a single one the Add button is enough. Groups
  // that are no add-on show their options at once.
  const shown = addOn && (!isOn || options.length === 1) ? [] : options;
  // Remove takes off the whole add-on, and "−" a single unit of an option. "−" is there only where
  // the group allows several and at least one is chosen. An option without a price that was chosen
  // twice reads "2× Mayo".
  return html`<section class="edit-menu-choices">
    <h3>${title}</h3>
    ${addOn ? button(isOn ? "Remove" : "Add", isOn, () => tap({ id, ...(isOn && { takes: "all" }) })) : nothing}
    ${shown.map((option) => {
      const count = chosen.find((choice) => choice.id === option.id)?.count ?? 0;
      const price = toCents(priceOf(option));
      const label = `${count > 1 ? `${count}× ` : ""}${option.label}${price > 0 ? ` (+${moneyText(price)})` : ""}`;
      const isSoldOut = isOptionOut(menu, group, option);
      return html`${button(label, count > 0, () => tap({ id, option: option.id }), isSoldOut)}
        ${count > 0 && group.rules.allowMultiple ? button("−", false, () => tap({ id, option: option.id, takes: "one" })) : nothing}`;
    })}
  </section>`;
}
