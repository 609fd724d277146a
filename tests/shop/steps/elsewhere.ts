/*
 * Changes prices, splits and merges directly in the cloud, past the tills of this shop. Splits and
 * merges draw from `knownOrders`, and the story tells of them only when the cloud answers that it
 * did them.
 */
import type { BookedOrder } from "../book";
import { ordersInCloud } from "../checks/words";
import type { Run } from "../day";
import { MENU } from "../shop";

/** What happens at a terminal that is not here. Orders have to be in the cloud already. */

/** At noon, and at any other time. */
export async function changePrice({ random, shop }: Run): Promise<void> {
  const id = random.pick([...MENU.keys()]);
  // Drawn in whole cents: 645 becomes 6.45.
  const price = random.whole(100, 1_500) / 100;
  await shop.cloud.changePrice({ id, price });
  shop.tell("cloud", `sells ${id} for ${price}`);
}

export async function splitOrder(run: Run): Promise<void> {
  const order = run.random.pick(knownOrders(run));
  if (order && (await run.shop.cloud.split(order.id))) run.shop.tell("cloud", `has ${order.id} split`);
}

export async function mergeOrders(run: Run): Promise<void> {
  const known = knownOrders(run);
  const [one, other] = [run.random.pick(known), run.random.pick(known)];
  // Two draws can hit the same order, which cannot be merged with itself.
  if (!one || !other || one === other || !(await run.shop.cloud.merge([one.id, other.id]))) return;
  run.shop.tell("cloud", `has ${one.id} and ${other.id} merged`);
}

function knownOrders({ book, shop }: Run): BookedOrder[] {
  const inCloud = new Set(ordersInCloud(shop).map(({ clientOrderId }) => `${clientOrderId}`));
  // Leaves out orders already split or made from others, so each is split or merged from its plain
  // state.
  return book.filter(({ id, isSplit, sources }) => !isSplit && !sources && inCloud.has(id));
}
