/*
 * Turns a line into the two shapes in which it is written: the item that an order stores, and the
 * item of the request that creates an order. Only the stored item carries over other fields that
 * the line came with, and only its path begins with the dish itself. Both end the path with the
 * note, if there is one, and share the helpers that leave out details without a value.
 */
import { roundToCents } from "../../../../base/money";
import type { CloudOrderItem, CloudPathEntry, OrderItem, StoredPathEntry } from "../order-document";
import type { KitchenTexts } from "./kitchen-texts";
import type { OrderLine, PathEntry } from "./line";
import { NOTE_ENTRY } from "./notes";

/**
 * What `readLine` reads besides the fields written here. Left on a line that has changed since, they would say how it
 * once was.
 */
const OLDER_NAMES = new Set([
  ...[
    "id",
    "title",
    "item",
    "itemName",
    "menuItemId",
    "qty",
    "count",
    "price",
    "unitPrice",
    "total",
    "lineTotal",
  ],
  ...["localBasePrice", "localPathPrices", "localPrice", "notes", "extra", "itemNote", "specialInstructions"],
  ...["menuCategoryId", "categoryName", "menuCategoryTitle", "__noteItem", "__isKitchenNote", "voidStatus"],
  ...["note", "level", "choices", "categoryId", "categoryTitle", "voidsLineId"],
  ...["prep", "printToKitchen", "printToKitchenSecondLanguage", "extraPrinterRoutes"],
]);
/**
 * Kept from the stored fields only while the line is voided, so that a line that counts again does
 * not carry the time or reason of an earlier void.
 */
const VOID_MARKS = new Set(["voided", "voidedAt", "voidedBy", "voidReason"]);

/** The line as orders, queues, edits and split tickets keep it. */
export function toOrderItem(line: OrderLine): OrderItem {
  const { stored = {}, quantity, voided, unitPrice, basePrice, note } = line;
  // Fields unknown here survive a rewrite. Names that are written below only when set, such as
  // note, must go: an emptied note would otherwise come back from the stored fields.
  const others = Object.entries(stored).filter(
    ([field]) => !OLDER_NAMES.has(field) && (voided || !VOID_MARKS.has(field)),
  );
  // Stored fields replace what stands above them, so an earlier voidReason is kept, and yield to
  // what stands below. With quantity 2, base price 5 and unit price 6.5, pathPrices is 1.5 and
  // totalPrice 13. Voiding that line moves the 2 from activeQty to cancelledQty, but totalPrice
  // stays 13.
  return {
    optionalItems: [],
    kitchenQuantity: quantity,
    ...(voided && { voidReason: "edited_in_m2" }),
    ...Object.fromEntries(others),
    lineId: line.lineId,
    itemId: line.itemId,
    name: line.name,
    quantity,
    activeQty: voided ? 0 : quantity,
    originalQty: quantity,
    cancelledQty: voided ? quantity : 0,
    itemStatus: voided ? "cancelled" : "active",
    sentToKitchen: true,
    basePrice: roundToCents(basePrice),
    pathPrices: roundToCents(unitPrice - basePrice),
    optionalPrices: 0,
    modifiersPrice: 0,
    totalPrice: roundToCents(unitPrice * quantity),
    path: [dishEntry(line), ...line.path.map(storedEntry), ...noteEntries(line)],
    ...(voided && { voided }),
    ...(note && { note }),
    ...(line.customizationsModified !== undefined && { customizationsModified: line.customizationsModified }),
    ...(line.isNote && { __isKitchenNote: true }),
    ...(line.voidsLineId && { voidsLineId: line.voidsLineId }),
    ...detailsOf(line),
  };
}

/** The line as the request takes it that creates an order. */
export function toCloudItem(line: OrderLine): CloudOrderItem {
  const { lineId, itemId, name, quantity, note, choices = {} } = line;
  const basePrice = roundToCents(line.basePrice);
  // Here price is the base price alone; what the choices add is in pathPrices. An empty choices is
  // still sent, an empty exc is not.
  return {
    lineId,
    itemId,
    name,
    item: name,
    quantity,
    path: [...line.path, ...noteEntries(line)].map(cloudEntry),
    optionalItems: [],
    parts: [],
    modifiers: [],
    price: basePrice,
    basePrice,
    pathPrices: roundToCents(line.unitPrice - line.basePrice),
    ...(note && { note }),
    ...(Object.keys(choices).length > 0 && { exc: choices }),
    ...detailsOf(line),
    choices,
  };
}

function detailsOf(line: OrderLine): Partial<CloudOrderItem> {
  const { level, choices, categoryId, categoryTitle } = line;
  return {
    ...(level && { level }),
    ...(choices && { choices }),
    ...(categoryId && { categoryId }),
    ...(categoryTitle && { categoryTitle }),
    ...kitchenTextsOf(line),
  };
}

function kitchenTextsOf(texts: KitchenTexts): KitchenTexts {
  const { prep, printToKitchen, printToKitchenSecondLanguage, extraPrinterRoutes } = texts;
  return {
    ...(prep && { prep }),
    ...(printToKitchen && { printToKitchen }),
    ...(printToKitchenSecondLanguage && { printToKitchenSecondLanguage }),
    ...(extraPrinterRoutes?.length && { extraPrinterRoutes }),
  };
}

/** Older screens look for the dish in its own path. */
function dishEntry(line: OrderLine): StoredPathEntry {
  return { id: line.itemId, label: line.name, price: 0, fontScale: 100, ...kitchenTextsOf(line) };
}

function storedEntry(entry: PathEntry): StoredPathEntry {
  return { fontScale: 100, ...entry };
}

/**
 * isNoteEntry knows a note by this id or this __src.
 */
function noteEntries({ note, notePrice }: OrderLine): PathEntry[] {
  if (note === "") return [];
  return [{ id: NOTE_ENTRY, label: note, price: notePrice, count: 1, fontScale: 90, __src: "note" }];
}

/**
 * Fields are named one by one, so that anything else on an entry stays out of the request.
 */
function cloudEntry(entry: PathEntry): CloudPathEntry {
  const { id, label, price, count, unitPrice, fontScale = 100, isDefault = false, __src } = entry;
  return {
    id,
    label,
    price,
    count,
    fontScale,
    isDefault,
    ...(unitPrice !== undefined && { unitPrice }),
    ...(__src && { __src }),
    ...kitchenTextsOf(entry),
  };
}
