import { textOf } from "../../../../base/text";
import { priceField, readTypedAmount, UNREADABLE_PRICE } from "../../../../base/typed-amount";
import { kitchenText } from "../../../orders/rules/items/kitchen-texts";
import { normalizeRouteContextId } from "../../../printing/rules/routes";
import type { QuickItem } from "../menu-types";
import { readMenuPrice } from "../prices";
import type { QuickRecords } from "../quick/quick-changes";
import { isAddOn, isDirect } from "../quick/quick-levels";
import { titleOf } from "../quick/quick-tree";
import { behaviorOf, type MenuPlace, placeFields, placeOfRecord } from "./places";

/** A dish, category or size as its form has it. Numbers stay as they are typed. */
export interface ItemForm extends KitchenForm {
  place: MenuPlace;
  title: string;
  price: string;
  /** Nobody has said: then whatever has a price is sold by a tap. */
  isDirect: boolean | undefined;
  /** Of what is chosen for a dish, like an option. */
  behavior?: QuickItem["behavior"] | undefined;
  /** What else such a one has, and no form shows: a copy is had in the same measures, at their prices. */
  asAddOn?: Partial<QuickItem> | undefined;
  prep: string;
  printToKitchenSecondLanguage: string;
  routes: readonly string[];
}

export function newItemForm(place: MenuPlace): ItemForm {
  const texts = { title: "", price: "", prep: "", printToKitchen: "", printToKitchenSecondLanguage: "" };
  return { ...texts, place, isDirect: undefined, routes: [] };
}

export function itemFormOf(item: QuickItem): ItemForm {
  return {
    place: placeOfRecord(item),
    title: titleOf(item),
    price: priceField(item.price),
    isDirect: isDirect(item),
    ...(isAddOn(item) && { behavior: item.behavior, asAddOn: addOnFields({ ...item }) }),
    prep: textOf(item.prep),
    printToKitchen: kitchenText(item.printToKitchen),
    printToKitchenSecondLanguage: kitchenText(item.printToKitchenSecondLanguage),
    routes: Array.isArray(item.extraPrinterRoutes) ? item.extraPrinterRoutes : [],
  };
}

const OF_ADD_ONS = ["levels", "default", "defaultOffLabel", "defaultOffPrintToKitchen"];

export const addOnFields = (stored: Record<string, unknown>): Partial<QuickItem> =>
  Object.fromEntries(Object.entries(stored).filter(([name]) => OF_ADD_ONS.includes(name)));

export function isSoldByTap({ place, isDirect, price }: ItemForm): boolean {
  return place.level !== "category" && (isDirect ?? (readTypedAmount(price) ?? 0) > 0);
}

/** What stands in the way of saving, by field. */
export type ItemErrors = Partial<Record<"title" | "price" | "parents", string>>;

export function checkItem({ title, price, place }: ItemForm): ItemErrors {
  const amount = readTypedAmount(price);
  const needsParent = place.attach !== null && place.parents.length === 0;
  return {
    ...(title.trim() === "" && { title: "Name is required." }),
    ...(amount === undefined && { price: UNREADABLE_PRICE }),
    ...(amount !== undefined && amount < 0 && { price: "A price cannot be below 0." }),
    ...(needsParent && { parents: "Please select a parent." }),
  };
}

/** The fields of a new record. */
export function itemFields(form: ItemForm): Omit<QuickItem, "id"> {
  const name = form.title.trim();
  const place = placeFields(form.place);
  const taps = behaviorOf({
    id: "",
    level: place.level,
    directToCart: isSoldByTap(form),
    ...(form.behavior && !form.isDirect && { behavior: form.behavior }),
  });
  return {
    name,
    title: name,
    price: readTypedAmount(form.price) ?? 0,
    ...place,
    ...taps,
    ...(isAddOn(taps) && form.asAddOn),
    prep: form.prep.trim(),
    printToKitchen: kitchenText(form.printToKitchen),
    printToKitchenSecondLanguage: kitchenText(form.printToKitchenSecondLanguage),
    extraPrinterRoutes: [...form.routes],
  };
}

/**
 * The record with what was changed in its form, and nothing else: somebody may have given it another price while the form was
 * open.
 */
