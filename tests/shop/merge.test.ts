import { expect, test } from "vitest";
import { createRandom, type Random } from "../../local/demo/random";
import { MINUTE, SECOND } from "../../src/base/time";
import type { OrderDoc } from "../../src/services/orders/rules/order-document";
import type { BookedOrder } from "./book";
import type { Till } from "./browser/device";
import { boardOf, docInShort, ordersInCloud } from "./checks/words";
import { begin, NOON } from "./day";
import { seeds } from "./seeds";
import * as staff from "./steps/staff";

/** What a till hears of an hour: what it does itself, in that order, and every copy that the cloud ever had. */
interface News {
  deeds: Deed[];
  copies: OrderDoc[];
}

interface Deed {
  at: number;
  /** Of an order or a payment. */
  id: string;
  /** Answers whether it could happen yet: nobody pays an order that the till does not show. */
  repeat(till: Till): boolean;
}

test.each(seeds(8))(
  "in whatever order copies and messages arrive, the board comes out the same, seed %i",
  async (seed) => {
    const random = createRandom(seed);
    const { news, last } = await spendAnHour(random);
    for (let times = 0; times < 5; times++) expect(await hear(news, random)).toEqual(last);
  },
);

async function spendAnHour(random: Random): Promise<{ news: News; last: string[] }> {
  const run = await begin(random, { start: NOON, clockErrors: [0, 0] });
  const { shop, book } = run;
  const copies = new Map<string, OrderDoc>();
  shop.cloud.onChange(() => {
    for (const order of ordersInCloud(shop)) copies.set(JSON.stringify([order.id, order.updatedAt]), order);
  });
  for (let count = 0; count < 25; count++) {
    random.pick([staff.takeOrder, staff.pay])(run, random.pick(shop.devices));
    await shop.clock.turn(random.whole(0, 3 * SECOND));
  }
  await shop.clock.turn(MINUTE);
  const here = ({ taken }: Pick<BookedOrder, "taken">) => taken.till.device === shop.devices[0];
  const deeds = book.flatMap((order): Deed[] => [
    ...[order].filter(here).map(({ id, taken }) => ({
      at: taken.at,
      id,
      repeat: (till: Till) => staff.takeAgain(till, order),
    })),
    ...order.payments.filter(here).map((payment) => ({
      at: payment.taken.at,
      id: payment.id,
      repeat: (till: Till) => staff.payAgain(till, order, payment),
    })),
  ]);
  deeds.sort((one, other) => one.at - other.at);
  return {
    news: { deeds, copies: [...copies.values()] },
    last: ordersInCloud(shop).map(docInShort).sort(),
  };
}

/** Tells it all to a new till without a network, in another order each time, some of it twice. */
async function hear({ deeds, copies }: News, random: Random): Promise<string[]> {
  const { shop } = await begin(random, { start: NOON, clockErrors: [0] });
  const [device] = shop.devices;
  device!.setOnline(false);
  await shop.clock.turn(SECOND);
  const [till] = device!.tills;
  const left = { deeds: [...deeds], copies: [...copies, ...copies.filter(() => random.chance(0.2))] };
  while (left.deeds.length + left.copies.length > 0) {
    // the cloud cannot have a payment before it is taken
    const possible = left.copies.filter(({ payments = [] }) =>
      payments.every(({ paymentId }) => !left.deeds.some(({ id }) => id === paymentId)),
    );
    const copy = random.chance(0.7) ? random.pick(possible) : undefined;
    if (copy) {
      till!.shell.findOrders()!.upsertFromCloudList([copy]);
      left.copies.splice(left.copies.indexOf(copy), 1);
    } else if (left.deeds[0]?.repeat(till!)) left.deeds.shift();
    else if (possible.length === 0) throw new Error(`The till never shows what ${left.deeds[0]!.id} is for.`);
    await shop.clock.turn(random.whole(0, 20));
  }
  await shop.clock.turn(SECOND);
  return boardOf(till!).map(docInShort).sort();
}
