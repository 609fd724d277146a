import { currentTime } from "../../../base/clock";
import { createHook } from "../../../base/hook";
import { randomUuid } from "../../../base/ids";
import { readJson, readText, remove, takeWindowName, writeJson } from "../../../base/store";
import { isRecord, recordOf } from "../../../base/text";
import { endOfDay, startOfDay } from "../../../base/time";
import { Cart, orderCart } from "../../../services/cart/cart";
import { orderItemsOf } from "../../../services/cart/rules/lines";
import { findOrder, getOrdersStore, keepOrder } from "../../../services/counter/orders";
import type { FrameMessages, KioskCart } from "../../../services/frames/messages";
import { branchKey } from "../../../services/identity/branch-key";
import { REGISTER_ORDER } from "../../../services/orders/customer-draft";
import { type CustomerInfo, readCustomerInfo } from "../../../services/orders/rules/customer-info";
import { readLines } from "../../../services/orders/rules/items/line";
import { collectItemsFromTicket } from "../../../services/orders/rules/items/order-items";
import { moneyOf } from "../../../services/orders/rules/money/money";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import { isMadeOrDueOn } from "../../../services/orders/rules/order-list";
import type { TodayOrderRow } from "../../../services/orders/today";
import { noteChange } from "../../../services/outbox/journal";
import { createDrawing } from "../../../ui/drawing";
import { itemsOf } from "./lines";

/** An order that is being made or changed. The menu's frame has its lines; here is for whom they are. */
export interface Editing {
  /** Of this opening: what the frame says of an earlier one is over. */
  nonce: string;
  /** The order that is changed, as it was when the change began; nothing for a new one. */
  order?: TodayOrderRow | undefined;
  /** Still to be added to it, as it was refused before. */
  added?: readonly OrderItem[];
  guest: CustomerInfo;
  /** As entered, without a time zone. */
  pickupTime: string;
  /** Its lines are in the menu browser, as the order screen had not come. */
  isInBrowser?: boolean;
}

export const { onDraw, redraw } = createDrawing();

/** What has the lines: the order screen in its frame, or the menu browser. */
export type Menu = <Type extends Command>(type: Type, fields: FrameMessages[Type]) => void;
type Command = "register:reset" | "register:loadOrder" | "register:changeLine" | "register:openLine";

/** Stands where it is needed for the first time. */
export const showMenu = createHook<[]>();

/** As long as it is open, so that it goes on after a reload. */
const openKey = (name = windowName) =>
  branchKey(name === "register" ? REGISTER_ORDER : `${REGISTER_ORDER}:${name}`);

/** With the journal, as the cart is: after a power cut its lines would else belong to nobody. */
function keepOpen(open: Editing | undefined): void {
  if (open) writeJson(openKey(), open);
  else remove(openKey());
  noteChange(openKey());
}

/** Registers in one browser share its store: by its name each window has an order of its own. */
let windowName = "register";
export const getWindowName = (): string => windowName;

/** First of all that of a window whose order was left unfinished. */
export async function nameWindow(): Promise<void> {
  windowName = await takeWindowName("register", (name) => readText(openKey(name)) !== undefined);
}

let editing: Editing | undefined;
let cart: KioskCart | undefined;
let menu: Menu | undefined;
let letGo = () => {};

export const getEditing = (): Editing | undefined => editing;
/** Nothing until the menu has told of this order. */
export const getCart = (): KioskCart | undefined => cart;
export const isMenuReady = (): boolean => menu !== undefined;

/** Nothing for a new order, and for one that another window or the cloud has removed meanwhile. */
export function getEditedOrder(): TodayOrderRow | undefined {
  return editing?.order && findOrder({ orderId: editing.order.id });
}

export const getStartItems = (): OrderItem[] => collectItemsFromTicket(editing?.order);

/** What is in its cart. After a reload the device knows that before the menu does. */
export function getItems(): OrderItem[] {
  if (cart) return itemsOf(cart.cart);
  const kept = editing && keptCart(editing);
  return kept ? orderItemsOf(kept.lines).items : getStartItems();
}

