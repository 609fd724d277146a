import { Cart } from "../../services/cart/cart";
import type { MenuData } from "../../services/menu/rules/menu-types";
import type { View } from "../../services/menu/views";
import { createDrawing } from "../../ui/drawing";
import { type Flow, type FlowMenu, NO_FLOW } from "./flow/flow";

/**
 * What the menu editor is about at this moment: which menu is shown, and the dish that is being put together. It imports no
 * other part of the screen; each part reads it and changes what is its own.
 */
interface MenuEditor {
  /** The view whose menu is shown; empty while there is none. */
  viewId: string;
  /** All that can be chosen, the newest first. Nothing until the cloud has told. */
  views?: readonly View[] | undefined;
  /** Why they are not there. */
  viewsFailure?: string | undefined;
  /** Nothing until the device has its first copy. */
  menu?: EditorMenu | undefined;
  /** It has not come for so long that somebody should know why. */
  isMenuLate?: boolean;
  flow: Flow;
  /** Taps sell nothing then, and other people's changes of the menu wait. */
  isAdminMode: boolean;
}

export interface EditorMenu extends FlowMenu {
  /** The categories, and how large the view's texts are. */
  main: MenuData;
}

/** The same browser often has the counter's order screen open: this cart is another one. */
export const cart = new Cart("menu-editor");

let state: MenuEditor = { viewId: "", flow: NO_FLOW, isAdminMode: false };

export function getState(): MenuEditor {
  return state;
}

/** What changes is replaced, never changed in place: by that each part knows what it has to draw anew. */
export function change(patch: Partial<MenuEditor>): void {
  state = { ...state, ...patch };
  redraw();
}

export const { onDraw, redraw } = createDrawing();

cart.changed.listen(redraw);
