/*
 * Draws the fields for the restaurant's name, phone and address, and saves them with every input.
 * The returned function is called for each redraw and shows the info held here, while the result
 * of a save goes to the status passed in.
 */
import { html, type TemplateResult } from "lit-html";
import { textArea, textField } from "../../../ui/controls/field";
import { printerOf } from "../print";
import { loadRestaurantInfo, type RestaurantInfo, saveRestaurantInfo } from "../profiles";
import { getRoute } from "../routes";
import type { Status } from "./status";

/** What stands at the top of everything that this device prints. Each letter is saved. */
export function createRestaurantInfo({ say }: Status): () => TemplateResult {
  // Read once at creation; later draws do not see what is stored elsewhere meanwhile.
  let info = loadRestaurantInfo();
  // The info changes before it is saved, so a field keeps what was typed even when the device has
  // no room.
  const change = (fields: Partial<RestaurantInfo>) => {
    info = { ...info, ...fields };
    if (saveRestaurantInfo(info)) say("Restaurant info saved.", "ok");
    else say("This device has no room to save the restaurant info.", "error");
  };
  return () => {
    // what prints as long as a field is empty
    const { restaurantName, restaurantPhone, restaurantAddress } = printerOf(getRoute("panel"));
    return html`<h3>Restaurant info on receipt</h3>
    <p>Shared with Zuriz Ivere. Saved on this device — prints when enabled under each printer’s receipt sections.</p>
    <div class="printers-fields">${textField({
      label: "Restaurant name",
      name: "kv2-restaurant",
      value: info.name,
      placeholder: restaurantName || "Restaurant Name",
      onInput: (name) => change({ name }),
    })}
    ${textField({
      label: "Phone",
      name: "kv2-phone",
      value: info.phone,
      placeholder: restaurantPhone || "Phone",
      onInput: (phone) => change({ phone }),
    })}</div>
    ${textArea({
      label: "Address",
      name: "kv2-address",
      value: info.address,
      placeholder: restaurantAddress || "Street, city…",
      onInput: (address) => change({ address }),
    })}`;
  };
}