function keptCart({ nonce, isInBrowser }: Editing): Cart | undefined {
  const kept = isInBrowser ? new Cart(windowName) : orderCart(windowName);
  const { session, ...notes } = kept.readNotes();
  return (isInBrowser ? notes : recordOf(session)).nonce === nonce ? kept : undefined;
}

export function beginNewOrder(guest: CustomerInfo, pickupTime: string): void {
  begin({ nonce: randomUuid(), guest, pickupTime });
}

export function openEditOrderModal(shown: TodayOrderRow, added: readonly OrderItem[] = []): void {
  keepOrder(shown);
  // the cloud's copy may have come since the row was drawn
  const order = findOrder({ orderId: shown.id }) ?? shown;
  begin({ nonce: randomUuid(), order, added, guest: readCustomerInfo(order), pickupTime: "" });
}

export function changeGuest(guest: CustomerInfo, pickupTime: string): void {
  if (editing) begin({ ...editing, guest, pickupTime });
}

/** Begun before it is known what this window had left open: that comes first. */
let early: Editing | undefined;
let isStarted = false;

/** What was open when the page was closed. */
export function goOnEditing(): void {
  isStarted = true;
  const open = readJson(openKey(), (value) =>
    isRecord(value) && typeof value.nonce === "string" ? (value as unknown as Editing) : undefined,
  );
  const now = currentTime();
  const today = { start: startOfDay(now), end: endOfDay(now) };
  // the list of another day is still to come
  if (open?.order) keepOrder(open.order, !isMadeOrDueOn(open.order, today, now));
  const first = open ?? early;
  if (first) begin(first);
}

function begin(next: Editing): void {
  if (!isStarted) {
    early = next;
    return;
  }
  // keys still reach what an open order covers, and its cart would be gone
  if (editing && editing.nonce !== next.nonce) return;
  // midnight takes no order from under somebody's hands
  if (!editing && next.order) letGo = getOrdersStore()?.keepOpen({ orderId: next.order.id }) ?? letGo;
  editing = next;
  keepOpen(next);
  showMenu();
  tellMenu();
  redraw();
}

/** The menu has no order any more: whoever saves it has done so by now. */
export function closeEditOrderModal(): void {
  if (!editing) return;
  letGo();
  letGo = () => {};
  editing = undefined;
  cart = undefined;
  keepOpen(undefined);
  tellMenu();
  redraw();
}

/** It can take an order. The frame says so again after each load. */
export function useMenu(next: Menu): void {
  menu = next;
  tellMenu();
  redraw();
}

/** From then on the order stays there, also when the order screen comes late. */
export function takeBrowserCart(said: FrameMessages["kiosk:cartUpdate"]): void {
  takeCart(said);
  if (!editing || cart !== said.payload || cart.cart.length === 0 || editing.isInBrowser) return;
  editing = { ...editing, isInBrowser: true };
  keepOpen(editing);
}

export function takeCart({ __nonce, payload }: FrameMessages["kiosk:cartUpdate"]): void {
  if (!editing || (__nonce !== undefined && __nonce !== editing.nonce)) return;
  cart = payload;
  redraw();
}

/**
 * The last command counts, whenever the menu is there to hear it; each is carried out once. So it always names the order as
 * it was when the change began, also when others have changed or removed it before the menu came.
 */
function tellMenu(): void {
  const { nonce = randomUuid(), order, added = [] } = editing ?? {};
  if (!order) {
    menu?.("register:reset", { __nonce: nonce });
    return;
  }
  const { isLocked } = moneyOf(order);
  menu?.("register:loadOrder", {
    __nonce: nonce,
    payload: {
      orderId: order.id,
      items: readLines(getStartItems()).map(({ stored, unitPrice: price, quantity }) => ({
        ...stored,
        price,
        quantity,
        isLocked,
      })),
      lockMode: isLocked ? "locked" : "editable",
      paymentStatus: order.paymentStatus,
      paymentType: order.paymentType,
      order: { ...order },
      added: [...added],
    },
  });
}

export function changeLine(change: FrameMessages["register:changeLine"]): void {
  menu?.("register:changeLine", change);
}

export function openLine(lineId: string): void {
  menu?.("register:openLine", { lineId });
}
