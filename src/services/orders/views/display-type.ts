import { readNumber } from "../../../base/money";
import { readText } from "../../../base/store";
import { textOf } from "../../../base/text";
import type { LineText } from "../rules/items/line-texts";

/** Each device may have its own type for orders. */
export function displayType(): string {
  const font = textOf(readText("orderDisplayFont")) || "inherit";
  const size = Number.parseInt(readText("orderDisplayFontSize") ?? "", 10) || 14;
  return `--item-font: ${font}; --item-size: ${size}px`;
}

/** For one text of a line, which can have a size of its own on paper too. */
export function typeOfText({ kind, entry }: LineText): string {
  const percent = readNumber(entry?.fontScale) || (kind === "note" ? 90 : 100);
  const scale = Math.min(3, Math.max(0.5, percent / 100));
  const spacing = Math.min(0.3, Math.max(-0.05, (scale - 1) * 0.1));
  const weight = scale >= 1.25 ? "; font-weight: 700" : scale <= 0.85 ? "; font-weight: 400" : "";
  // a cart has a scale of its own
  const size = `calc(var(--item-size) * var(--m2-cart-scale, 1) * ${scale})`;
  return `font-size: ${size}; letter-spacing: ${spacing.toFixed(3)}em${weight}`;
}
