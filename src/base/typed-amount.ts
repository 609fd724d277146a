/** Digits of other writings that touch keyboards offer, by the first of each ten. */
const ZEROS = [0x0660, 0x06f0, 0x0966, 0x09e6, 0x0e50, 0xff10];

/**
 * Money as people of many countries type it: "7.50", "7,50", "$1,250.00", "1.250,00 €", "1 250". A comma before three
 * digits groups thousands. An empty field is 0, and what could mean two amounts, such as "1.250", none at all.
 */
export function readTypedAmount(typed: string): number | undefined {
  const text = plainNumber(typed).replace(/[.,]-$/, "");
  if (text === "") return typed.trim() === "" ? 0 : undefined;
  const [, sign, whole = "", decimals = ""] =
    /^(-?)\s*(\d*|[1-9]\d{0,2}(?:[\s'’]\d{3})+|[1-9]\d{0,2}(?:,\d{3})+(?=\.|$)|[1-9]\d{0,2}(?:\.\d{3})+(?=,))(?:[.,](\d{0,2}))?$/.exec(
      text,
    ) ?? [];
  if (sign === undefined || whole + decimals === "") return undefined;
  return Number(`${sign}${whole.replace(/\D/g, "") || 0}.${decimals || 0}`) || 0;
}

/** A percentage or a share: "8,875" is less than nine, as none has thousands. */
export function readTypedRate(typed: string): number | undefined {
  const text = plainNumber(typed).replace(/\s*%$/, "");
  if (text === "") return typed.trim() === "" ? 0 : undefined;
  return /^-?(\d+[.,]?\d*|[.,]\d+)$/.test(text) ? Number(text.replace(",", ".")) : undefined;
}

/** In plain digits, without a currency. */
function plainNumber(typed: string): string {
  return typed
    .replace(/\p{Nd}/gu, toDigit)
    .replace(/٫/g, ".")
    .replace(/٬/g, "'")
    .replace(/[−–—]/g, "-")
    .replace(/\p{Sc}/gu, "")
    .trim();
}

function toDigit(digit: string): string {
  const code = digit.codePointAt(0)!;
  const zero = ZEROS.find((first) => code >= first && code < first + 10);
  return zero === undefined ? digit : String(code - zero);
}

export const UNREADABLE_PRICE = "This price cannot be read. Type it like 12.50.";

/** As a field shows what is stored. */
export function priceField(price: unknown): string {
  const number = Number(price ?? 0);
  if (!Number.isFinite(number)) return String(price);
  return Number.isInteger(number) ? String(number) : number.toFixed(2);
}
