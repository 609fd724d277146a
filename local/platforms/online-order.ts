import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { moneyText, toCents } from "../../src/base/money";
import { messageOf, recordOf, textOf } from "../../src/base/text";
import { MINUTE, SECOND } from "../../src/base/time";
import { isHostForGuests, takesOnlineOrders } from "../../src/services/channels/rules/online-order";
import { openNow } from "../../src/services/channels/rules/open-now";
import type { UberMenu } from "../../src/services/channels/rules/uber/from-cards";
import type { UberMenuPayload } from "../../src/services/channels/rules/uber/types";
import { branchSettingsPath } from "../../src/services/cloud/rules/branch-settings";
import type { PlaceOrderResponse, Tender } from "../../src/services/orders/rules/order-document";
import { stateOf } from "../../src/services/orders/rules/state";
import { dueOf } from "../../src/services/payments/rules/due";
import { guestFeesText } from "../../src/services/payments/rules/fee-texts";
import { restaurantNameOf } from "../auth/accounts";
import type { Reader } from "../database/types";
import { placeOrder } from "../functions/orders/place-order";
import { findOrder, readBranchSettings } from "../functions/orders/store";
import { findHost, isOrderLink, type OrderPlace } from "../functions/platforms/online-ordering";
import type { FunctionContext, Sent } from "../functions/types";
import { type Call, readJson, type Service, senderOf, sendJson, sendText, Unreadable } from "../http";
import { keepChannelMenus, withoutSoldOut } from "./channel-menu";
import { ONLINE_ORDER_PAGE } from "./online-order-page";
import { findMade, keyOf, noteReplaced, readPlatformOrder } from "./order";
import { TYPEFACE } from "./shop";

const typefaceFile = createRequire(import.meta.url).resolve(
  "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2",
);

type Cloud = Omit<FunctionContext, "caller">;

/**
 * Online ordering as a guest meets it: by a link with its token, or at the root of a domain that leads to the menu. Whoever has
 * one of the two may order, and pays when he fetches it.
 */
export function onlineOrderService(cloud: Cloud, ownNames: readonly string[]): Service {
  const { database } = cloud;
  const limit = createLimit(cloud.now);
  const shopAt = keepShops(cloud);
  /** Where staff open the system, its entry page stays, whatever is bound to the name. */
  const isBound = ({ url }: Call) =>
    isHostForGuests(url.host) &&
    !ownNames.includes(url.hostname) &&
    findHost(database, url.host) !== undefined;
  const isBoundRoot = (call: Call) => call.url.pathname === "/" && isBound(call);
  return {
    name: "online ordering",
    takes: (call) =>
      /^\/online-order(\.html|\/menu|\/order|\/typeface)?$/.test(call.url.pathname) || isBoundRoot(call),
    // under the name of a menu staff find nothing to sign in to
    isForGuests: isBound,
    async answer(call) {
      const { request, response, url } = call;
      if (url.pathname === TYPEFACE) {
        response.writeHead(200, { "content-type": "font/woff2", "cache-control": "public, max-age=604800" });
        response.end(await readFile(typefaceFile));
        return;
      }
      const isOrder = url.pathname === "/online-order/order" && request.method === "POST";
      if (!isOrder && url.pathname !== "/online-order/menu") {
        // the address has the token, which other sites must not hear
        const headers = { "cache-control": "no-store", "referrer-policy": "no-referrer" };
        response.writeHead(200, { ...headers, "content-type": "text/html; charset=utf-8" });
        response.end(ONLINE_ORDER_PAGE);
        return;
      }
      const place = findPlace(database, url);
      if (!place) {
        const error = "This link does not work any more. Ask the restaurant for the new one.";
        return sendJson(response, 404, { error });
      }
      try {
        const sent = isOrder ? await call.text(LONGEST_ORDER) : "";
        await takeTurn();
        if (!isOrder) return sendText(response, 200, shopAt(place).text);
        sendJson(response, 200, await order(sent, { place, cloud, shopAt, count: limit(senderOf(call)) }));
      } catch (error) {
        if (error instanceof Unreadable) throw error;
        sendJson(response, 400, { error: messageOf(error) });
      }
    },
  };
}

let lastTurn = Promise.resolve();