export function withItemForm(
  stored: QuickItem,
  { opened, form }: { opened: QuickItem; form: ItemForm },
): QuickItem {
  const before = itemFields(itemFormOf(opened));
  const after = itemFields(form);
  return { ...stored, ...changedFields(before, after), ...mendedPrices(stored, after) };
}

const routesOf = ({ extraPrinterRoutes: routes }: QuickItem) => (Array.isArray(routes) ? routes : []);

/** Where a new dish of these categories prints, as long as nobody has said so. */
export function routesAbove({ items }: QuickRecords, { level, parents }: MenuPlace): string[] {
  const above = level === "level1" ? items.filter(({ id }) => parents.includes(id)) : [];
  return [...new Set(above.flatMap(routesOf))];
}

/** The printers of a dish, and these. */
export function withRoutes(own: unknown, routes: readonly string[]): string[] {
  const kept: string[] = Array.isArray(own) ? own : [];
  return [...kept, ...routes.filter((route) => !isIn(kept, route))];
}

/** Older menus name a printer as people write it. */
const isIn = (routes: readonly string[], route: string) =>
  routes.some((other) => normalizeRouteContextId(other) === normalizeRouteContextId(route));

/** Tickets go by the dish: what was changed at a category's printers is changed at those of its dishes. */
export function withRoutesBelow(
  { items, customizations }: QuickRecords,
  { opened, form }: { opened: QuickItem; form: ItemForm },
): QuickRecords {
  const before = routesOf(opened);
  const isKept = (route: string) => !isIn(before, route) || isIn(form.routes, route);
  const added = form.routes.filter((route) => !isIn(before, route));
  const change = (dish: QuickItem): QuickItem => {
    const { level, parents } = placeOfRecord(dish);
    if (level !== "level1" || !parents.includes(opened.id)) return dish;
    const routes = withRoutes(routesOf(dish).filter(isKept), added);
    return routes.join() === routesOf(dish).join() ? dish : { ...dish, extraPrinterRoutes: routes };
  };
  return { items: items.map(change), customizations };
}

export function changedFields<Fields extends object>(before: Fields, after: Fields): Partial<Fields> {
  const differs = ([name, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before[name as keyof Fields]);
  return Object.fromEntries(Object.entries(after).filter(differs)) as Partial<Fields>;
}

const PRICES = ["price", "price1", "price2", "price3"];

/** Prices that no till can read, such as "9,50": they become what the form shows, also where nobody has touched it. */
export function mendedPrices<Fields extends object>(stored: Partial<Fields>, shown: Fields): Partial<Fields> {
  const isUnread = ([name]: [string, unknown]) =>
    PRICES.includes(name) && readMenuPrice(stored[name as keyof Fields]) === undefined;
  return Object.fromEntries(Object.entries(shown).filter(isUnread)) as Partial<Fields>;
}

export const hasUnreadPrice = (stored: object) => Object.keys(mendedPrices(stored, stored)).length > 0;

/** What the kitchen reads of a thing that has a name. */
export interface KitchenForm {
  printToKitchen: string;
  /** The same, once a half-typed name has read like it: it is no copy of the name. */
  ownKitchenText?: string;
}

/**
 * What changes in a form when somebody types. Under another name the kitchen reads that one too, where it has read the old one:
 * else it would make what was there before.
 */
export function typedIn<Form extends KitchenForm>(
  form: Form,
  field: keyof Form & string,
  text: string,
): Partial<Form> {
  const { printToKitchen, ownKitchenText } = form;
  const isRead = (name: unknown) => name !== "" && name === printToKitchen;
  const isName = field === "title" || field === "label";
  const follows = isName && isRead(form[field]) && printToKitchen !== ownKitchenText;
  return {
    ...(follows && { printToKitchen: text }),
    ...(isName && !follows && isRead(text) && { ownKitchenText: text }),
    [field]: text,
  } as Partial<Form>;
}

/** What a form has emptied, and the kitchen's text for a default that is off: no form shows it, and it would say the old one. */
export function goneFields(before: object, after: object): string[] {
  const gone = Object.keys(before).filter((name) => !(name in after));
  return "defaultOffLabel" in changedFields(before, after) ? [...gone, "defaultOffPrintToKitchen"] : gone;
}
