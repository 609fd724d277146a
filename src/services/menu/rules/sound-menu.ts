/*
 * Checks the shape of unknown values before they are treated as menus, submenus or quick lists.
 * The exported guards are put together from small predicates that return true or false and leave
 * the value as it is. Absent parts of a menu pass, while a part that is there has to fit.
 */
import { isRecord, textOf } from "../../../base/text";
import type { Fields } from "./cards/join";
import type { MenuState, QuickCustomization, QuickItem } from "./menu-types";

/** Whether what came from outside the system can be shown as a menu. Whoever shows one looks no further. */

export function isMenuState(value: unknown): value is MenuState {
  if (!isRecord(value)) return false;
  const { kioskMenuData, menuData, kioskSubmenus, submenus, submenus1, submenus2 } = value;
  return (
    [kioskMenuData, menuData].every((main) => isAbsent(main) || isMain(main)) &&
    [kioskSubmenus, submenus, submenus2].every((map) => isMapOf(map, isSubmenu)) &&
    isMapOf(submenus1, isRecord)
  );
}

/**
 * A submenu without cards passes; with cards, each needs an id.
 */
export function isSubmenu(value: unknown): value is Fields {
  return isRecord(value) && isListOrAbsent(value.cards);
}

const isMain = (value: unknown) =>
  isRecord(value) && isListOrAbsent(value.categories) && isListOrAbsent(value.cards);

/**
 * Unlike the cards of a submenu, the list itself must be there, though it may be empty.
 */
export function isItemList(value: unknown): value is QuickItem[] {
  return isList(value) && value.every(hasLevel);
}

/**
 * Options need no ids, only to be records.
 */
export function isCustomizationList(value: unknown): value is QuickCustomization[] {
  return isList(value) && value.every((group) => hasLevel(group) && isRecordListOrAbsent(group.options));
}

const hasLevel = ({ level }: Fields) => textOf(level) !== "";
const isAbsent = (value: unknown) => value === undefined || value === null;

/**
 * One wrong entry rejects the whole map.
 */
function isMapOf(value: unknown, isRight: (entry: unknown) => boolean): boolean {
  return isAbsent(value) || (isRecord(value) && Object.values(value).every(isRight));
}

/** Of records that can be told apart. */
function isList(value: unknown): value is Fields[] {
  // The records are checked first, because taking `id` out of null would throw. Two equal ids
  // still pass.
  return isRecordList(value) && value.every(({ id }) => textOf(id) !== "");
}

const isListOrAbsent = (value: unknown) => isAbsent(value) || isList(value);
const isRecordList = (value: unknown): value is Fields[] => Array.isArray(value) && value.every(isRecord);
const isRecordListOrAbsent = (value: unknown) => isAbsent(value) || isRecordList(value);
