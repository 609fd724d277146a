/*
 * Deletes one dish, or one option of a group, from the quick records of the menu. A card that
 * itemOf resolves is handled as an item; otherwise its group leads to the option. Both ways ask
 * first and end in save, which hands a change function to editInPlace and leaves the messages to
 * tellSaving. A change that answers undefined takes the whole record out.
 */
import { joinNames, textOf } from "../../../../base/text";
import { placeOf } from "../../../../services/menu/place";
import type { QuickCustomization, QuickItem } from "../../../../services/menu/rules/menu-types";
import { withQuickRecord } from "../../../../services/menu/rules/quick/quick-changes";
import { namesOf, titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { editInPlace } from "../../layout/kept-cells";
import type { CardOnScreen } from "../../menu/tools";
import { getQuickMenu, getShownRecords } from "../../quick/menu";
import { getState } from "../../state";
import { itemOf } from "../state";
import { tellSaving } from "../tell";
import { isEnough } from "./least";
import { lostText } from "./lost";

/** Takes a card out of the menu, after a question that names it. What hangs below it stays in the menu. */
export async function deleteCard(card: CardOnScreen): Promise<void> {
  const item = itemOf(card);
  if (item) await deleteItem(item);
  else if (card.group !== undefined) await deleteOption(card.group, card);
}

async function deleteItem(item: QuickItem): Promise<void> {
  const { id } = item;
  // Runs the same removal on the current records as a trial, before anything is saved, so the
  // question can name the dishes that would end up out of reach.
  const left = lostText((menu) => withQuickRecord(menu, "items", id, () => undefined), id);
  const isMeant = await ask(
    "Delete?",
    `Delete this item?\n\n${titleOf(item)}${sharedBy(item)}${left}\n\nThis cannot be undone.`,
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
  // Counted before saving, because the result picks the way: none left offers to delete the whole
  // group, otherwise the group's rules are checked against what remains.
  const options = optionsWithout(group, id);
  if (options.length === 0) {
    if (await ask("Delete?", "No options left. Delete entire customization group?"))
      await save("customizations", groupId, () => undefined, "✅ Customization group deleted.");
    return;
  }
  if (!isEnough(textOf(group.title) || title, group.rules, options.length)) return;
  // Works on the stored group it is given at saving, not on the one found on the screen above. A
  // group that is missing by then stays missing.
  const change = (stored: QuickCustomization | undefined) =>
    stored && { ...stored, options: optionsWithout(stored, id) };
  await save("customizations", groupId, change, "✅ Option deleted.");
}

/** One card can stand below many dishes: whoever deletes it at one of them hears of the others. */
export function sharedBy({ parentIds }: Pick<QuickItem, "parentIds"> = {}): string {
  const menu = getQuickMenu();
  // Anything but an array counts as no parents, and ids the menu does not know drop out. Three ids
  // with one unknown give two names and the sentence; two with one unknown give an empty text.
  const names = (Array.isArray(parentIds) ? parentIds : []).flatMap((id) => {
    const parent = menu?.items.get(id);
    return parent ? [titleOf(parent)] : [];
  });
  if (names.length < 2) return "";
  return `\n\nIt goes from all of these: ${joinNames(names)}.`;
}

function optionsWithout({ options = [] }: QuickCustomization, id: string) {
  // The names are worked out for the full list and matched by position, so they have to be made
  // before the filter shortens anything.
  const names = namesOf(options);
  return options.filter((_, at) => names[at] !== id);
}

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
