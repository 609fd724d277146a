import type { HolidayHours, UberItem, UberMenuPayload } from "../../channels/rules/uber/types";

/**
 * The functions for what sells without a cashier: delivery platforms and online ordering. A failed call can carry
 * `ChannelFailure` as its details.
 */
export interface ChannelFunctions {
  /** As the last upload and the last changes of items have left it. */
  uberGetMenu(request: UberStore): { menu?: UberMenuPayload; requestId?: string };
  /** Takes the place of the store's whole menu. */
  uberUploadMenu(request: UberStore & { menuPayload: UberMenuPayload }): UberAnswer;
  uberUpdateMenuItem(request: UberStore & { itemId: string; itemPayload: Omit<UberItem, "id"> }): {
    requestId?: string;
  };
  uberUpdateHolidayHours(request: UberStore & { holidayHours: HolidayHours }): UberAnswer;

  getOrderOutSetupStatus(request: { branchCode: string }): {
    apiKeyConfigured: boolean;
    posRestaurants?: { id: string; name: string; address: string }[];
    /** The chosen one, where the branch's settings name none. */
    posRestaurantId?: string;
    deliveryRestaurantAddress?: string;
    deliveryAddressBias?: { addressLine: string };
  };
  /** No document that a screen can read ever holds the key. */
  setOrderOutApiKeySecure(request: { branchCode: string; apiKey: string }): unknown;
  /** The branch's settings name its restaurant afterwards. */
  orderOutListMenus(request: OrderOutAccess): { menus?: OrderOutMenu[] };
  /** Gives the items of the chosen menu the ids of the view's cards with the same names. */
  orderOutSyncMenuIds(request: OrderOutAccess & { dryRun: false }): OrderOutSync;

  /** The token is told once, when it is made; `rotate` ends the links with the older one. */
  generateOnlineOrderToken(request: { branchCode: string; viewId: string; rotate: boolean }): {
    token?: string;
    alreadyExists?: boolean;
  };
  /** The root of this host is the view's online ordering from then on. */
  setOnlineDomainMapping(request: { branchCode: string; host: string; viewId: string }): {
    host?: string;
    viewId?: string;
  };
}

/** A store belongs to the branch that used it first. */
interface UberStore {
  branchCode: string;
  storeId: string;
}

interface UberAnswer {
  status?: number;
  requestId?: string;
}

interface OrderOutAccess {
  branchCode: string;
  /** Empty for the stored one. */
  apiKey: string;
}

export interface OrderOutMenu {
  id?: string;
  label?: string;
  name?: string;
  description?: string;
  summary?: string;
  menuTitles?: string[];
  categorySample?: string[];
  channels?: string[];
  itemCount?: number;
  categoryCount?: number;
  modifierGroupCount?: number;
}

export interface OrderOutSync {
  matchedCount?: number;
  updatedCount?: number;
  unchangedCount?: number;
  unmatchedCount?: number;
  totalOrderOutItems?: number;
  /** Perhaps not all of them. */
  unmatchedSample?: (string | { name?: string; title?: string; category?: string; categoryName?: string })[];
  /** In place of the sample. */
  unmatchedByCategory?: Record<string, string[]>;
  /** Cards that share a name, of which the first one counts. */
  duplicateNameSamples?: string[];
}

/** The platform's own words come first. */
export type ChannelFailure =
  | string
  | {
      uberBody?: { message?: string };
      message?: string;
      path?: string;
      status?: number;
      requestId?: string;
    };
