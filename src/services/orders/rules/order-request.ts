import { readNumber } from "../../../base/money";
import { firstText, textOf, wordOf } from "../../../base/text";
import { noteText } from "./items/notes";
import type { CloudOrderItem, CloudPathEntry, OrderItem, StoredPathEntry } from "./order-document";

/** A line as a cart or an order holds it. */
export interface OrderLine extends OrderItem {
  /** Of one unit without its path, as this device worked it out. */
  localBasePrice?: number | null;
  total?: number;
  extra?: { note?: string };
  parts?: unknown[];
  modifiers?: unknown[];
}

/** Lines as the cloud takes them. It prices them itself; what they cost here is left out. */
export function convertCartToCloudFormat(lines: readonly OrderLine[]): CloudOrderItem[] {
  return lines.map((line) => {
    const name = firstText(line.title, line.name) || "Item";
    const choices = line.choices ?? {};
    return {
      itemId: firstText(line.itemId, line.id),
      name,
      quantity: readNumber(line.quantity) || 1,
      path: (line.path ?? []).map((entry) => (typeof entry === "string" ? entry : toCloudEntry(entry))),
      optionalItems: [],
      parts: line.parts ?? [],
      modifiers: line.modifiers ?? [],
      choices,
      ...printing(line),
      item: name,
      price: basePrice(line),
      ...present("note", noteText(line.note || line.extra?.note)),
      ...(Object.keys(choices).length > 0 && { exc: choices }),
    };
  });
}

function toCloudEntry(entry: StoredPathEntry): CloudPathEntry {
  return {
    ...present("id", textOf(entry.id)),
    label: firstText(entry.label, entry.title, entry.name),
    price: entry.price || 0,
    fontScale: entry.fontScale || 100,
    isDefault: entry.isDefault ?? false,
    ...printing(entry),
  };
}

type Printing = Pick<CloudOrderItem, "prep" | "printToKitchen" | "extraPrinterRoutes">;

function printing({ prep, printToKitchen, extraPrinterRoutes = [] }: Printing): Printing {
  const routes = new Set(extraPrinterRoutes.map(wordOf).filter(Boolean));
  return {
    ...present("prep", textOf(prep)),
    ...present("printToKitchen", kitchenText(printToKitchen)),
    ...(routes.size > 0 && { extraPrinterRoutes: [...routes] }),
  };
}

function present<Name extends string>(name: Name, text: string): { [key in Name]?: string } {
  return (text === "" ? {} : { [name]: text }) as { [key in Name]?: string };
}

/** What the kitchen's ticket says in place of a name. Older menus hold missing values written out as words. */
export function kitchenText(value: unknown): string {
  const text = textOf(value);
  return /^(nan|undefined|null|false|true)$/i.test(text) ? "" : text;
}

/** The price of one unit without its path, whose prices the cloud adds; 0 leaves it to the menu. */
function basePrice(line: OrderLine): number {
  const path = (line.path ?? []).map((entry) =>
    typeof entry === "string" ? 0 : (readNumber(entry.price) ?? 0),
  );
  const last = path.at(-1) ?? 0;
  // such a base price was taken from the last option instead of the item
  if (last > 0 && line.localBasePrice === last) return 0;
  if (line.localBasePrice != null) return readNumber(line.localBasePrice) ?? 0;
  const own = readNumber(line.price) || readNumber(line.basePrice);
  if (own) return own;
  const total = readNumber(line.totalPrice ?? line.total) ?? 0;
  if (total <= 0) return 0;
  const quantity = readNumber(line.quantity ?? line.activeQty ?? line.originalQty) ?? 1;
  return Math.max(0, total / Math.max(1, quantity) - path.reduce((sum, price) => sum + price, 0));
}
