import { randomText } from "../../src/base/ids";
import { messageOf, recordOf, textOf } from "../../src/base/text";
import { ORDER_HOSTS, ORDER_LINKS, ORDER_OUT_ACCOUNTS } from "../auth/secrets";
import { ORDER_OUT_MENUS } from "../demo/order-out";
import { placeOrder } from "../functions/orders/place-order";
import { updateOrderPayment } from "../functions/orders/update-order-payment";
import { listStores, readStore, readStoreMenu } from "../functions/platforms/stores";
import type { FunctionContext, Sent } from "../functions/types";
import { type Call, isThisMachine, type Service, sendJson } from "../http";
import { happenAtKiosk, listKiosks } from "./kiosks";
import { readPlatformOrder } from "./order";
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
      if (!isHere(call)) {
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

function isHere({ request, url }: Call): boolean {
  const address = request.socket.remoteAddress ?? "";
  return /^(::1|(::ffff:)?127\.)/.test(address) && isThisMachine(url.origin);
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
  const { items, cents } = readPlatformOrder(menu, sent.lines);
  const caller = { uid: "platform", email: "", claims: {}, branches: [store.branch] };
  const context = { ...cloud, caller };
  const metadata = {
    source: "uber",
    orderType: "delivery",
    customerName: "Guest at Uber",
    sentToKitchen: true,
  };
  const request = { clientOrderId: `uber_${randomText(16)}`, items, metadata, paymentType: "online" };
  const placed = await placeOrder(request as unknown as Sent<"placeOrder">, context);
  const { orderId, orderNumber, subtotal, total } = placed;
  // what the restaurant adds for cards, guests of a platform do not pay
  const paymentDetails = { paymentId: `uber_${orderId}`, tipCents: 0, tipAmount: 0, serviceFees: [] };
  const payment = { orderId, paymentStatus: "paid", paymentType: "card", paymentDetails };
  await updateOrderPayment(payment as Sent<"updateOrderPayment">, context);
  return { orderNumber, cents, subtotal, total };
}
