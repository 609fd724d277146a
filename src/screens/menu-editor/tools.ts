import type { TemplateResult } from "lit-html";
import { createHook } from "../../base/hook";
import type { Menu } from "../../services/menu/rules/cards/join";
import type { MenuCard, MenuCategory } from "../../services/menu/rules/menu-types";
import type { SectionView, Settings } from "./settings/section";

/**
 * What Admin Mode adds to the screen. Its modules load with it and fill these: no cashier pays for them. They are only asked
 * while `isAdminMode` holds, but for those that say so.
 */

export interface CardOnScreen {
  card: MenuCard | MenuCategory;
  /** Its submenu; nothing for a category on the main menu. */
  page: string | undefined;
}

export interface CardTools {
  /** Another one draws the card anew. */
  mark: unknown;
  view(): TemplateResult;
}

/** Over each card, as the last of its contents. */
export const cardTools = createHook<[CardOnScreen], CardTools | undefined>();

/** In the menu's region, over all cards. */
export const pageTools = createHook<[], TemplateResult | undefined>();

/** In place of the title and the mode's button; Settings stays at their right. */
export const headerTools = createHook<[], TemplateResult | undefined>();

/** Asked before a tap leads on. True: the tap was theirs, such as the end of a drag or one on a button. */
export const takesTap = createHook<[event: Event], boolean>();

/** As its own button does it. */
export const endAdminMode = createHook<[]>();

/** The menu on screen with the changes that are still on their way to the cloud. Asked at all times. */
export const withOwnChanges = createHook<[menu: Menu], Menu>();

/** Sections of the settings. */
export const adminSections = {
  views: createHook<[Settings], SectionView>(),
  /** Asked at all times. */
  layout: createHook<[Settings], SectionView>(),
};