/** Guests are answered one after the other, and between two of them whatever the tills have asked. */
function takeTurn(): Promise<void> {
  lastTurn = lastTurn.then(() => new Promise((resolve) => setImmediate(resolve)));
  return lastTurn;
}

/** In bytes: several times what a hundred dishes with all their options have. */
const LONGEST_ORDER = 128 * 1024;

/** Whoever wants more than that talks to the restaurant first. */
const MOST_PORTIONS = 100;
const TOO_MANY_PORTIONS = `For more than ${MOST_PORTIONS} portions, please call the restaurant.`;

/**
 * So many orders may one sender make within ten minutes: enough for all guests in the restaurant's Wi-Fi, who can have one
 * address, too few to bury a kitchen.
 */
const MOST_ORDERS = 40;

/** Counts an order before it is made, and once however often it is sent. Answers how to take it back. */
function createLimit(now: () => number) {
  const made = new Map<string, { sender: string; at: number }>();
  return (sender: string) =>
    (key: string): (() => void) => {
      for (const [each, { at }] of made) if (Math.abs(now() - at) > 10 * MINUTE) made.delete(each);
      const count = [...made.values()].filter((order) => order.sender === sender).length;
      if (made.has(key)) return () => {};
      if (count >= MOST_ORDERS) {
        throw new Error(
          "Many orders have come from here just now. Call the restaurant, or try again in ten minutes.",
        );
      }
      made.set(key, { sender, at: now() });
      return () => made.delete(key);
    };
}

function findPlace(reader: Reader, url: URL): OrderPlace | undefined {
  const asked = (name: string) => url.searchParams.get(name) ?? "";
  const token = asked("token");
  if (token === "") return findHost(reader, url.host);
  const place = { branch: asked("branch"), viewId: asked("viewId") };
  const isPlace = Object.values(place).every((id) => id !== "" && !id.includes("/"));
  return isPlace && isOrderLink(reader, place, token) ? place : undefined;
}

interface Shop {
  name: string;
  isOpen: boolean;
  says: string;
  /** What the till adds to the bill, tax and fees, in words. */
  fees: string;
  /** With the options that are on from the start. */
  menu: (UberMenuPayload & { usual: string[] }) | undefined;
}

interface OpenShop {
  shop: Shop;
  known?: UberMenu["known"];
}

interface KeptShop extends OpenShop {
  /** What a guest's page gets. */
  text: Buffer;
  at: number;
}

/** What the restaurant changes counts at once; only its closing time can come so much later. */
const KEPT_FOR = 2 * SECOND;

/** What an online shop is made of: restaurants, branches, and their menus and settings. */
const IS_OF_SHOP = /^(restaurants\/|branches\/[^/]+($|\/(views|settings)\/))/;

/**
 * Guests who open a menu in the same moment get the same text. Made anew for each of them, that of a large menu would keep
 * all tills waiting.
 */
function keepShops(cloud: Cloud): (place: OrderPlace) => KeptShop {
  const menuOf = keepChannelMenus(cloud.database);
  const kept = new Map<string, KeptShop>();
  cloud.database.onCommit((changes) => {
    if (changes.some(({ path }) => IS_OF_SHOP.test(path))) kept.clear();
  });
  return (place) => {
    const key = `${place.branch}/${place.viewId}`;
    const at = cloud.now();
    const before = kept.get(key);
    if (before && Math.abs(at - before.at) < KEPT_FOR) return before;
    const open = readShop(cloud, place, menuOf);
    const shop = { ...open, text: Buffer.from(JSON.stringify(open.shop)), at };
    kept.set(key, shop);
    return shop;
  };
}

