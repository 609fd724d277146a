import { toCents } from "../../src/base/money";
import { firstText, messageOf, recordOf, textOf } from "../../src/base/text";
import type { KnownItem } from "../../src/services/channels/rules/uber/payload";
import type { UberItem } from "../../src/services/channels/rules/uber/types";
import { branchSettingsPath } from "../../src/services/cloud/rules/branch-settings";
import { moneyOf } from "../../src/services/orders/rules/money/money";
import { paidFigures } from "../../src/services/orders/rules/money/pay";
import { ORDER_HOSTS, ORDER_LINKS, ORDER_OUT_ACCOUNTS } from "../auth/secrets";
import { type Reader, SERVER_TIME } from "../database/types";
import { ORDER_OUT_MENUS } from "../demo/order-out";
import { placeOrder } from "../functions/orders/place-order";
import { begunAfter, findOrder, toChanges } from "../functions/orders/store";
import { listStores, readStore, readStoreMenu } from "../functions/platforms/stores";
import type { FunctionContext, Sent } from "../functions/types";
import { isOpenedHere, type Service, sendJson } from "../http";
import { readChannelMenu } from "./channel-menu";
import { happenAtKiosk, listKiosks } from "./kiosks";
import { findMade, keyOf, noteReplaced, readPlatformOrder } from "./order";
import { PLATFORMS_PAGE } from "./page";

type Cloud = Omit<FunctionContext, "caller">;

/**
 * What guests see elsewhere: the stores at delivery platforms, which links and domains lead to a menu, and the kiosks. One can
 * order there, and let something happen at a kiosk. Only for this machine, as whoever opens it orders without paying.
 */
export function platformsService(cloud: Cloud): Service {
  const { database } = cloud;
  return {
    name: "platforms",
    takes: ({ url }) => /^\/platforms(\/(list|menu|order|kiosk))?$/.test(url.pathname),
    async answer(call) {
      const { request, response, url } = call;
      if (!isOpenedHere(call)) {
        return sendJson(response, 403, { error: "The platforms' page opens at http://localhost only." });
      }
      if (url.pathname === "/platforms/list") return sendJson(response, 200, listAll(cloud));
      if (url.pathname === "/platforms/menu") {
        const store = readStore(database, url.searchParams.get("store") ?? "");
        return sendJson(response, 200, { store, menu: store && readStoreMenu(database, store) });
      }
      if (/order$|kiosk$/.test(url.pathname) && request.method === "POST") {
        const sent = await call.text();
        const isKiosk = url.pathname.endsWith("kiosk");
        const work = isKiosk ? happenAtKiosk(sent, database) : order(sent, cloud);
        const [status, answer] = await work.then(
          (placed) => [200, placed] as const,
          (error) => [400, { error: messageOf(error) }] as const,
        );
        return sendJson(response, status, answer);
      }
      response.writeHead(200, { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" });
      response.end(PLATFORMS_PAGE);
    },
  };
}

function listAll({ database }: Cloud): object {
  const all = (collection: string) => database.query({ collection }).map(({ fields }) => fields);
  return {
    stores: listStores(database).map(({ storeId, branch, changedAt }) => ({ storeId, branch, changedAt })),
    links: all(ORDER_LINKS).map(({ branch, viewId }) => ({ branch, viewId })),
    hosts: all(ORDER_HOSTS),
    kiosks: listKiosks(database),
    orderOut: database.query({ collection: ORDER_OUT_ACCOUNTS }).map(({ path, fields }) => ({
      branch: path.split("/").at(-1),
      menus: ORDER_OUT_MENUS.map(({ id, name, items }) => {
        const known = recordOf(recordOf(fields.externalData)[id]);
        return { name, count: items.length, known: Object.keys(known).length };
      }),
    })),
  };
}

/** The platform has taken the guest's money by the time that the restaurant hears of the order. */
async function order(text: string, cloud: Cloud): Promise<object> {
  const sent = recordOf(JSON.parse(text));
  const store = readStore(cloud.database, textOf(sent.storeId));
  const menu = store && readStoreMenu(cloud.database, store);
  if (!menu) throw new Error("This store has no menu yet.");
  const context = { ...cloud, caller: { uid: "platform", email: "", claims: {}, branches: [store.branch] } };
  const channel = { branch: store.branch, channel: "uber" };
  const made = findMade(cloud.database, channel, sent);
  const key = made?.key ?? keyOf(sent);
  const place = async () => {
    const knownOf = knownAt(cloud.database, store.branch);
    const { items } = readPlatformOrder(menu, sent.lines, { channel: "uber", knownOf });
    const metadata = {
      source: "uber",
      orderType: "delivery",
      customerName: "Guest at Uber",
      // the kitchen's ticket says what is due: it comes once the money stands on the order
      orderStatus: "AWAITING_PAYMENT",
    };
    const request = { clientOrderId: `uber_${key}`, items, metadata, paymentType: "online" };
    const placed = await placeOrder(request as unknown as Sent<"placeOrder">, context);
    await noteReplaced(cloud.database, channel, sent, key);
    return placed;
  };
  const { orderId, displayNumber, subtotal, total } = made?.answer ?? (await place());
  await cloud.database.transaction((transaction) => {
    const { path, order } = findOrder(transaction, store.branch, orderId);
    if (moneyOf(order).paid > 0) return;
    // neither the restaurant's drawer nor its card reader has seen this money
    const paid = paidFigures({ ...order, amountPaid: order.total });
    const times = { paidAt: SERVER_TIME, updatedAt: SERVER_TIME };
    transaction.update(
      path,
      toChanges({ ...paid, ...begunAfter(order, paid), paymentType: "online", ...times }),
    );
  });
  return { number: displayNumber, cents: toCents(subtotal), subtotal, total, key };
}

/** The store knows nothing of the kitchen. The restaurant names the menu that does, and dishes go by their names. */
function knownAt(reader: Reader, branch: string): (item: UberItem) => KnownItem | undefined {
  const settings = reader.get(branchSettingsPath(branch))?.fields ?? {};
  const viewId = firstText(
    settings.thirdPartyViewId,
    settings.thirdPartyOrderViewId,
    settings.orderOutViewId,
  );
  if (viewId === "" || viewId.includes("/")) return () => undefined;
  try {
    const { payload, known } = readChannelMenu(reader, { branch, viewId });
    const dishes = new Set(payload.categories.flatMap(({ entities }) => entities.map(({ id }) => id)));
    const titleOf = ({ title }: UberItem) => title.translations.en_us;
    // an option has its id by its place, where another "Light" can stand by now
    const nameOf = (item: UberItem) =>
      `${dishes.has(item.id) ? item.id : item.external_data}: ${titleOf(item)}`;
    const byName = new Map(payload.items.map((item) => [nameOf(item), known.get(item.id)]));
    const sold = payload.items.filter(({ id }) => dishes.has(id));
    const byTitle = new Map(sold.map((item) => [titleOf(item), known.get(item.id)]));
    return (item) => byName.get(nameOf(item)) ?? byTitle.get(titleOf(item));
  } catch {
    // the guest has paid: the order comes all the same, to the main printer
    return () => undefined;
  }
}
