/*
 * Asks for a number in a modal with a keypad and gives it either to a cart line or to the preset
 * of the dish that is being chosen. Which of the two is meant is settled when the dialog opens,
 * but the new lines are reckoned from the cart as it is on saving. The typed digits live in the
 * closure of the dialog, and only a number above zero gets out of it.
 */
import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { putBack, replaceLine, takeAway } from "../../../services/cart/rules/lines";
import { titleOf } from "../../../services/menu/rules/quick/quick-tree";
import { readLine } from "../../../services/orders/rules/items/line";
import { isHeldBack } from "../../../services/orders/rules/state";
import { button } from "../../../ui/controls/button";
import { form } from "../../../ui/controls/field";
import { keypad, typeKey } from "../../../ui/controls/keypad";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { presetOf } from "../cart/add";
import { nameInCart, tappedLine, touchedLine } from "../cart/edit";
import { mayChange } from "../cart/locked";
import { canHaveMore } from "../quick/levels";
import { getQuickMenu } from "../quick/menu";
import { cart, change, getState, isInRegister } from "../state";
import "./dialogs.css";

/**
 * The Qty button: how many of the line that is open, else of the dish that is being chosen. "Two. No, three": the line just
 * changed is meant once more, though the first tap has closed it.
 */
export function openQuantity(): void {
  const dish = getQuickMenu()?.items.get(getState().picks?.path[1] ?? "");
  const meant = dish ? tappedLine() : touchedLine();
  // A voided line counts as none, so the question goes on to the dish, or ends in the hint to
  // select one.
  const line = meant?.voided ? undefined : meant;
  if (line && !mayChange(line)) return;
  if (line) {
    ask("Quantity:", nameInCart(line), line.quantity, (quantity) => {
      // Voided units come back first, so that the comparisons below go by the line after that and
      // not by what an earlier, smaller number left of it.
      const all = putBack(cart.lines, line.lineId, quantity);
      const now = all.find(({ lineId }) => lineId === line.lineId);
      const isInKitchen = now?.stored?.sentToKitchen && !isHeldBack(getState().session.order ?? {});
      if (isInRegister && isInKitchen && quantity < now.quantity) {
        // the register asks there who may void, and why
        showToast("The kitchen has this already. Tap − in the cart to take some back.", "info", {
          place: "left",
        });
        // The cart was not set yet, so the units put back above are dropped as well. The dialog
        // closes all the same, since save closes it once this returns.
        return;
      }
      if (!now) return;
      if (quantity > now.quantity && !canHaveMore(now)) return;
      // reports name as deleted what the order had; of more, typed by mistake, nothing was ordered
      const had = now.stored ? Math.min(now.quantity, readLine(now.stored).quantity) : 0;
      // Units beyond what the order had go without a trace, the others by takeAway. With 55 in the
      // cart, 5 of them ordered, typing 1 sets the line to 5 and then takes 4 away.
      const lines = replaceLine(all, { ...now, quantity: Math.max(quantity, had) });
      cart.set(quantity < had ? takeAway(lines, now.lineId, had - quantity, cart.mode) : lines);
    });
    return;
  }
  if (!dish) {
    showToast("Please select an item first by clicking on it.", "info", { place: "left" });
    return;
  }
  ask("Enter quantity:", titleOf(dish), presetOf(dish.id).quantity, (quantity) =>
    change({ preset: { ...presetOf(dish.id), quantity } }),
  );
}

/** What is typed takes the place of the number that stands there. */
function ask(title: string, subtitle: string, before: number, use: (quantity: number) => void): void {
  let digits = String(before);
  // Until something is typed, a key of the keypad starts a new number instead of adding to the old
  // one, and a tap beside the dialog is not ignored.
  let isTyped = false;
  let error = "";
  const set = (value: string) => {
    // Whatever is no digit goes before the cut to four, so "12a345" becomes "1234" and 9999 is the
    // most.
    digits = value.replace(/\D/g, "").slice(0, 4);
    isTyped = true;
    error = "";
    modal.redraw();
  };
  const save = () => {
    if (Number(digits) > 0) {
      use(Number(digits));
      modal.close();
      return;
    }
    error = "Please enter a valid quantity greater than 0.";
    modal.redraw();
  };
  // set and save name this constant before it exists; that holds because they run only on events
  // of the open dialog.
  const modal = openModal({
    title,
    subtitle,
    onDismiss: () => modal.close(),
    // A getter, as a plain value would stay at the false of the opening.
    get ignoreTapBeside() {
      return isTyped;
    },
    // live compares with what the field really shows: a letter that set drops leaves digits as it
    // was, and would otherwise stay visible.
    content: () =>
      form(
        save,
        html`<input
            class="ui-entry quantity ui-number"
            inputmode="none"
            autocomplete="off"
            aria-label=${title}
            autofocus
            .value=${live(digits)}
            @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
            @input=${({ target }: Event) => set((target as HTMLInputElement).value)}
          />
          <p class="ui-entry-error" role="alert">${error}</p>
          ${keypad("pin", (key) => set(typeKey(isTyped ? digits : "", key, 4)))}
          <div class="ui-modal-actions">
            ${button({ label: "Cancel", onTap: () => modal.close() })}
            ${button({ label: "Save", look: "main" })}
          </div>`,
      ),
  });
}
