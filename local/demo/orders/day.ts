import { DAY, HOUR, MINUTE, startOfDay } from "../../../src/base/time";
import type {
  ClientOrderId,
  CloudOrderItem,
  OrderMetadata,
  PlaceOrderRequest,
  Tender,
} from "../../../src/services/orders/rules/order-document";
import { HELD_BACK } from "../../../src/services/orders/rules/state";
import { createRandom, type Random } from "../random";
import { COUNTER } from "../restaurant";
import { GUESTS } from "./guests";
import { randomLines, tacoPlates } from "./lines";
import * as turns from "./turns";

/** An order before it is placed, and what becomes of it. */
export interface Plan {
  at: number;
  request: PlaceOrderRequest;
  payments: Payment[];
  turn?: turns.Turn;
}

export interface Payment {
  tender: Tender;
  /** In dollars; all that is due without it. */
  part?: number;
  tipPercent?: number;
  /** Milliseconds after the others. */
  later?: number;
}

/** What an order is like besides its lines. */
interface Kind extends Partial<Pick<Plan, "payments" | "turn">> {
  items?: CloudOrderItem[];
  metadata?: OrderMetadata;
  paymentType?: PlaceOrderRequest["paymentType"];
}

type MakeKind = (random: Random, at: number) => Kind;

const CASH: Payment[] = [{ tender: "cash" }];
const card = (tipPercent = 0): Payment[] => [{ tender: "card", tipPercent }];
const atOnce = (random: Random) => (random.chance(0.4) ? CASH : card(random.pick([0, 10, 15, 20])));

function namedGuest(random: Random): OrderMetadata {
  const { customerName, customerPhone } = random.pick(GUESTS);
  return { orderType: "pickup", customerName, customerPhone };
}

const walkIn: MakeKind = (random) => ({ payments: atOnce(random) });
const pickup: MakeKind = (random) => ({ metadata: namedGuest(random), payments: atOnce(random) });
const delivery: MakeKind = (random) => ({
  metadata: { orderType: "delivery", ...random.pick(GUESTS) },
  payments: card(15),
});
const AT_KIOSK: OrderMetadata = {
  source: "zel-kiosk",
  orderType: "kiosk",
  deviceId: "kiosk-1",
  viewId: "kiosk",
};
const kiosk: MakeKind = () => ({ metadata: AT_KIOSK, payments: card() });
const online: MakeKind = (random) => ({
  metadata: { ...namedGuest(random), source: "online-order", viewId: "kiosk", deviceId: undefined },
  payments: card(10),
});

const everyday: MakeKind = (random, at) =>
  random.pick([walkIn, walkIn, walkIn, walkIn, pickup, pickup, delivery, kiosk, online])(random, at);

const unpaid: MakeKind = () => ({});
const described =
  (metadata: OrderMetadata, payments?: Payment[]): MakeKind =>
  () => ({ metadata, payments });
const scheduled =
  (timeAfter: (at: number) => number): MakeKind =>
  (random, at) => ({
    metadata: { ...namedGuest(random), scheduledFor: timeAfter(at), kitchenLeadTimeMin: 20 },
  });
const tomorrowNoon = (at: number) => startOfDay(at + DAY) + 12 * HOUR;
const turned =
  (turn: turns.Turn, payments?: Payment[]): MakeKind =>
  (random) => ({ metadata: namedGuest(random), turn, payments });

/** Comes for the same every Friday. */
const regular: MakeKind = () => ({
  metadata: { orderType: "pickup", ...GUESTS[0] },
  items: randomLines(createRandom(5), { isCardMenu: false, least: 3 }),
  payments: card(20),
});

/** Six friends who want to pay apart: some have ordered the same. */
const table: MakeKind = (random) => {
  const items = randomLines(random, { isCardMenu: false, least: 12 });
  return {
    items: items.map((item, at) => ({ ...item, quantity: at % 4 === 0 ? 3 : item.quantity })),
    metadata: { customerName: "Table 6", orderDiscount: { type: "percent", value: 10 } },
  };
};
/** They have come together, and one of them will pay for all. */
const bookClub = described({ customerName: "Book club", customerPhone: "(207) 555-0196" });
const inFourParts: Payment[] = [
  { tender: "cash", part: 4 },
  { tender: "card", part: 3, tipPercent: 20 },
  { tender: "card", part: 2 },
  { tender: "cash", part: 1 },
];

/** Shows every kind of line that a receipt can have, but for a refund. */
const longReceipt: MakeKind = () => ({
  items: tacoPlates(),
  metadata: {
    orderType: "pickup",
    customerName: "Wilhelmina Featherstone-Montgomery",
    customerPhone: "(207) 555-0197",
    notes: "Birthday table. Please pack the salsas apart.",
    orderDiscount: { type: "percent", value: 10 },
  },
  payments: [{ tender: "cash", part: 20 }],
});