function readShop(cloud: Cloud, place: OrderPlace, menuOf: (place: OrderPlace) => UberMenu): OpenShop {
  const { branch, viewId } = place;
  const [reader, now] = [cloud.database, cloud.now()];
  const view = reader.get(`branches/${branch}/views/${viewId}`)?.fields ?? {};
  const settings = reader.get(branchSettingsPath(branch))?.fields ?? {};
  const { taxRate, serviceFees } = readBranchSettings(reader, branch);
  const about = {
    name: restaurantNameOf(reader, branch),
    fees: [taxRate > 0 ? `${taxRate}% tax is added.` : "", guestFeesText(serviceFees, "sourceOnline")]
      .join(" ")
      .trim(),
  };
  const open = openNow(view, settings, now);
  if (!takesOnlineOrders(view)) return { shop: { ...about, ...open, menu: undefined } };
  try {
    const menu = menuOf(place);
    const usual = [...menu.known].flatMap(([id, known]) => (known.usual ? id : []));
    const left = { ...withoutSoldOut(menu, settings, now), usual };
    return { shop: { ...about, ...open, menu: left }, known: menu.known };
  } catch (error) {
    // what is wrong with it is no business of guests
    console.warn(`[ONLINE ORDER] The menu ${viewId} of ${branch} cannot be sold:`, messageOf(error));
    return { shop: { ...about, isOpen: false, says: "There is nothing to order here yet", menu: undefined } };
  }
}

interface Ordering {
  place: OrderPlace;
  cloud: Cloud;
  shopAt: (place: OrderPlace) => OpenShop;
  count: (key: string) => () => void;
}

async function order(text: string, { place, cloud, shopAt, count }: Ordering): Promise<object> {
  const sent = recordOf(readJson(text));
  const { name, phone, lines, cents: told } = sent;
  // refused before any work: tills would wait for it
  if (Array.isArray(lines) && lines.length > MOST_PORTIONS) throw new Error(TOO_MANY_PORTIONS);
  // it may have taken the last portion, or the last minute
  const channel = { branch: place.branch, channel: "online" };
  const made = findMade(cloud.database, channel, sent);
  if (made) return { ...answerOf(made.answer, place, cloud.database), key: made.key };
  // a page that is opened again only asks what became of it
  if (lines === undefined) return {};
  const { shop, known } = shopAt(place);
  const { menu, isOpen, says } = shop;
  if (!menu || !isOpen) throw new Error(`${says}. The restaurant takes no orders now.`);
  const customerName = textOf(name).slice(0, 80);
  if (customerName === "") throw new Error("Enter your name, so that your order can be called out.");
  const { items, cents } = readPlatformOrder(menu, lines, {
    channel: "online",
    knownOf: ({ id }) => known?.get(id),
  });
  const sold = new Set(menu.categories.flatMap(({ entities }) => entities.map(({ id }) => `online:${id}`)));
  if (!items.every(({ itemId }) => sold.has(textOf(itemId)))) {
    throw new Error("A dish of your order is sold out. Open this page again.");
  }
  if (typeof told === "number" && told !== cents) {
    throw new Error(
      `The prices have just changed: this costs ${moneyText(cents)} now. Order again to have it.`,
    );
  }
  if (items.reduce((sum, { quantity }) => sum + quantity, 0) > MOST_PORTIONS) {
    throw new Error(TOO_MANY_PORTIONS);
  }
  const metadata = {
    source: "online",
    orderType: "online",
    viewId: place.viewId,
    customerName,
    customerPhone: textOf(phone).slice(0, 30),
    sentToKitchen: true,
  };
  const key = keyOf(sent);
  const request = { clientOrderId: `online_${key}`, items, metadata };
  const caller = { uid: "online", email: "", claims: {}, branches: [place.branch] };
  const takeBack = count(key);
  try {
    const placed = await placeOrder(request as unknown as Sent<"placeOrder">, { ...cloud, caller });
    await noteReplaced(cloud.database, channel, sent, key);
    return { ...answerOf(placed, place, cloud.database), key };
  } catch (error) {
    takeBack();
    throw error;
  }
}

/** What the guest will be asked for when he fetches it. Fails for an order that was voided before he heard of it. */
function answerOf(
  { orderId, displayNumber, subtotal, total }: PlaceOrderResponse,
  { branch }: OrderPlace,
  reader: Reader,
) {
  const { order } = findOrder(reader, branch, orderId);
  if (stateOf(order) === "cancelled") {
    // having read this, his page gives the next try a new key
    throw new Error(
      `The restaurant has cancelled order #${displayNumber}. To have it all the same, order again.`,
    );
  }
  const { serviceFees } = readBranchSettings(reader, branch);
  const totalOf = (tender: Tender) => dueOf(order, tender, serviceFees).total;
  return {
    number: displayNumber,
    cents: toCents(subtotal),
    total,
    cash: totalOf("cash"),
    card: totalOf("card"),
  };
}
