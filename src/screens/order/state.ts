import { orderCart } from "../../services/cart/cart";
import type { Edited } from "../../services/cart/rules/edited";
import type { QuickPicks } from "../../services/menu/rules/quick/quick-choices";
import { type CustomerInfo, WALK_IN } from "../../services/orders/rules/customer-info";
import type { DetailsBefore, OrderDetails } from "../../services/orders/rules/edits/details";
import type { DiscountType, OrderItem } from "../../services/orders/rules/order-document";
import type { OrderRow } from "../../services/orders/rules/order-row";
import { createDrawing } from "../../ui/drawing";

/**
 * What the order screen is about at this moment: where the menu is open, and the order that is being made or changed.
 * It imports no other part of the screen; each part reads it and changes what is its own.
 */
export interface OrderScreen {
  /** The view whose menu is shown. */
  viewId: string;
  isAdminMode: boolean;
  /** What is open and chosen in a quick menu; nothing until its menu is there. */
  picks?: QuickPicks | undefined;
  /** The line of the cart that taps on the menu change. */
  editedLine?: string | undefined;
  /** Which units of it those taps mean, when they don't mean all. Counts only for that line. */
  editedUnits?: Edited | undefined;
  /** What was said of a dish before its size or the like has put it into the cart. */
  preset?: Preset | undefined;
  session: Session;
  guest: CustomerInfo;
  discount?: { type: DiscountType; value: number } | undefined;
  isTaxExempt: boolean;
  /** Of the order's own rate, when it has one; else the branch's holds. */
  taxRate?: number | undefined;
  /** Milliseconds. */
  readyAt?: number | undefined;
  /** So long before it the kitchen sees the order; without it as this device has it for all. */
  leadMinutes?: number | undefined;
  /** The order's own note, beyond the notes among its lines. */
  orderNote: string;
}

export interface Preset {
  dish: string;
  quantity: number;
  note: string;
  /** Of one unit. */
  notePrice: number;
}

/** From the opening of the screen to its end: the shell hears how it ended, with the nonce of its opening. */
export interface Session {
  nonce: string;
  mode: "new" | "edit";
  /** Names a new order for good, so that it is taken only once. */
  key?: string | undefined;
  /** The order that is changed. */
  order?: OrderRow | undefined;
  /** Its lines as the change began: what was changed elsewhere meanwhile is told apart by them. */
  startItems?: readonly OrderItem[] | undefined;
  /** The same for what is said of it besides. Without it, all that stands here counts as changed here. */
  startDetails?: OrderDetails | undefined;
  /** Discounts that the cloud was told of before the change is saved. */
  told?: DetailsBefore | undefined;
}

/** Screens around this one share its browser: shells and registers, which each give their name, or none. */
const address = new URLSearchParams(location.search);
const register = address.get("kiosk");
export const place = parent === window ? "own" : register || address.get("window") || "shell";
export const isInRegister = place === register;

/** The lines of the order. They come back after a reload, as does what was noted beside them. */
export const cart = orderCart(place);

let state: OrderScreen = {
  viewId: "",
  isAdminMode: false,
  session: { nonce: "", mode: "new" },
  guest: WALK_IN,
  isTaxExempt: false,
  orderNote: "",
};

export function getState(): OrderScreen {
  return state;
}

/** What changes is replaced, never changed in place: by that each part knows what it has to draw anew. */
export function change(patch: Partial<OrderScreen>): void {
  state = { ...state, ...patch };
  redraw();
}

export const { onDraw, beforeDraw, redraw, drawNow, rest, wake } = createDrawing();

cart.changed.listen(redraw);