/** Everything that can happen to an order happens once today. Those of a group follow each other. */
const TODAY: MakeKind[][] = [
  [turned(turns.fromPlatform)],
  [turned(turns.refundBy("cash"), CASH)],
  [turned(turns.platformDone)],
  [turned(turns.split)],
  [turned(turns.merge), unpaid],
  [turned(turns.noShow)],
  [turned(turns.voidLine)],
  [turned(turns.addOn, card(15))],
  [longReceipt],
  [turned(turns.cancelAfterKitchen)],
  [turned(turns.platformCancelled)],
  [described({}, [{ tender: "cash", part: 5 }])],
  [described({}, [{ tender: "cash", part: 5 }, { tender: "card" }])],
  [described({ source: "doordash", orderType: "delivery", customerName: "Priya S." }, card())],
  [turned(turns.cancel)],
  [described({ taxExempt: true, notes: "School lunch, tax free" })],
  [turned(turns.addAfterKitchen)],
  [turned(turns.remove)],
  [scheduled((at) => at + 3 * HOUR)],
  [turned(turns.addItem)],
  [() => ({ metadata: { ...AT_KIOSK, ...HELD_BACK }, paymentType: "cash" })],
  [turned(turns.unsent)],
  [scheduled(tomorrowNoon)],
  [described({ orderDiscount: { type: "cash", value: 3 }, notes: "Birthday. Please add a candle." })],
  [() => ({ metadata: { orderStatus: "NEW", sentMode: "kitchen" }, paymentType: "pending" })],
  [unpaid],
  [turned(turns.addItem, CASH)],
  [table],
  [bookClub, bookClub],
  [(random) => ({ items: randomLines(random, { isCardMenu: false, least: 3 }), payments: inFourParts })],
];

/** Today's orders up to now: about 40, or as many more as are asked for. */
export function planToday(now: number, random: Random, count = 0): Plan[] {
  const kinds = TODAY.flatMap((group, index) => (index % 2 ? group : [...group, everyday]));
  while (kinds.length < count) kinds.push(everyday);
  const plans = planUntil(now, random, kinds);
  const plain = plans.filter(({ turn, payments }) => !turn && payments.length === 1 && !payments[0]!.part);
  for (const [place, turn] of [...NOT_RIGHT, ...OF_OLDER_SCREENS].entries()) plain[place]!.turn = turn;
  return plans;
}

/** What only the check of the orders finds. */
const NOT_RIGHT = [turns.ofOlderForm, turns.wrongTotal, turns.ofOlderForm, turns.wrongPayment];

const OF_OLDER_SCREENS = [turns.addOnInside, turns.refundApart];

/** A few plain orders of today. */
export function planQuietDay(now: number, random: Random): Plan[] {
  return planUntil(now, random, Array(6).fill(everyday));
}

function planUntil(now: number, random: Random, kinds: MakeKind[]): Plan[] {
  const opening = startOfDay(now) + 11 * HOUR;
  // before the doors open there are orders all the same
  const from = now > opening + HOUR ? opening : startOfDay(now);
  // what follows an order has happened by now too
  const span = Math.max(0, now - 10 * MINUTE - from);
  return plan(
    kinds.map(() => from + random.next() * span),
    kinds,
    random,
  );
}

const BUSY_HOURS = [11, 12, 12, 12, 13, 13, 14, 16, 17, 18, 18, 18, 19, 19, 20];

/** What makes a day of the past unlike the others: one such thing a day, in turn. */
const STORIES: MakeKind[][] = [
  [turned(turns.refundBy("card"), card())],
  [turned(turns.settled(turns.split))],
  [turned(turns.settled(turns.merge)), unpaid],
  [described({}, [{ tender: "cash", part: 5 }, { tender: "card" }])],
  [described({ notes: "The office upstairs. Pays tomorrow." }, [{ tender: "card", later: DAY }])],
  [turned(turns.olderRefund, CASH)],
  [turned(turns.refundBy("cash", DAY), CASH)],
  [described({ orderDiscount: { type: "percent", value: 10 } }, card(10))],
  [turned(turns.settled(turns.voidLine))],
  [turned(turns.settled(turns.cancelAfterKitchen))],
  [turned(turns.unsent)],
];

/** A day of the past, with its rushes at noon and in the evening. On the last one a guest left without paying. */
export function planPastDay(day: number, random: Random, count: number, daysAgo: number): Plan[] {
  const rare = [turned(turns.noShow), turned(turns.refundBy("cash"), CASH), turned(turns.platformDone)];
  const kinds = Array.from({ length: count }, () => (random.chance(0.08) ? random.pick(rare) : everyday));
  const story = STORIES[daysAgo % STORIES.length]!;
  kinds.splice(count >> 1, story.length, ...story);
  if (new Date(day).getDay() === 5) kinds[0] = regular;
  if (daysAgo === 1) kinds[count - 1] = unpaid;
  const times = kinds.map(() => day + (random.pick(BUSY_HOURS) + random.next()) * HOUR);
  return plan(times, kinds, random);
}

function plan(times: number[], kinds: MakeKind[], random: Random): Plan[] {
  const inOrder = times.map(Math.floor).sort((one, other) => one - other);
  return kinds.map((makeKind, index) => {
    const at = inOrder[index]!;
    const { metadata, paymentType = "pay_later", payments = [], turn, items } = makeKind(random, at);
    const viewId = metadata?.viewId ?? "main";
    return {
      at,
      payments,
      turn,
      request: {
        items: items ?? randomLines(random, { isCardMenu: viewId === "kiosk", least: turn ? 2 : 1 }),
        paymentType,
        clientOrderId: `loc_${at}_${index}` as ClientOrderId,
        metadata: {
          source: "new_panel",
          deviceId: COUNTER,
          viewId,
          sentToKitchen: true,
          paymentStatus: "pending",
          orderStatus: "AWAITING_PAYMENT",
          sentMode: "checkout",
          createdAtClient: at,
          ...metadata,
        },
      },
    };
  });
}
