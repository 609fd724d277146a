import { createHook } from "../../base/hook";
import { isRecord, textOf } from "../../base/text";
import { onMessage } from "../../services/frames/frames";
import type { OrderItem } from "../../services/orders/rules/order-document";
import type { OrderRow } from "../../services/orders/rules/order-row";
import { dismissModals } from "../../ui/overlays/modal";
import { dropOldToasts } from "../../ui/overlays/toast";
import { drawNow, rest, wake } from "./state";

/**
 * What the shell around this screen wants of it. A command can come before the menu is there, and again after a load:
 * the last one is kept until the screen has started, and each opening is carried out once.
 */

/** What an opening is for. The parts of the order fill these. */
export const beginNewOrder = createHook<[nonce: string]>();
export const beginEdit = createHook<[order: OrderRow, nonce: string, added: OrderItem[]]>();
/** The overlay has closed: an edit that is still open ends, a new order stays as it is. */
export const hideScreen = createHook<[]>();
/** Back, as its button does it: it asks before something is lost. */
export const goBack = createHook<[]>();
/** Nobody is choosing from the menu, so a waiting one may take its place. */
export const letMenuChange = createHook<[]>();

let opening: { nonce: string; begin: () => void } | undefined;
let isStarted = false;

export function open(nonce: unknown, begin: (nonce: string) => void): void {
  wake();
  const own = textOf(nonce);
  if (own === "" || own === opening?.nonce) return;
  opening = { nonce: own, begin: () => begin(own) };
  // the frame was hidden too soon for anybody to read them
  dropOldToasts();
  // what was asked for another guest
  dismissModals();
  if (isStarted) opening.begin();
  drawNow();
}

if (parent !== window) {
  onMessage(() => [parent], {
    "zuriz-ivere:m2:new-order": ({ __nonce }) => open(__nonce, beginNewOrder),
    "zuriz-ivere:m2:edit-order": ({ __nonce, payload }) => {
      const order = payload?.editPrefill;
      const added = (Array.isArray(payload.addedItems) ? payload.addedItems : []) as OrderItem[];
      if (isRecord(order)) open(__nonce, (nonce) => beginEdit(order as OrderRow, nonce, added));
    },
    "zuriz-ivere:m2:hide": () => {
      rest();
      hideScreen();
    },
    "zuriz-ivere:m2:back": () => goBack(),
    "zuriz-ivere:m2:apply-menu-update": () => letMenuChange(),
  });
}

/** The screen can carry out commands from now on. */
export function takeCommands(): void {
  isStarted = true;
  opening?.begin();
}
