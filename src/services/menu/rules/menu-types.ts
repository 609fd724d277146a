/**
 * The menu of a view as the cloud keeps it. A card view has one menu document with categories, submenus and
 * cards; a quick view has one document an item and one a customization group below it. Prices are decimal.
 */

/** `branches/{branch}/views/{view}/menu/menustate`, and the branch's older `newmenu/menustate`. */
export interface MenuState {
  kioskMenuData?: MenuData;
  /** Older name of `kioskMenuData`, which nobody reads where both exist. */
  menuData?: MenuData;
  /** Where the oldest menus keep the cards of `kioskMenuData`. */
  cards?: MenuCard[];
  kioskSubmenus?: Record<string, MenuSubmenu>;
  /** Older name of `kioskSubmenus`. */
  submenus?: Record<string, MenuSubmenu>;
  submenus1?: Record<string, Submenu1Tab>;
  submenus2?: Record<string, MenuSubmenu>;
  systemType?: SystemType;
  schemaVersion?: number;
  bundleVersion?: string | number;
  bundleHash?: string | number;
  /** Every write moves it: other devices notice a change by nothing else. */
  updatedAt?: unknown;
  publishedAt?: unknown;
  layout?: Record<string, unknown> | null;
  globalItemFontSize?: number;
  globalItemFontWeight?: number;
}

export type SystemType = "m2" | "new_panel";

export interface MenuData {
  categories?: MenuCategory[];
  /** The menu editor's flat list of all cards. */
  cards?: MenuCard[];
  viewFontSizePx?: number;
  viewFontFamily?: string;
  standardCategoryFontSizePx?: number;
  /** Older name of the same. */
  standardCategoryCardFontSizePx?: number;
  standardCategoryCardSize?: CardSize;
  globalItemFontSize?: number;
  globalItemFontWeight?: number;
}

export interface CardSize {
  widthPct: number;
  heightPct: number;
}

