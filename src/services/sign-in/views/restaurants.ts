/*
 * Lets an account with several restaurants pick the one to work in, and offers a way back to that
 * choice from below the screen. The view reads the restaurants from the record, draws them as
 * cards and hands the tapped one to `on.choose`, with a redraw before and after so that the card
 * can show its progress. The strip names the restaurant that is open and either switches or says
 * why it cannot.
 */
import { html, type TemplateResult } from "lit-html";
import { firstText, textOf } from "../../../base/text";
import { gate } from "../../../ui/content/page";
import { button } from "../../../ui/controls/button";
import { pickCards } from "../../../ui/controls/choices";
import { getChosenRestaurant } from "../../identity/context";
import {
  branchCodesOf,
  getManagerRestaurantsList,
  type ManagerRestaurantEntry,
  type RestaurantRecord,
  restaurantOf,
} from "../../identity/rules/restaurant-record";
import { type Exits, exits } from "./exits";
import type { GateView } from "./gate";

/** A manager's restaurants, one card each. `goBack` leads back to the one that is open. */
export function restaurantsView(
  record: RestaurantRecord,
  on: Exits & { choose: (restaurant: ManagerRestaurantEntry) => Promise<void> },
  redraw: () => void,
): GateView {
  // Read once for the life of the view: the cards carry only an index into this list, so it must
  // not change between drawing and tap.
  const restaurants = getManagerRestaurantsList(record);
  let opening: string | undefined;

  // `opening` is both lock and label. With "1" in it, the second card says "Opening…" and further
  // taps on any card are dropped until `on.choose` settles.
  const choose = async (index: string) => {
    if (opening !== undefined) return;
    opening = index;
    redraw();
    await on.choose(restaurants[Number(index)]!);
    opening = undefined;
    redraw();
  };
  // A card is marked "Open now" only if there is a way back; otherwise the spread adds no
  // `current` and the card keeps its forward sign.
  const cards = () =>
    pickCards(
      restaurants.map((restaurant, index) => ({
        value: String(index),
        label: nameOf(restaurant),
        hint: opening === String(index) ? "Opening…" : branchCodesOf(restaurant).join(" · ") || "no branch",
        sign: "plate",
        ...(on.goBack && textOf(restaurant.uid) === getChosenRestaurant() && { current: "Open now" }),
      })),
      choose,
    );

  const name = firstText(record.name, record.restaurantName);
  return {
    content: () =>
      gate({
        wide: true,
        title: "Select Restaurant",
        subtitle: `${name ? `${name} — ` : ""}choose which restaurant to open.`,
        content:
          restaurants.length > 0
            ? cards()
            : html`<p class="gate-empty">
                No restaurants are assigned to your account yet. Contact Corvanta support.
              </p>`,
        footer: exits(on),
      }),
  };
}

/**
 * Below the screen, as a corner of it would cover what stands there. Says where the orders go. Without `onSwitch` this
 * is a further window of a device that works there.
 */
export function restaurantStrip(
  record: RestaurantRecord,
  onSwitch: (() => void) | undefined,
): TemplateResult {
  // Given as the reason for `disabled`, so the button stays tappable and shows this sentence as a
  // toast.
  const elsewhere = "This device takes orders for the restaurant. Switch it on the screen with the orders.";
  return html`<footer class="restaurant-strip">
    ${button({ label: "↔ Switch Restaurant", disabled: onSwitch ? undefined : elsewhere, onTap: onSwitch })}
    <span>${nameOf(restaurantOf(record, getChosenRestaurant()) ?? {})}</span>
  </footer>`;
}

/**
 * The strip passes `{}` when the record has no match for the chosen restaurant; that ends at the
 * plain word "Restaurant".
 */
function nameOf({ name, email, uid }: ManagerRestaurantEntry): string {
  return firstText(name, email, uid) || "Restaurant";
}
