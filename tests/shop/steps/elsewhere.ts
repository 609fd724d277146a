import type { BookedOrder } from "../book";
import { ordersInCloud } from "../checks/words";
import type { Run } from "../day";

/** What happens to the orders of the tills at a terminal that is not here. It has to be in the cloud already. */

export async function splitOrder(run: Run): Promise<void> {
  const order = run.random.pick(knownOrders(run));
  if (order && (await run.shop.cloud.split(order.id))) run.shop.tell("cloud", `has ${order.id} split`);
}

export async function mergeOrders(run: Run): Promise<void> {
  const known = knownOrders(run);
  const [one, other] = [run.random.pick(known), run.random.pick(known)];
  if (!one || !other || one === other || !(await run.shop.cloud.merge([one.id, other.id]))) return;
  run.shop.tell("cloud", `has ${one.id} and ${other.id} merged`);
}

function knownOrders({ book, shop }: Run): BookedOrder[] {
  const inCloud = new Set(ordersInCloud(shop).map(({ clientOrderId }) => `${clientOrderId}`));
  return book.filter(({ id, isSplit, sources }) => !isSplit && !sources && inCloud.has(id));
}
