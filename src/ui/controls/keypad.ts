import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { type Cents, moneyText, toCents } from "../../base/money";
import { readTypedAmount } from "../../base/typed-amount";
import { sign } from "../signs";
import "./keypad.css";

export type Key = "0" | "1" | "2" | "3" | "4" | "5" | "6" | "7" | "8" | "9" | "00" | "." | "clear" | "back";

/** Grid areas cannot begin with a digit. */
const AREAS: [Key, string][] = [
  ["1", "one"],
  ["2", "two"],
  ["3", "three"],
  ["4", "four"],
  ["5", "five"],
  ["6", "six"],
  ["7", "seven"],
  ["8", "eight"],
  ["9", "nine"],
  ["0", "zero"],
  ["00", "zeros"],
  [".", "point"],
  ["clear", "clear"],
  ["back", "back"],
];

const WITHOUT = {
  money: ["."],
  pin: ["00", "."],
  /** As high and wide as that for a PIN, where one follows the other. */
  amount: [".", "clear"],
  plain: ["00", "clear"],
} satisfies Record<string, Key[]>;
type KeypadKind = keyof typeof WITHOUT;

/** The keys alone. A tap leaves the focus in the field that is being filled. */
export function keypad(kind: KeypadKind, onKey: (key: Key) => void): TemplateResult {
  const keys = AREAS.filter(([key]) => !(WITHOUT[kind] as Key[]).includes(key));
  const press = pressKeys(onKey);
  return html`<div class="ui-keypad ui-keypad-${kind}" @pointerdown=${press} @mousedown=${stayInField} @click=${press}>
    ${keys.map(
      ([key, area]) => html`<button
        type="button"
        class="ui-key ui-key-${key}"
        style="grid-area: ${area}"
        data-key=${key}
        aria-label=${key === "back" ? "Delete last digit" : key === "clear" ? "Clear" : key}
      >${key === "back" ? sign("backspace") : key === "clear" ? "C" : key}</button>`,
    )}
  </div>`;
}

function stayInField(event: Event): void {
  event.preventDefault();
}

/** A dialog that is higher than the window, as on a phone, is scrolled by its keys, too: there a key counts when it is let go. */
let mayScroll = false;

/**
 * For presses and clicks on all keys, which say by `data-key` what they are. A key counts when it is touched: browsers make no
 * click of two taps that overlap, as thumbs in a hurry make them, nor of a finger that slides, and an amount would lack digits.
 */
export function pressKeys(onKey: (key: Key) => void): (event: PointerEvent) => void {
  return ({ type, target, button, detail }) => {
    const place = target as Element;
    if (type === "pointerdown") {
      const body = place.closest(".ui-modal-body");
      mayScroll = body !== null && body.scrollHeight > body.clientHeight;
    }
    // a click that no press has begun comes from a keyboard or a screen reader
    const counts = type === "click" ? mayScroll || detail === 0 : !mayScroll && button === 0;
    const key = place.closest<HTMLElement>("[data-key]")?.dataset.key;
    if (counts && key) onKey(key as Key);
  };
}

/** The digits after a key. The double zero starts no amount and may make one digit more than the limit. */
export function typeKey(digits: string, key: Key, limit = 9): string {
  if (key === "clear") return "";
  if (key === "back") return digits.slice(0, -1);
  if (key === ".") return digits.includes(".") ? digits : `${digits || "0"}.`;
  if (digits.length >= limit || (key === "00" && digits === "")) return digits;
  return digits + key;
}

/** Digits fill in cents, as at a till: "1250" is $12.50. A typed point ends the dollars: "12.5" is the same. */
export function centsOfDigits(digits: string): Cents {
  return digits.includes(".") ? toCents(Number(digits)) : Number(digits);
}

interface AmountEntry {
  label: string;
  /** As typed; `centsOfDigits` reads them. */
  digits: string;
  onDigits: (digits: string) => void;
  onEnter?: () => void;
  /** Of the field. */
  id?: string;
  keys?: KeypadKind;
  /** Stands between the amount and its keys. */
  between?: unknown;
  /** The first digit begins anew; the last one can still be taken off. */
  isReplaced?: boolean;
}

/** An amount with its keypad. Keys of a keyboard and a pasted "$12.50" count too. */
export function amountEntry(props: AmountEntry): TemplateResult {
  const { label, digits, onDigits, onEnter, id, keys = "money", between = nothing } = props;
  const type = (key: Key, start = digits) => {
    const next = typeKey(props.isReplaced && key !== "back" ? "" : start, key);
    // there is nothing below a cent
    if (!/\.\d{3}/.test(next)) onDigits(next);
  };
  const edit = (event: InputEvent) => {
    event.preventDefault();
    const input = event.target as HTMLInputElement;
    const start = input.selectionStart === input.selectionEnd ? digits : "";
    if (event.inputType === "insertLineBreak") onEnter?.();
    else if (event.inputType.startsWith("delete")) type("back", start);
    else if (/^\d$/.test(event.data ?? "")) type(event.data as Key, start);
    else if (event.data === "." || event.data === ",") type(".", start);
    else if (event.inputType === "insertFromPaste") onDigits(pastedDigits(event.data) ?? digits);
  };
  return html`<div class="ui-amount">
    <label>${label}
      <input id=${id ?? nothing} class="ui-number" inputmode="none" autocomplete="off" .value=${live(moneyText(centsOfDigits(digits)))} @beforeinput=${edit} />
    </label>
    ${between}
    ${keypad(keys, (key) => type(key))}
  </div>`;
}

function pastedDigits(text: string | null): string | undefined {
  const amount = text?.trim() ? readTypedAmount(text) : undefined;
  return amount !== undefined && amount >= 0 && amount * 100 < 1e9 ? String(toCents(amount)) : undefined;
}
