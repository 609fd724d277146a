import { randomText } from "../../src/base/ids";
import { messageOf, recordOf, textOf, wordOf } from "../../src/base/text";
import { isOnline, readOnlineMenu } from "../../src/services/channels/rules/online-order";
import { openNow } from "../../src/services/channels/rules/open-now";
import { buildUberMenuPayloadFromViewState } from "../../src/services/channels/rules/uber/from-cards";
import type { UberItem, UberMenuPayload } from "../../src/services/channels/rules/uber/types";
import { viewMenuOf } from "../../src/services/channels/rules/uber/view-menu";
import { branchSettingsPath } from "../../src/services/cloud/rules/branch-settings";
import { findMark, readStockMarks } from "../../src/services/menu/rules/stock/out-of-stock";
import type { MenuDocument } from "../../src/services/menu/rules/stock/stock-list";
import type { Reader } from "../database/types";
import { placeOrder } from "../functions/orders/place-order";
import { findHost, isOrderLink, type OrderPlace } from "../functions/platforms/online-ordering";
import type { FunctionContext, Sent } from "../functions/types";
import { type Call, LONGEST_OF_STRANGERS, type Service, sendJson } from "../http";
import { ONLINE_ORDER_PAGE } from "./online-order-page";
import { readPlatformOrder } from "./order";

type Cloud = Omit<FunctionContext, "caller">;

/**
 * Online ordering as a guest meets it: by a link with its token, or at the root of a domain that leads to the menu. Whoever has
 * one of the two may order, and pays when he fetches it.
 */
export function onlineOrderService(cloud: Cloud, ownNames: readonly string[]): Service {
  const { database } = cloud;
  /** The system's own names keep their entry page, whatever is bound to them. */
  const isBoundRoot = ({ url }: Call) =>
    url.pathname === "/" &&
    !/^(localhost|[\d.]+|\[.*\])$/.test(url.hostname) &&
    !ownNames.includes(url.hostname) &&
    findHost(database, url.host) !== undefined;
  return {
    name: "online ordering",
    takes: (call) => /^\/online-order(\.html|\/menu|\/order)?$/.test(call.url.pathname) || isBoundRoot(call),
    async answer(call) {
      const { request, response, url } = call;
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
        const answer = isOrder
          ? await order(await call.text(LONGEST_OF_STRANGERS), place, cloud)
          : readShop(database, place, cloud.now());
        sendJson(response, 200, answer);
      } catch (error) {
        sendJson(response, 400, { error: messageOf(error) });
      }
    },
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
  paymentLink: string;
  menu: UberMenuPayload | undefined;
}

function readShop(reader: Reader, { branch, viewId }: OrderPlace, now: number): Shop {
  const view = reader.get(`branches/${branch}/views/${viewId}`)?.fields ?? {};
  const settings = reader.get(branchSettingsPath(branch))?.fields ?? {};
  const restaurant = reader
    .query({ collection: "restaurants" })
    .find(({ fields }) => [fields.branchCodes].flat().includes(branch));
  return {
    name: textOf(restaurant?.fields.name),
    ...openNow(view, settings, now),
    paymentLink: readOnlineMenu(view).paymentLink,
    menu: isOnline(view) ? withoutSoldOut(readMenu(reader, { branch, viewId }), settings, now) : undefined,
  };
}

/** The same translation as for a platform, so that a guest reads the same dishes, choices and prices everywhere. */
function readMenu(reader: Reader, { branch, viewId }: OrderPlace): UberMenuPayload {
  const path = `branches/${branch}/views/${viewId}`;
  const menu = `${path}/menu/menustate`;
  const read = (collection: string, kindOf: (id: string) => MenuDocument["kind"]) =>
    reader.query({ collection }).map(({ path: at, fields }): MenuDocument => {
      const id = at.split("/").at(-1)!;
      return { path: at, kind: kindOf(id), id, fields: { id, ...fields } };
    });
  const documents = [
    ...read(`${path}/menu`, (id) => (id === "menustate" ? "menu" : "submenu")).filter(
      ({ id }) => id === "menustate" || id.startsWith("sub__"),
    ),
    ...read(`${menu}/m2QuickItems`, () => "quickItem"),
    ...read(`${menu}/m2QuickCustomizations`, () => "quickGroup"),
  ];
  const view = reader.get(path)?.fields ?? {};
  const requiredLevels = Array.isArray(view.m2RequiredLevels) ? view.m2RequiredLevels.map(textOf) : [];
  const about = { viewId, systemType: wordOf(view.systemType), requiredLevels };
  return buildUberMenuPayloadFromViewState(viewMenuOf(documents, about)).payload;
}

function withoutSoldOut(menu: UberMenuPayload, settings: object, now: number): UberMenuPayload {
  const marks = readStockMarks(settings as Record<string, unknown>, now);
  const isOut = ({ title, external_data }: UberItem) => {
    const id = /source_card:([^|]+)/.exec(external_data)?.[1] ?? external_data;
    return findMark(marks, { id, title: title.translations.en_us }, now) !== undefined;
  };
  const out = new Set(menu.items.filter(isOut).map(({ id }) => id));
  const isThere = ({ id }: { id: string }) => !out.has(id);
  const categories = menu.categories.map((category) => ({
    ...category,
    entities: category.entities.filter(isThere),
  }));
  const groups = menu.modifier_groups.map((group) => ({
    ...group,
    modifier_options: group.modifier_options.filter(isThere),
  }));
  return {
    ...menu,
    categories: categories.filter(({ entities }) => entities.length > 0),
    modifier_groups: groups,
  };
}

async function order(text: string, place: OrderPlace, cloud: Cloud): Promise<object> {
  const { name, phone, lines, key } = recordOf(JSON.parse(text));
  const { menu, isOpen, says } = readShop(cloud.database, place, cloud.now());
  if (!menu || !isOpen) throw new Error(`${says}. The restaurant takes no orders now.`);
  const customerName = textOf(name).slice(0, 80);
  if (customerName === "") throw new Error("Enter your name, so that your order can be called out.");
  const { items, cents } = readPlatformOrder(menu, lines, "online");
  const sold = new Set(menu.categories.flatMap(({ entities }) => entities.map(({ id }) => `online:${id}`)));
  if (!items.every(({ itemId }) => sold.has(textOf(itemId)))) {
    throw new Error("A dish of your order is sold out. Open this page again.");
  }
  const metadata = {
    source: "online",
    orderType: "online",
    viewId: place.viewId,
    customerName,
    customerPhone: textOf(phone).slice(0, 30),
    sentToKitchen: true,
  };
  const orderKey = /^[a-f\d]{32}$/.test(textOf(key)) ? textOf(key) : randomText(16);
  const request = { clientOrderId: `online_${orderKey}`, items, metadata };
  const caller = { uid: "online", email: "", claims: {}, branches: [place.branch] };
  const placed = await placeOrder(request as unknown as Sent<"placeOrder">, { ...cloud, caller });
  return { orderNumber: placed.orderNumber, cents, total: placed.total };
}
