import { type Cents, centsOf, readCents, readNumber } from "../../../../base/money";
import { firstText, isRecord, textOf, wordOf } from "../../../../base/text";
import type { OrderDoc, PaymentEntry, Tender } from "../order-document";
import { TENDER_NAMES, TENDERS } from "./tenders";

/** What an order records as taken for it. Its writers fill several fields and lists, some of them late or twice. */

/** "other": paid on a platform, or nobody noted how. */
export type Way = Tender | "other";
export const WAY_NAMES: readonly Way[] = [...TENDER_NAMES, "other"];
export type Ways = Record<Way, Cents>;

export function eachWay(amountOf: (way: Way) => Cents): Ways {
  const ways = {} as Ways;
  for (const way of WAY_NAMES) ways[way] = amountOf(way);
  return ways;
}

export const NO_MONEY: Ways = eachWay(() => 0);
const allOf = (ways: Ways) => WAY_NAMES.reduce((sum, way) => sum + ways[way], 0);

export interface Taken {
  /** Without tips and change. */
  all: Cents;
  /** So much of it is certain: payments of different ids add up to it. */
  named: Cents;
  /** Tips that were charged beyond these payments' amounts, so are in none of them. */
  tipsApart: Cents;
  /** How the money came, as far as that is recorded. */
  ways: Ways;
  /** How the rest of it came. */
  restBy: Way;
}

/** What was taken for an order as it is recorded, also when that is more than the order costs. */
export function takenFor(order: OrderDoc): Taken {
  const payments = paymentsOf(order);
  const named = sumOf(payments.filter(({ ids }) => ids.length > 0));
  const tipsApart = payments.reduce((sum, { entry }) => sum + chargedTip(entry), 0);
  const stated = (amount: unknown) => Math.max(0, centsOf(amount));
  const noted = eachWay((way) => (way === "other" ? 0 : stated(order[TENDERS[way].field])));
  const sum = allOf(noted);
  const all =
    Math.max(stated(order.amountPaid), sum, Math.round(readNumber(order.paidCents) ?? 0)) ||
    Math.max(0, sumOf(payments)) ||
    stated(order.paidTotal);
  const known = { all, named, tipsApart };
  if (sum > 0) return { ...known, ways: noted, restBy: "other" };
  const ways = eachWay((way) => Math.max(0, sumOf(payments.filter((payment) => payment.way === way))));
  return { ...known, ways, restBy: wayOf(order.paymentType) };
}

/** How `cents` of the money came. If the ways add up to more, each keeps its share. */
export function divide({ ways, restBy }: Taken, cents: Cents): Ways {
  const sum = allOf(ways);
  if (sum <= cents) return { ...ways, [restBy]: ways[restBy] + cents - sum };
  // what is rounded away from one goes to the next
  let [before, given] = [0, 0];
  return eachWay((way) => {
    before += ways[way];
    const part = Math.round((cents * before) / sum) - given;
    given += part;
    return part;
  });
}

/** Other writers tell cards apart. */
const WAYS: Record<string, Way> = {
  ...Object.fromEntries(TENDER_NAMES.map((tender) => [tender, tender])),
  credit: "card",
  debit: "card",
};

/** Older orders have words that not everybody at the counter reads. */
const OLDER_WORDS: Record<string, Tender> = { كاش: "cash", كارد: "card" };

/** How a payment was made, as people read it: "credit" stays "credit". */
export function methodOf(word: unknown): string {
  return OLDER_WORDS[wordOf(word)] ?? wordOf(word);
}

export function wayOf(word: unknown): Way {
  return WAYS[methodOf(word)] ?? "other";
}

/** Whether a payment taken here was cash: what an older version has noted in other words was a card. */
export function tenderOf(word: unknown): Tender {
  const way = wayOf(word);
  return way === "other" ? "card" : way;
}

/** The payments as they stand in the order's lists: one can be there twice. */
export function paymentEntriesOf({ payments, paymentsV2 }: OrderDoc): PaymentEntry[] {
  return [payments, paymentsV2].flatMap(recordsOf);
}

/** One payment, however often the order lists it. */
export interface ListedPayment {
  ids: string[];
  /** "cash", "credit", or what its writer calls it. Where the entry does not say, it is empty and there is no way. */
  method: string;
  way: Way | undefined;
  cents: Cents;
  entry: PaymentEntry;
}

/**
 * Entries that share an id are one payment. Of those without any, one list can repeat the other: the one that adds
 * up to more counts.
 */
export function paymentsOf({ payments, paymentsV2 }: OrderDoc): ListedPayment[] {
  const lists = [payments, paymentsV2].map((list) => recordsOf(list).map(readEntry));
  let named: ListedPayment[] = [];
  for (const payment of lists.flat().filter(({ ids }) => ids.length > 0)) {
    const same = named.filter(({ ids }) => ids.some((id) => payment.ids.includes(id)));
    const known = same.find(({ cents }) => cents !== 0) ?? payment;
    const ids = [...same, payment].flatMap((each) => each.ids);
    named = [...named.filter((each) => !same.includes(each)), { ...known, ids }];
  }
  const [unnamed = [], unnamedV2 = []] = lists.map((list) => list.filter(({ ids }) => ids.length === 0));
  return [...named, ...(sumOf(unnamedV2) > sumOf(unnamed) ? unnamedV2 : unnamed)];
}

const sumOf = (payments: ListedPayment[]) => payments.reduce((sum, { cents }) => sum + cents, 0);

function readEntry(entry: PaymentEntry & OlderEntry): ListedPayment {
  const method = methodOf(firstText(entry.method, entry.type, entry.paymentType));
  return {
    ids: idsOf(entry),
    method,
    way: method === "" ? undefined : wayOf(method),
    cents: centsOfEntry(entry),
    entry,
  };
}

export function idsOf({ paymentIntentId, paymentId, terminalRef, id }: PaymentEntry): string[] {
  return [paymentIntentId, paymentId, terminalRef, id].map(textOf).filter((text) => text !== "");
}

/** What a payment has brought the order, without tip and change. */
function centsOfEntry(entry: PaymentEntry & OlderEntry): Cents {
  const amount = readCents(entry.amount ?? entry.appliedAmount ?? entry.amountApplied);
  const cents = readNumber(entry.amountCents ?? entry.appliedAmountCents);
  return Math.round(amount || cents || readNumber(entry.totalCents) || readCents(entry.amountReceived) || 0);
}

/** What the card was charged beyond the amount for the order. */
export function chargedTip(entry: PaymentEntry & OlderEntry): Cents {
  const { totalCents = 0, amountCents = entry.appliedAmountCents ?? totalCents } = entry;
  return Math.max(0, totalCents - amountCents);
}

interface OlderEntry {
  paymentType?: string;
  appliedAmount?: number;
  amountApplied?: number;
  appliedAmountCents?: number;
}

/** Outside programs write documents too. */
export function recordsOf<Entry>(list: Entry[] | undefined): Entry[] {
  return Array.isArray(list) ? list.filter(isRecord) : [];
}
