/*
 * Builds the step in which a manager picks a restaurant. A card carries its index in the list as
 * text, and a tap hands the entry at that index to the caller. `opening` holds the index during
 * the wait, and a redraw on either side of it puts the hint on the card and takes it off again.
 */
import { html } from "lit-html";
import { firstText } from "../../../base/text";
import { gate } from "../../../ui/content/page";
import { button } from "../../../ui/controls/button";
import { pickCards } from "../../../ui/controls/choices";
import {
  branchCodesOf,
  getManagerRestaurantsList,
  type ManagerRestaurantEntry,
  type RestaurantRecord,
} from "../rules/restaurant-record";
import type { GateView } from "./gate";

/** A manager's restaurants, one card each. */
export function restaurantsView(
  record: RestaurantRecord,
  on: { choose: (restaurant: ManagerRestaurantEntry) => Promise<void>; logOut: () => void },
  redraw: () => void,
): GateView {
  const restaurants = getManagerRestaurantsList(record);
  let opening: string | undefined;

  const choose = async (index: string) => {
    // Further taps are dropped until the first has been answered, on the other cards too.
    if (opening !== undefined) return;
    opening = index;
    redraw();
    await on.choose(restaurants[Number(index)]!);
    opening = undefined;
    // The gate ignores this redraw when another step has taken the place of this one meanwhile.
    redraw();
  };
  const cards = () =>
    pickCards(
      restaurants.map((restaurant, index) => ({
        value: String(index),
        label: firstText(restaurant.name, restaurant.email, restaurant.uid) || "Restaurant",
        hint: opening === String(index) ? "Opening…" : branchCodesOf(restaurant).join(" · ") || "no branch",
        sign: "plate",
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
        footer: button({ label: "Logout", look: "quiet", onTap: on.logOut }),
      }),
  };
}
