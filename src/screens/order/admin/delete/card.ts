import { joinNames, textOf } from "../../../../base/text";
import { placeOf } from "../../../../services/menu/place";
import type { QuickCustomization, QuickItem } from "../../../../services/menu/rules/menu-types";
import { withQuickRecord } from "../../../../services/menu/rules/quick/quick-changes";
import { titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { editInPlace } from "../../layout/kept-cells";
import type { CardOnScreen } from "../../menu/tools";
import { getQuickMenu, getShownRecords } from "../../quick/menu";
import { getState } from "../../state";
import { tellSaving } from "../tell";
import { isEnough } from "./least";

/** Takes a card out of the menu, after a question that names it. What hangs below it stays in the menu. */
export async function deleteCard(card: CardOnScreen): Promise<void> {
  if (card.group === undefined) await deleteItem(card);
  else await deleteOption(card.group, card);
}

async function deleteItem({ id, title }: CardOnScreen): Promise<void> {
  const item = getQuickMenu()?.items.get(id);
  const isMeant = await ask(
    "Delete?",
    `Delete this item?\n\n${title}${sharedBy(item)}${leftBy(item)}\n\nThis cannot be undone.`,
  );
  if (isMeant) await save("items", id, () => undefined);
}

async function deleteOption(groupId: string, { id, title }: CardOnScreen): Promise<void> {
  const group = getShownRecords()?.customizations.find((other) => other.id === groupId);
  if (!group) {
    showToast("Customization not found.", "error");
    return;
  }
  if (!(await ask("Delete?", `Delete option "${title}"?${sharedBy(group)}`))) return;
  const options = optionsWithout(group, id);
  if (options.length === 0) {
    if (await ask("Delete?", "No options left. Delete entire customization group?"))
      await save("customizations", groupId, () => undefined, "✅ Customization group deleted.");
    return;
  }
  if (!isEnough(textOf(group.title) || title, group.rules, options.length)) return;
  const change = (stored: QuickCustomization | undefined) =>
    stored && { ...stored, options: optionsWithout(stored, id) };
  await save("customizations", groupId, change, "✅ Option deleted.");
}

/** One card can stand below many dishes: whoever deletes it at one of them hears of the others. */
function sharedBy({ parentIds }: Pick<QuickItem, "parentIds"> = {}): string {
  const menu = getQuickMenu();
  const names = (Array.isArray(parentIds) ? parentIds : []).flatMap((id) => {
    const parent = menu?.items.get(id);
    return parent ? [titleOf(parent)] : [];
  });
  if (names.length < 2) return "";
  return `\n\nIt goes from all of these: ${joinNames(names)}.`;
}

/** The dishes of a category stay in the menu, where no cashier gets to them. */
function leftBy(item: QuickItem | undefined): string {
  const menu = getQuickMenu();
  if (!menu || item?.level !== "category") return "";
  const names = (menu.below.get(item.id) ?? []).flatMap(({ record }) => {
    const dish = menu.items.get(record.id);
    return dish && (dish.parentIds?.length ?? 0) < 2 ? [titleOf(dish)] : [];
  });
  if (names.length === 0) return "";
  return `\n\nNobody can order these any more: ${joinNames(names)}. Find Item still has them.`;
}

/** Orders name an option by its id, and by its label only when it has none. */
const optionsWithout = ({ options = [] }: QuickCustomization, id: string) =>
  options.filter((option) => (textOf(option.id) || textOf(option.label)) !== id);

const ask = (title: string, message: string) =>
  askConfirm({ title, message, confirmLabel: "Delete", dangerous: true });

async function save<Kind extends "items" | "customizations">(
  kind: Kind,
  id: string,
  change: Parameters<typeof withQuickRecord<Kind>>[3],
  done = "",
): Promise<void> {
  const place = placeOf({ viewId: getState().viewId });
  const saving = editInPlace(place, (menu) => withQuickRecord(menu, kind, id, change));
  await tellSaving(saving, { done, failed: "❌ Failed to delete: " });
}