/** Percentages from the edges of the grid; `cellNumber` (row × 10 + column) wins when both are there. */
export interface CardPosition {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface MenuCategory {
  id: string;
  name?: string;
  title?: string;
  description?: string;
  imageUrl?: string;
  cellNumber?: number;
  position?: CardPosition;
  /** Oldest form of `position`. */
  positionPct?: CardPosition;
  submenuId?: string;
  targetSubmenuId?: string | null;
  openSubmenuId?: string | null;
  targetSubmenu?: string | null;
  submenu1Ids?: string[];
  submenu1IDs?: string[];
  level?: "category";
  behavior?: "CATEGORY";
  isCategory?: boolean;
  type?: "category";
  price?: number | null;
  fontSize?: number;
  fontWeight?: number;
}

export interface Submenu1Tab {
  id: string;
  title?: string;
  name?: string;
  level?: "submenu1";
  parentCategoryId?: string;
  targetSubmenu2Id?: string;
  targetSubmenuId?: string;
}

export interface MenuSubmenu {
  id: string;
  name?: string;
  title?: string;
  cards?: MenuCard[];
  level?: "submenu2";
  parentSubmenu1Id?: string;
  standardCardSize?: CardSize;
  textSizePx?: number | null;
  /** Older names of the text size. */
  menuFontSize?: number;
  viewFontSize?: number;
  /** Stands in the place of a deleted submenu. */
  _deleted?: boolean;
  deleted?: boolean;
  /** Stands in the menu document for a submenu that has moved out. */
  _migrated?: boolean;
}

export type CardBehavior =
  /** It opens what it leads to, waits for a step on its page, or goes into the cart. */
  | ""
  | "ADD_TO_CART"
  | "OPEN_SUBMENU"
  | "NEXT"
  | "CHOICE"
  | "OPTIONAL"
  | "OPTIONAL_WITH_LEVEL"
  | "NOTE"
  | "CATEGORY"
  /** These two are imported only; a card with one of them adds to the cart. */
  | "ADD_TO_CART_DIRECT"
  | "TOGGLE";

/** Prices that other programs have set, for guests elsewhere. None of the system's own forms does. */
export type ChannelPrices = {
  [Name in
    | ("basePrice" | "cloudPrice" | "totalPrice")
    | ("deliveryPrice" | "priceDelivery" | "uberDeliveryPrice" | "delivery_price")
    | ("pickupPrice" | "pricePickup" | "uberPickupPrice" | "pickup_price")
    | ("inStorePrice" | "in_store_price")]?: number | null;
};

/** What the kitchen reads, and which further printers get it. */
interface OnTickets {
  prep?: string;
  printToKitchen?: string;
  printToKitchenSecondLanguage?: string;
  extraPrinterRoutes?: string[];
}

/** What is said of an option, also of a card or an item that is chosen like one. */
interface OfAnOption extends OnTickets {
  /** Read with `readFlag`. */
  default?: unknown;
  defaultOffLabel?: string;
  defaultOffPrintToKitchen?: string;
  /** How large its text is on orders, in percent. Only menus of cards have it. */
  receiptFontScale?: number;
}

/** Fields that a card's behaviour does not use are stored as null. */
export interface MenuCard extends ChannelPrices, OfAnOption {
  id: string;
  title?: string;
  name?: string;
  label?: string;
  description?: string;
  imageUrl?: string;
  price?: number | null;
  /** Absent: `ADD_TO_CART` with a price above 0, else the card counts as a category. */
  behavior?: CardBehavior;
  cellNumber?: number;
  position?: CardPosition;
  targetSubmenuId?: string | null;
  submenuId?: string | null;
  openSubmenuId?: string | null;
  targetSubmenu?: string | null;
  targetSubmenu2Id?: string;
  submenu2Id?: string;
  choiceKey?: string | null;
  required?: boolean;
  options?: MenuChoiceOption[] | null;
  rules?: CustomizationRules | null;
  levels?: MenuCardLevels | null;
  nextAction?: "OPEN_SUBMENU" | "ADD_TO_CART" | null;
  dependsOnChoiceKeys?: string[] | null;
  style?: { titleColor?: string; backgroundColor?: string; menuFontSizePx?: number };
  fontSize?: number;
  fontWeight?: number;
  level?: "item" | "submenu1";
  parentSubmenu1Id?: string;
  parentSubmenu2Id?: string;
  createdAt?: unknown;
}

export interface MenuChoiceOption extends OnTickets {
  id: string;
  label: string;
  price?: number;
  /** Read with `readFlag`. */
  default?: unknown;
}

export type CardLevel = "level1" | "level2" | "level3";

export interface MenuCardLevels {
  level1?: string;
  level2?: string;
  level3?: string;
  /** Without one it costs what the card says. */
  price1?: number | null;
  price2?: number | null;
  price3?: number | null;
  default?: CardLevel;
}

export type QuickLevel = "category" | "level1" | "level2" | "level3" | "level4" | "level5" | "level6";

/** Empty on categories. What is optional is an add-on: it stands beside the items of its level and is chosen like an option. */
export type QuickBehavior =
  "" | "OPEN_LEVEL" | "ADD_TO_CART" | "ADD_TO_CART_DIRECT" | "OPTIONAL" | "OPTIONAL_WITH_LEVEL" | "TOGGLE";

/** `…/menu/menustate/m2QuickItems/{id}` */
export interface QuickItem extends ChannelPrices, OfAnOption {
  id: string;
  name?: string;
  title?: string;
  price?: number;
  level: QuickLevel;
  /** The first of `parentIds`. */
  parentId?: string | null;
  parentIds?: string[];
  parentLevel?: QuickLevel | null;
  /** The level whose opened card makes the item show; absent: `parentLevel`. */
  revealOnLevel?: QuickLevel | null;
  behavior?: QuickBehavior;
  directToCart?: boolean;
  /** Of an add-on that is had in three measures. */
  levels?: MenuCardLevels | null;
  description?: string;
  imageUrl?: string;
  cellNumber?: number;
  fontSize?: number;
  fontWeight?: number;
  updatedAt?: number;
  createdAt?: number;
  /** Only on the device, in a menu that was made of cards. */
  ofCards?: CardMark;
  /** The cards themselves, for who changes them: the same one can stand in several submenus. */
  madeOf?: readonly CardHome[];
}

/** What `card-menu.ts` notes of a card that no quick menu has. */
interface CardMark {
  /** A page of dishes stands under this category or page. */
  under?: string;
  /** It has a tab above the menu. */
  isTab?: boolean;
  /** The category names this tab; no card does. */
  isNamedTab?: boolean;
  /** A card that only opens this page. */
  opens?: string;
  /** A step to go on or to finish the dish, no part of it: these groups need a choice before. */
  needs?: string[];
  /** Such a step on a page, among the dishes. It finishes what was tapped there, else what opened the page. */
  finishes?: { label: string; isDish: boolean };
  /** A text for who takes the order: a tap on it does nothing. */
  isOnlyRead?: boolean;
}

/** Where a card is stored. */
export interface CardHome {
  /** Its submenu; nothing for a category. */
  page: string | undefined;
  id: string;
}

/** `…/menu/menustate/m2QuickCustomizations/{id}`; every id begins with `cus_`. */
export interface QuickCustomization {
  id: string;
  level: QuickLevel;
  parentLevel?: QuickLevel | null;
  parentId?: string | null;
  parentIds?: string[];
  revealOnLevel?: QuickLevel | null;
  title?: string | null;
  options?: QuickCustomizationOption[];
  /** Since an option was deleted: the ids by which cells are stored, also of those that stay empty. */
  places?: readonly string[];
  /** Read through `normalizeCustomizationRules`. */
  rules?: Partial<CustomizationRules>;
  startCellNumber?: number;
  extraPrinterRoutes?: string[];
  /** Only on the device: one option is chosen from the start, and another takes its place. */
  isChoice?: boolean;
  /** Only on the device: what the card is made of. */
  prep?: string;
  /** Only on the device, as that of an item. */
  madeOf?: readonly CardHome[];
  updatedAt?: number;
  createdAt?: number;
}

export interface QuickCustomizationOption extends OfAnOption {
  /** Unique in its group. Selections name an option by it, or by the label when it has none. */
  id?: string;
  label: string;
  price?: number;
}

export interface CustomizationRules {
  /** Fewest selections; above 0 the group is required. */
  minNumber: number;
  /** How often one option may be chosen while `allowMultiple` holds. */
  maxQuantity: number;
  allowMultiple: boolean;
  /** Most different options; 0 is no limit. */
  maxOptions: number;
}

/** `branches/{branch}/menuMeta/m2QuickMenu:{view}`: moves with every change of the view's quick menu. */
export interface QuickMenuMeta {
  menuVersion?: number;
  updatedAtMs?: number;
  updatedAt?: unknown;
  /** A change of several batches is under way, and the records stand half old and half new until then. */
  changingUntilMs?: number;
  /** Of each device that has changed the menu, the number of the last edit that has arrived. */
  lastEdits?: Record<string, number>;
}
