/*
 * Keeps the cart, the order behind it, the indexed menu, the open picks and the line being edited,
 * in variables that the functions here share. startBrowser has to come first: it reads the menu
 * and gives `changed` its work. After that, messages from the register come in through
 * hearRegister and taps through tap. Both alter this state and end in `changed`, which describes
 * the cart to the register and then redraws.
 */
import { readNumber } from "../../../base/money";
import { recordOf, textOf } from "../../../base/text";
import { changeBorrowed, describeCart } from "../../../services/cart/borrowed";
import { Cart, orderCart } from "../../../services/cart/cart";
import { changeEdited, type Edited } from "../../../services/cart/rules/edited";
import {
  addLine,
  type CartLine,
  categoryOf,
  modeOfOrder,
  openLines,
} from "../../../services/cart/rules/lines";
import type { KioskCart } from "../../../services/frames/messages";
import { getRestaurantContext } from "../../../services/identity/context";
import { Brain } from "../../../services/menu/brain";
import { followStock, isOutOfStock, stockChanged } from "../../../services/menu/out-of-stock";
import { getCachedViewConfig } from "../../../services/menu/place";
import {
  endEdit,
  notSoldText,
  openDishOf,
  type QuickCard,
  type QuickMenu,
  type QuickPicks,
  soldOutOf,
  tapCard,
} from "../../../services/menu/rules/quick/quick-choices";
import { changeLine, newLine, openLine } from "../../../services/menu/rules/quick/quick-line";
import { findMissing, leastText } from "../../../services/menu/rules/quick/quick-missing";
import { indexQuickMenu, titleOf } from "../../../services/menu/rules/quick/quick-tree";
import { readSoldMenu } from "../../../services/menu/sold-menu";
import { orderDiscountOf } from "../../../services/orders/rules/discount";
import { collectItemsFromTicket } from "../../../services/orders/rules/items/order-items";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { getTaxRate } from "../../../services/orders/tax-rate";
import { getWindowName, type Menu } from "../edit/state";
import { showRegisterNotice } from "../notices";

/**
 * The restaurant's menu as this device has it, for when the order screen does not come. What a dish costs, and what belongs
 * to it, the same rules say as there.
 */

const cart = new Cart(getWindowName());
/** Whose cart it is, and by which key its order is taken. */
let { nonce, key } = cart.readNotes();
/**
 * Undefined for a new order. Otherwise its tax rate, exemption and discount go into the sums that
 * are told.
 */
let order: OrderRow | undefined;
/**
 * Undefined until the device has records, then set once. Until then taps do nothing and no line
 * can be opened.
 */
let menu: QuickMenu | undefined;
/**
 * Undefined means that the categories are shown.
 */
let picks: QuickPicks | undefined;
/**
 * The line that further taps change. `added` is there when the tap put its unit on a line that
 * already stood in the cart.
 */
let edited: Edited | undefined;
let changed = () => {};

export const getMenu = (): QuickMenu | undefined => menu;
export const getPicks = (): QuickPicks | undefined => picks;

/** `told` hears of the cart after each change, `redraw` of what is open. */
export function startBrowser(told: (nonce: string, cart: KioskCart) => void, redraw: () => void): void {
  const viewId = Brain.getActiveViewIdSafe();
  changed = () => {
    // The order's own rate goes before the restaurant's, so that an edit is reckoned as the order
    // was.
    const terms = {
      taxRate: readNumber(order?.taxRate) ?? getTaxRate(),
      taxExempt: order?.taxExempt === true,
    };
    const discount = order && orderDiscountOf(order);
    const said = describeCart(cart, { ...terms, ...(discount && { discount }) });
    const name = String(nonce);
    const dish = menu && openDishOf(menu, picks);
    // An order without a key of its own gets one from the nonce: "lunch" gives "loc_lunch". The
    // same nonce thus gives the same key each time.
    told(name, {
      ...said,
      viewId,
      key: textOf(key) || `loc_${name}`,
      selected: edited?.lineId,
      unfinished: findUnfinished(),
      leftOut: dish && titleOf(dish),
    });
    redraw();
  };
  // Does nothing once there is a menu. Stock is passed on as a function, so each drawing asks for
  // its present state although the index stays.
  const read = () => {
    const records = readSoldMenu(viewId);
    if (!records || menu) return;
    menu = { ...indexQuickMenu(records), isSoldOut: isOutOfStock };
    changed();
  };
  Brain.startAutoSync();
  // If this finds no records, the timer below tries each second, and it stops on its first tick
  // after the menu has come.
  read();
  // a device that never had one
  const timer = setInterval(() => (menu ? clearInterval(timer) : read()), 1_000);
  followStock(getRestaurantContext().branch);
  stockChanged.listen(redraw);
}

/**
 * The same nonce again replaces only the order and leaves the cart as it is. Another nonce fills
 * the cart anew, from the order screen's cart or from the order and what was added.
 */
