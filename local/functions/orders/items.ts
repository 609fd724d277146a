import { parseMoney, roundToCents } from "../../../src/base/money";
import { firstText, isRecord, recordOf, textOf } from "../../../src/base/text";
import { type FindPrice, priceItem } from "../../../src/services/menu/rules/prices";
import { isNoteItem } from "../../../src/services/orders/rules/items/notes";
import type {
  CloudOrderItem,
  CloudPathEntry,
  OrderItem,
} from "../../../src/services/orders/rules/order-document";
import { getPerUnitPriceForCartItem } from "../../../src/services/orders/rules/totals";

/** The lines of a request, whatever was sent. */
export function readItems(sent: unknown): CloudOrderItem[] {
  return (Array.isArray(sent) ? sent : []).filter(isRecord).map((item) => {
    const name = firstText(item.name, item.item, "Item");
    const quantity = parseMoney(item.quantity) ?? 0;
    return {
      itemId: textOf(item.itemId),
      name,
      item: name,
      quantity: quantity > 0 ? quantity : 1,
      path: (Array.isArray(item.path) ? item.path : []).flatMap(readPathEntry),
      optionalItems: [],
      parts: [],
      modifiers: [],
      choices: recordOf(item.choices),
      price: parseMoney(item.price) ?? 0,
      note: textOf(item.note) || undefined,
      ...readKitchenFields(item),
    };
  });
}

function readPathEntry(entry: unknown): (CloudPathEntry | string)[] {
  if (typeof entry === "string") return [entry];
  if (!isRecord(entry)) return [];
  return [
    {
      id: textOf(entry.id),
      label: textOf(entry.label),
      price: parseMoney(entry.price) ?? 0,
      fontScale: parseMoney(entry.fontScale) || 100,
      isDefault: entry.isDefault === true,
      ...readKitchenFields(entry),
    },
  ];
}

function readKitchenFields(sent: Record<string, unknown>) {
  const routes = (Array.isArray(sent.extraPrinterRoutes) ? sent.extraPrinterRoutes : []).map(textOf);
  return {
    prep: textOf(sent.prep) || undefined,
    printToKitchen: textOf(sent.printToKitchen) || undefined,
    extraPrinterRoutes: routes.length > 0 ? routes : undefined,
  };
}

/** The line as the order keeps it, with what it costs. */
export function toOrderItem(item: CloudOrderItem, findPrice: FindPrice): OrderItem {
  const { itemId, name, quantity, path, choices, note, prep, printToKitchen, extraPrinterRoutes } = item;
  const prices = { ...priceItem(item, findPrice), optionalPrices: 0, modifiersPrice: 0 };
  return {
    lineId: `line_${crypto.randomUUID()}`,
    itemId,
    name,
    quantity,
    activeQty: quantity,
    originalQty: quantity,
    cancelledQty: 0,
    kitchenQuantity: quantity,
    itemStatus: "active",
    sentToKitchen: true,
    ...prices,
    totalPrice: roundToCents(getPerUnitPriceForCartItem(prices) * quantity),
    path,
    choices,
    note,
    prep,
    printToKitchen,
    extraPrinterRoutes,
    __isKitchenNote: isNoteItem(itemId) || undefined,
  };
}
