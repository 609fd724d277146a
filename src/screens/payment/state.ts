import type { Cents } from "../../base/money";
import { textOf } from "../../base/text";
import type { OrderReference as SentReference } from "../../services/frames/messages";
import { moneyOf } from "../../services/orders/rules/money/money";
import type { Tender } from "../../services/orders/rules/order-document";
import type { OrderReference, TodayOrderRow, TodayOrdersStore } from "../../services/orders/today";
import { getServiceFees } from "../../services/payments/fee-settings";
import { type Due, dueOf } from "../../services/payments/rules/due";
import type { ServiceFee } from "../../services/payments/rules/service-fees";
import { partOf, type Tendered, tenderedCents } from "../../services/payments/rules/tender";
import { createDrawing } from "../../ui/drawing";

/** The order that is being paid. Another one replaces all of it at once. */
export interface Payment {
  reference: OrderReference;
  tender: Tendered;
  /** Whose fees the amounts show. Nothing until a way to pay is chosen. */
  method?: Tender | undefined;
  /** What the branch charged on top when the guest was told what to pay. */
  fees: ServiceFee[];
  /** The order as he was told of it: somebody else can change it while he reaches for his wallet. */
  told?: TodayOrderRow | undefined;
  isSplitting: boolean;
  message?: Message | undefined;
  /** What was taken last, for the receipt. */
  change: Cents;
}

interface Message {
  text: string;
  isError: boolean;
  /** What was due then. Once it has changed, that is what somebody with money in his hand has to read. */
  due: Cents;
}

let payment: Payment | undefined;
let store: TodayOrdersStore | undefined;

export const { onDraw, redraw, drawNow } = createDrawing();

/** Today's orders: those of the shell around this screen, else the window's own. */
export function useOrders(orders: TodayOrdersStore, news: Window): void {
  store = orders;
  news.addEventListener("ps:v2:today-store", redraw);
  redraw();
}

function referenceOf(asked: SentReference): OrderReference {
  const orderId = textOf(asked.orderId);
  // the number repeats every day, so it counts only where nothing else is known
  const orderNumber = orderId === "" ? textOf(asked.orderNumber).replace(/^#/, "") : "";
  return { orderId, clientOrderId: textOf(asked.clientOrderId), orderNumber };
}

/** Whether this order is on the screen already, by whichever of its ids. */
export function isShown(asked: SentReference): boolean {
  const order = getOrder();
  return order !== undefined && store?.find(referenceOf(asked)) === order;
}

export function showOrder(asked: SentReference): void {
  payment = {
    reference: referenceOf(asked),
    tender: { digits: "" },
    isSplitting: false,
    change: 0,
    fees: getServiceFees(),
  };
  redraw();
}

/** Nobody sees the screen any more: what is still to be said of the order is for the board. */
export function closeOrder(): void {
  payment = undefined;
}

/** For when the order is opened once more. Otherwise its price holds while the guest reaches for the wallet. */
export const takeNewFees = (): void => change({ fees: getServiceFees(), told: undefined });

export const getPayment = (): Payment | undefined => payment;

export function change(patch: Partial<Payment>): void {
  if (payment) payment = { ...payment, ...patch };
  redraw();
}

export function say(text: string, isError = false): void {
  change({ message: text === "" ? undefined : { text, isError, due: dueNow() } });
}

/** No card is charged: what is due has no fee for one any more. */
export function refuse(text: string): void {
  change({ method: undefined, message: { text, isError: true, due: dueNow() } });
}

function dueNow(): Cents {
  const order = getOrder();
  return order ? moneyOf(order).due : 0;
}

/** As it stands now, also when it has got its cloud id or another till has changed it. */
export function getOrder(): TodayOrderRow | undefined {
  return payment && store?.find(payment.reference);
}

/** One that may not be on the screen, by its ids. */
export function findOrder(names: readonly string[]): TodayOrderRow | undefined {
  return names.map((orderId) => store?.find({ orderId })).find(Boolean);
}

export interface Figures extends Due {
  /** Whose fees they show: what is tapped, typed or split is cash, until somebody taps Card. */
  way: Tender | undefined;
  /** What is due in the way that is chosen, else in cash: notes are counted out for it. */
  asked: Cents;
  /** Of what is due this guest's part in a split: from a larger note he gets change, and does not pay for the others. */
  part: Cents;
  /** What he hands over: typed, tapped as a note, or else his part. */
  tendered: Cents;
  /** Below 0 is what would still be due. */
  change: Cents;
}

export function figuresOf(order: TodayOrderRow, { method, tender, fees }: Payment): Figures {
  const isCounted = tender.digits !== "" || tender.isTyped || tender.isNote || tender.parts !== undefined;
  const way = method ?? (isCounted ? "cash" : undefined);
  const bill = dueOf(order, way, fees);
  const { due } = bill;
  // a tapped note is cash: it can lie between what is due so and what a card has to pay
  const digits = way === "card" && tender.isNote ? "" : tender.digits;
  const tendered = tenderedCents({ ...tender, digits }, due);
  // what is typed for a card is all for the bill; and there are no parts of a cent
  const part = way === "card" && digits !== "" ? due : partOf(due, tender.parts) || due;
  const asked = dueOf(order, way ?? "cash", fees).due;
  return { ...bill, way, asked, part, tendered, change: tendered - (tendered > part ? part : due) };
}
