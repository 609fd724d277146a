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

/** The texts of a line, its name first, each once. Paper does not tell of what was voided. */
export function lineTexts(line: OrderLine, options: TextOptions = {}): LineText[] {
  const { on = "screen" } = options;
  if (line.voided && on !== "screen") return [];
  const texts: LineText[] = [];
  const said = new Set<string>();
  const add = (text: LineText) => {
    const key = text.text.toLowerCase();
    if (key !== "" && !said.has(key)) texts.push(text);
    said.add(key);
  };
  const notes = line.note.split("\n");
  const name = nameOf(line, line.isNote ? notes.shift()! : line.name);
  const text = textFor(name, options);
  add({ kind: "name", text, price: line.basePrice });
  if (text === "") said.add(name.label.toLowerCase());
  for (const entry of line.path) {
    if (!entry.isDefault) add({ kind: "option", text: textFor(entry, options), price: entry.price, entry });
  }
  // a dish of which the kitchen need not know: what was chosen for it stands in its place
  if (texts[0] === undefined) return [];
  texts[0].kind = "name";
  if (line.level) add({ kind: "level", text: `Level: ${line.level}`, price: 0 });
  for (const [index, label] of notes.entries()) {
    const price = index === notes.length - 1 ? line.notePrice : 0;
    add({ kind: "note", text: textFor({ label, count: 1 }, options), price });
  }
  return texts;
}

interface Words extends KitchenTexts {
  label: string;
  count: number;
}

function nameOf({ printToKitchen = "", printToKitchenSecondLanguage }: OrderLine, label: string): Words {
  return {
    label,
    count: 1,
    printToKitchen: isControl(printToKitchen) ? "" : printToKitchen,
    printToKitchenSecondLanguage,
  };
}

/** Empty when it says nothing here. */
function textFor(words: Words, { on = "screen", language }: TextOptions): string {
  const { label, count, printToKitchen = "", printToKitchenSecondLanguage } = words;
  if (on === "screen") return isControl(label) ? "" : label;
  const second = language && printToKitchenSecondLanguage;
  const text = second || (on === "kitchen" && printToKitchen) || label;
  const isForGuestOnly = text.startsWith("//");
  if (isControl(text) || isControl(printToKitchen) || (on === "kitchen" && isForGuestOnly)) return "";
  const plain = withoutPrice(withoutCount(isForGuestOnly ? text.slice(2) : text, count));
  return count > 1 ? `${count}x ${plain}` : plain;
}

/** Menus use this prefix for instructions to kitchen screens. */
function isControl(text: string): boolean {
  return /^\s*printtokitchen:\/\//i.test(text);
}

/** "Extra Cheese (+$0.90)" is "Extra Cheese": the price prints by itself. */
function withoutPrice(text: string): string {
  return text
    .trim()
    .replace(/\(\s*\+\s*\$?\s*\d+(?:\.\d{1,2})?\s*\)$/, "")
    .trim()
    .replace(/\+\s*\$?\s*\d+(?:\.\d{1,2})?$/, "")
    .trim();
}
