import { readNumber } from "../../../base/money";
import { readText, writeText } from "../../../base/store";

/** The type of cards that have none of their own, as it was last set for all on this device. */
export interface ItemFont {
  /** Pixels, before the device's scale. */
  size?: number | undefined;
  weight?: number | undefined;
}

export const DEFAULT_FONT = { size: 18, weight: 700 };

const KEYS = { size: "globalMenuItemFontSize", weight: "globalMenuItemFontWeight" };

export function readItemFont(): ItemFont {
  return { size: readNumber(readText(KEYS.size)), weight: readNumber(readText(KEYS.weight)) };
}

export function keepItemFont({ size, weight }: Required<ItemFont>): void {
  writeText(KEYS.size, String(size));
  writeText(KEYS.weight, String(weight));
  showItemFont();
}

export function showItemFont(): void {
  const { size, weight } = readItemFont();
  const { style } = document.documentElement;
  style.setProperty("--m2-item-size", size ? `${size}px` : "");
  style.setProperty("--m2-item-weight", weight ? String(weight) : "");
}
