import type { KitchenTexts } from "./kitchen-texts";
import { type OrderLine, type PathEntry, withoutCount } from "./line";

/** What people read about a line. */
export interface LineText {
  kind: "name" | "option" | "level" | "note";
  text: string;
  /** For one unit of the line. */
  price: number;
  entry?: PathEntry;
}

export interface TextOptions {
  /** Paper puts counts first and prices elsewhere; the kitchen has its own words for many things. */
  on?: "screen" | "paper" | "kitchen";
  /** The menu's second language where it has a text in it: nobody who reads only that may miss a "No lettuce". */
  language?: "second";
}

interface Found extends LineText {
  count: number;
  /** The ids of the choices that the text stands for. */
  ids: string[];
}

/**
 * The texts of a line, its name first. Each is told once, but what was chosen in several places is told as so many of it.
 * Paper does not tell of what was voided.
 */
export function lineTexts(line: OrderLine, options: TextOptions = {}): LineText[] {
  const { on = "screen" } = options;
  if (line.voided && on !== "screen") return [];
  const texts: Found[] = [];
  const said = new Map<string, Found>();
  const add = (text: LineText, count = 1) => {
    const key = text.text.toLowerCase();
    const known = said.get(key);
    const id = text.entry?.id ?? "";
    // older orders repeat an entry, and nothing is left out twice
    const isChoice = id !== "" && !id.startsWith("default_off_") && !known?.ids.includes(id);
    if (key === "" || (known && !isChoice)) return;
    if (known?.kind === "option") {
      Object.assign(known, {
        count: known.count + count,
        price: known.price + text.price,
        entry: text.entry,
      });
      known.ids.push(id);
      return;
    }
    const found = { ...text, count, ids: [id] };
    said.set(key, found);
    texts.push(found);
  };
  const notes = line.note.split("\n");
  const name = nameOf(line, line.isNote ? notes.shift()! : line.name);
  const text = textFor(name, options);
  if (text === "") said.set(name.label.toLowerCase(), { kind: "name", text, price: 0, count: 1, ids: [] });
  else add({ kind: "name", text, price: line.basePrice });
  for (const entry of line.path) {
    const { isDefault, price, count } = entry;
    if (!isDefault) add({ kind: "option", text: textFor(entry, options), price, entry }, count);
  }
  // a dish of which the kitchen need not know: what was chosen for it stands in its place
  if (texts[0] === undefined) return [];
  texts[0].kind = "name";
  if (line.level) add({ kind: "level", text: `Level: ${line.level}`, price: 0 });
  for (const [index, label] of notes.entries()) {
    const price = index === notes.length - 1 ? line.notePrice : 0;
    add({ kind: "note", text: textFor({ label, isNote: true }, options), price });
  }
  return texts.map(({ ids, count, ...found }) => ({ ...found, text: counted(found.text, count, on) }));
}

const counted = (text: string, count: number, on: TextOptions["on"]) => {
  if (count < 2) return text;
  return on === "screen" ? `${text} (x${count})` : `${count}x ${text}`;
};

interface Words extends KitchenTexts {
  label: string;
  /** How often it was chosen: the label can end in that number. */
  count?: number;
  price?: number;
  /** Typed by somebody: it is told as it stands. */
  isNote?: boolean;
}

function nameOf(
  { printToKitchen = "", printToKitchenSecondLanguage, isNote }: OrderLine,
  label: string,
): Words {
  return {
    label,
    isNote,
    printToKitchen: isControl(printToKitchen) ? "" : printToKitchen,
    printToKitchenSecondLanguage,
  };
}

/** What a name or a choice is called in this place, without its count; empty when it is not told there. */
function textFor(words: Words, { on = "screen", language }: TextOptions): string {
  const { label, count = 1, price = 0, isNote, printToKitchen = "", printToKitchenSecondLanguage } = words;
  if (on === "screen") return isControl(label) ? "" : withoutCount(label, count);
  const second = language && printToKitchenSecondLanguage;
  const text = second || (on === "kitchen" && printToKitchen) || label;
  const isForGuestOnly = text.startsWith("//");
  if (isControl(text) || isControl(printToKitchen) || (on === "kitchen" && isForGuestOnly)) return "";
  const plain = withoutCount(isForGuestOnly ? text.slice(2) : text, count);
  return isNote ? plain : withoutPrice(plain, [price, price / count]);
}

/** Menus use this prefix for instructions to kitchen screens. */
function isControl(text: string): boolean {
  return /^\s*printtokitchen:\/\//i.test(text);
}

/** "Extra Cheese (+$0.90)" is "Extra Cheese": the price prints by itself. But "Pizza 1+1" is a name. */
function withoutPrice(text: string, own: readonly number[]): string {
  const plain = text.trim().replace(/\(\s*\+\s*\$?\s*\d+(?:\.\d{1,2})?\s*\)$/, "");
  return plain
    .trim()
    .replace(/\+\s*(\$?)\s*(\d+(?:\.\d{1,2})?)$/, (said, sign, amount) =>
      sign !== "" || own.includes(Number(amount)) ? "" : said,
    )
    .trim();
}
