import { onStoreChange } from "../../../base/store";
import { readOrderScreenLook } from "../../../services/devices/preferences";
import { showItemFont } from "../menu/item-font";

/** Colour and sizes of type as the device's settings say, also while somebody changes them there. */
export function followLook(): void {
  const apply = () => {
    const { itemBoxColour, cardScale, cartScale } = readOrderScreenLook();
    const { style } = document.documentElement;
    style.setProperty("--m2-card-bg", itemBoxColour);
    style.setProperty("--m2-text-scale", String(cardScale));
    style.setProperty("--m2-cart-scale", String(cartScale));
  };
  apply();
  showItemFont();
  onStoreChange("ps:", apply);
}
