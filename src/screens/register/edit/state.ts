import { createHook } from "../../../base/hook";
import { randomUuid } from "../../../base/ids";
import { readJson, readText, remove, takeWindowName, writeJson } from "../../../base/store";
import { isRecord } from "../../../base/text";
import { findOrder, getOrdersStore, keepOrder } from "../../../services/counter/orders";
import type { FrameMessages, KioskCart } from "../../../services/frames/messages";
import { branchKey } from "../../../services/identity/branch-key";
import { REGISTER_ORDER } from "../../../services/orders/customer-draft";
import { type CustomerInfo, readCustomerInfo } from "../../../services/orders/rules/customer-info";
import { readLines } from "../../../services/orders/rules/items/line";
import { collectItemsFromTicket } from "../../../services/orders/rules/items/order-items";
import { moneyOf } from "../../../services/orders/rules/money/money";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../../services/orders/today";
import { noteChange } from "../../../services/outbox/journal";
import { createDrawing } from "../../../ui/drawing";

/** An order that is being made or changed. The menu's frame has its lines; here is for whom they are. */
export interface Editing {
  /** Of this opening: what the frame says of an earlier one is over. */
  nonce: string;
  /** The order that is changed; nothing for a new one. */
  orderId?: string | undefined;
  /** Its lines as the change began. */
  startItems: readonly OrderItem[];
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
  return editing?.orderId === undefined ? undefined : findOrder({ orderId: editing.orderId });
}

export function beginNewOrder(guest: CustomerInfo, pickupTime: string): void {
  begin({ nonce: randomUuid(), startItems: [], guest, pickupTime });
}

export function openEditOrderModal(order: TodayOrderRow): void {
  keepOrder(order);
  const startItems = collectItemsFromTicket(order);
  begin({
    nonce: randomUuid(),
    orderId: order.id,
    startItems,
    guest: readCustomerInfo(order),
    pickupTime: "",
  });
}

export function changeGuest(guest: CustomerInfo, pickupTime: string): void {
  if (editing) begin({ ...editing, guest, pickupTime });
}

/** What was open when the page was closed. */
export function goOnEditing(): void {
  const open = readJson(openKey(), (value) =>
    isRecord(value) && typeof value.nonce === "string" ? (value as unknown as Editing) : undefined,
  );
  if (!open || editing) return;
  if (open.orderId !== undefined && !findOrder({ orderId: open.orderId })) keepOpen(undefined);
  else begin(open);
}

function begin(next: Editing): void {
  if (next.nonce !== editing?.nonce) {
    letGo();
    cart = undefined;
    // midnight takes no order from under somebody's hands
    letGo = (next.orderId && getOrdersStore()?.keepOpen({ orderId: next.orderId })) || (() => {});
  }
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

/** The last command counts, whenever the menu is there to hear it; each is carried out once. */
function tellMenu(): void {
  const order = getEditedOrder();
  if (!editing || !order) {
    menu?.("register:reset", { __nonce: editing?.nonce ?? randomUuid() });
    return;
  }
  const { isLocked } = moneyOf(order);
  menu?.("register:loadOrder", {
    __nonce: editing.nonce,
    payload: {
      orderId: order.id,
      items: readLines(editing.startItems).map(({ stored, unitPrice: price, quantity }) => ({
        ...stored,
        price,
        quantity,
        isLocked,
      })),
      lockMode: isLocked ? "locked" : "editable",
      paymentStatus: order.paymentStatus,
      paymentType: order.paymentType,
      order: { ...order },
    },
  });
}

export function changeLine(change: FrameMessages["register:changeLine"]): void {
  menu?.("register:changeLine", change);
}

export function openLine(lineId: string): void {
  menu?.("register:openLine", { lineId });
}
