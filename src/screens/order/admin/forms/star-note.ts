/*
 * Builds a warning for an item on a level that the view requires: parents that have no items on
 * that level yet are named as no longer sold without a choice there. Without a menu, on a level
 * that is not required, for an add-on or when no such parent is left, the result is an empty
 * template.
 */
import { nothing } from "lit-html";
import { joinNames } from "../../../../base/text";
import { getCachedViewConfig } from "../../../../services/menu/place";
import type { ItemForm } from "../../../../services/menu/rules/editing/item-form";
import { isAddOn, rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import { levelsOf, titleOf, wayTo } from "../../../../services/menu/rules/quick/quick-tree";
import { notice } from "../../../../ui/content/card";
import { getQuickMenu } from "../../quick/menu";
import { getState } from "../../state";

/** The first item of a level with a star: what was sold without it is not any more. */
export function starNote(form: ItemForm) {
  const { level, parents } = form.place;
  const [menu, required] = [
    getQuickMenu(),
    getCachedViewConfig({ viewId: getState().viewId })?.m2RequiredLevels,
  ];
  if (!menu || !required?.includes(level) || isAddOn(form)) return nothing;
  // A level that is not found gives undefined rather than 0, so its parent counts as not empty and
  // goes unnamed.
  const isEmpty = (parent: string) =>
    levelsOf(menu, wayTo(menu, parent) ?? []).find((one) => one.level === level)?.items.length === 0;
  const names = parents.filter(isEmpty).flatMap((id) => menu.items.get(id) ?? []);
  if (names.length === 0) return nothing;
  const text = `Level ${rankOf(level)} has a star: with this item guests have to choose one there, and ${joinNames(names.map(titleOf))} is not sold without it.`;
  return notice("warn", text);
}
