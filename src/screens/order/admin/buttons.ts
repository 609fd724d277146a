/*
 * Describes the buttons above the menu as data: one record tells what each is and does, one list
 * how they stand together. Labels and reasons that depend on the moment are functions, answered
 * from the current state when they are called. Most forms and larger tasks are imported inside the
 * tap, so their code loads when it is first needed. A new button needs its id in the type, an
 * entry in the record and a place in the groups; the compiler demands the entry, but not the
 * place.
 */
import type { TemplateResult } from "lit-html";
import { editingSign } from "../../../ui/editing-signs";
import { sign } from "../../../ui/signs";
import { addLevel, deepestShown, removeLevel } from "./arrange/levels";
import { copyCards, copyLabel, pasteCards, pasteLabel, whyNoPaste } from "./copies/copies";
import { openMenuSettings } from "./settings/modal";
import { getSelectedItem } from "./state";
import { addNewView } from "./views/add-view";
import { publishMenu } from "./views/publish";

/** The buttons above the menu, each with what it does. */

interface AdminButton {
  /**
   * A function where the text follows the state, such as "Paste (3)".
   */
  label: string | (() => string);
  /** While its work runs. */
  busyLabel?: string;
  /**
   * Made once, when this module loads, and used for each drawing.
   */
  sign: TemplateResult;
  /**
   * Needed most where labels are alike: adding and removing a level are both called "Level".
   */
  title?: string;
  /** For views of one kind: those with levels, or menus of cards. */
  only?: "quick" | "cards";
  /** Why it cannot be used now. */
  disabled?: () => string | undefined;
  /** As long as a promise runs, the button is busy. What fails is told with its message. */
  onTap: () => unknown;
  isMain?: boolean;
}

export type AdminButtonId =
  | "addViewBtn"
  | "addCategoryBtn"
  | "addCardBtn"
  | "addQuickItemBtn"
  | "addCustomizationBtn"
  | "editQuickItemBtn"
  | "copyCardsBtn"
  | "pasteCardsBtn"
  | "m2AdminItemSearchBtn"
  | "addLevelBtn"
  | "removeLevelBtn"
  | "menuSettingsBtn"
  | "importQuickItemsBtn"
  | "uploadUberMenuBtn"
  | "publishMenuBtn";

/** As they stand beside each other. */
export const GROUPS: readonly (readonly AdminButtonId[])[] = [
  ["addViewBtn"],
  ["addCategoryBtn", "addCardBtn", "addQuickItemBtn", "addCustomizationBtn"],
  ["editQuickItemBtn", "copyCardsBtn", "pasteCardsBtn"],
  ["m2AdminItemSearchBtn"],
  ["addLevelBtn", "removeLevelBtn", "menuSettingsBtn"],
  ["importQuickItemsBtn", "uploadUberMenuBtn", "publishMenuBtn"],
];

export const ADMIN_BUTTONS: Record<AdminButtonId, AdminButton> = {
  addViewBtn: { label: "Add View", sign: sign("plus"), onTap: addNewView },

  addCategoryBtn: {
    label: "Add Category",
    sign: sign("plus"),
    only: "cards",
    // The promise covers loading the form too, so the button is busy from the tap on, and a failed
    // load is told like any other failure.
    onTap: async () => (await import("./forms/card")).addCategory(),
  },
  addCardBtn: {
    label: "Add Item",
    sign: sign("plus"),
    only: "cards",
    onTap: async () => (await import("./forms/card")).addCard(),
  },
  addQuickItemBtn: {
    label: "Add Item",
    sign: sign("plus"),
    only: "quick",
    // Labelled like addCardBtn, but `only` parts them by the kind of view.
    onTap: async () => (await import("./forms/item")).addItem(),
  },
  addCustomizationBtn: {
    label: "Customization",
    sign: sign("plus"),
    only: "quick",
    onTap: async () => (await import("./forms/group")).addGroup(),
  },

  editQuickItemBtn: {
    label: "Edit Item",
    sign: sign("pencil"),
    only: "quick",
    // The text is both the reason and what disables the button; undefined leaves it usable.
    disabled: () =>
      getSelectedItem() ? undefined : "Select an item first (click the card), then press Edit Item.",
    // The `!` relies on `disabled` above: without a selected item there is no id to edit.
    onTap: async () => (await import("./forms/item")).editItem(getSelectedItem()!.id),
  },
  copyCardsBtn: { label: copyLabel, sign: editingSign("copy"), only: "quick", onTap: copyCards },
  pasteCardsBtn: {
    label: pasteLabel,
    sign: sign("into"),
    only: "quick",
    disabled: whyNoPaste,
    onTap: pasteCards,
  },

  m2AdminItemSearchBtn: {
    label: "Find Item",
    title: "Search items and show category / menu path",
    sign: sign("search"),
    only: "quick",
    onTap: async () => (await import("./find/find-item")).openFindItem(),
  },

  addLevelBtn: {
    label: "Level",
    title: "Add Level (max 6)",
    sign: sign("plus"),
    only: "quick",
    // This looks at the deepest level shown: with levels 1 to 6 on screen it is 6, and no further
    // one can be added.
    disabled: () => (deepestShown() >= 6 ? "Maximum 6 levels allowed." : undefined),
    onTap: addLevel,
  },
  removeLevelBtn: {
    label: "Level",
    title: "Remove Last Level",
    sign: sign("minus"),
    only: "quick",
    // deepestShown gives 1 also while no arrangement is known, so the button is disabled then as
    // well.
    disabled: () => (deepestShown() <= 1 ? "At least 1 level must remain." : undefined),
    onTap: removeLevel,
  },
  menuSettingsBtn: { label: "Settings", sign: sign("gear"), onTap: openMenuSettings },

  importQuickItemsBtn: {
    label: "Import QuickItems",
    title: "Import JSON array into m2QuickItems for the current Branch/View",
    sign: sign("into"),
    only: "quick",
    onTap: async () => (await import("./import/import")).importMenu(),
  },
  uploadUberMenuBtn: {
    label: "Upload Menu to Uber",
    busyLabel: "Uploading...",
    sign: editingSign("out"),
    only: "quick",
    // "Uploading..." stands there from the tap on, while the module is still loading too.
    onTap: async () => (await import("./uber-upload")).uploadMenuToUber(),
  },
  publishMenuBtn: {
    label: "Publish",
    sign: editingSign("publish"),
    isMain: true,
    onTap: publishMenu,
  },
};