function begin(next: string, of: OrderRow | undefined, added: readonly OrderItem[] = []): void {
  order = of;
  if (next !== nonce) {
    nonce = next;
    // before a reload the order screen was there, and its dishes go on here
    const before = orderCart(getWindowName());
    const session = recordOf(before.readNotes().session);
    // The order screen's lines and key are taken over only if its session has this very nonce.
    // Otherwise they belong to another order.
    const isBegun = session.nonce === next;
    key = isBegun ? session.key : undefined;
    // Noted so that after a reload the same nonce is known again and the lines are kept.
    cart.note({ nonce, key });
    const mode = of ? modeOfOrder(of) : "remove";
    if (isBegun) cart.set(before.lines, before.mode);
    else {
      const lines = of ? openLines(collectItemsFromTicket(of), mode) : [];
      // Added items are opened as "remove" even where the order's own lines have another mode.
      cart.set([...lines, ...openLines(added, "remove")], mode);
    }
    close();
  }
  changed();
}

/** What the register asks of the frame, too. */
export const hearRegister: Menu = (_type, fields) => {
  // Fields with a payload carry a nonce too, so the payload has to be looked for first. What has
  // neither of them nor `by` names a line to open.
  if ("payload" in fields)
    begin(fields.__nonce, fields.payload.order as OrderRow, fields.payload.added as OrderItem[]);
  else if ("__nonce" in fields) begin(fields.__nonce, undefined);
  else if ("by" in fields) {
    changeBorrowed(cart, fields, canHaveMore);
    leave();
  } else open(fields.lineId);
  changed();
};

export function tap(card: QuickCard): void {
  if (!menu) return;
  // An empty path stands for the categories, as undefined picks do.
  const before = picks ?? { path: [], chosen: {} };
  const { picks: after, does, soldOut, needs, says } = tapCard(menu, before, card);
  const text = soldOut === undefined ? says : `Out of stock: ${soldOut}`;
  const said = needs ? leastText(1, needs.title) : text;
  if (said) showRegisterNotice(said, { type: "warn" });
  picks = after;
  if (does === "add") {
    // The category goes with the line, so that it is opened there again later. A burger tapped
    // under "lunch" is not asked for what belongs to "burgers".
    const line = { ...newLine(menu, after)!, picks: { category: after.path[0] } };
    const { lines, lineId } = addLine(cart.lines, line);
    // Another lineId coming back means that the dish went onto an existing line, of which one unit
    // is this tap's.
    edited = lineId === line.lineId ? { lineId } : { lineId, added: 1 };
    cart.set(lines);
  }
  if (does === "change" && edited) {
    // Takes the picks from before and after the tap, and hands back what is edited from now on.
    const result = changeEdited(cart.lines, edited, (line) => changeLine(menu!, line, before, after));
    edited = result.edited;
    cart.set(result.lines);
  }
  if (does === "end") edited = undefined;
  changed();
}

/** Back to the categories. What is in the cart stays there. */
export function close(): void {
  edited = undefined;
  picks = undefined;
}

/**
 * The notice has to come before close, which clears the picks that it is made from.
 */
function leave(): void {
  sayNotSold({ path: [], chosen: {} });
  close();
}

function sayNotSold(after: QuickPicks): void {
  const text = menu && picks && notSoldText(menu, picks, after);
  if (text) showRegisterNotice(text, { type: "warn" });
}

export function goBack(): void {
  leave();
  changed();
}

/**
 * An unknown line, or one that the menu cannot open, leaves everything as it was.
 */
function open(lineId: string): void {
  const line = cart.lines.find((other) => other.lineId === lineId);
  const opened = menu && line && picksOf(menu, line);
  if (!menu || !opened) return;
  sayNotSold(opened);
  // A tap on the line already being edited ends that edit. Whether a line is edited afterwards
  // follows from `picks.edit`.
  picks = edited?.lineId === lineId ? endEdit(menu, opened) : opened;
  edited = picks.edit && { lineId };
}

/** What stands on the line, in the category in which it was sold. */
const picksOf = (menu: QuickMenu, line: CartLine) =>
  openLine(menu, line, categoryOf(line) || (picks?.path[0] ?? ""));

/**
 * Without a menu nothing counts as sold out, and more is allowed. Otherwise one notice names
 * whatever is out on the line.
 */
function canHaveMore(line: CartLine): boolean {
  const soldOut = menu ? soldOutOf(menu, picksOf(menu, line)) : [];
  if (soldOut.length > 0) showRegisterNotice(`Out of stock: ${soldOut.join(", ")}`, { type: "warn" });
  return soldOut.length === 0;
}

/**
 * Gives the first line in cart order that lacks something, and only the first thing it lacks.
 * Voided lines, notes and stored lines are passed over, and without a menu there is nothing to
 * report.
 */
function findUnfinished(): KioskCart["unfinished"] {
  const required = getCachedViewConfig({ viewId: Brain.getActiveViewIdSafe() })?.m2RequiredLevels ?? [];
  for (const line of cart.lines) {
    const opened = menu && !line.voided && !line.isNote && !line.stored ? picksOf(menu, line) : undefined;
    const missing = menu && opened && findMissing(menu, opened, required)[0];
    if (missing) return { lineId: line.lineId, text: missing.text };
  }
  return undefined;
}
