/*
 * Runs the demo restaurant on a local cloud and checks what guests meet at delivery platforms, at
 * kiosks, at OrderOut and through the restaurant's own online links. Callable functions are run
 * directly through a helper with a made-up caller, while guests' orders mostly go over HTTP, and
 * the tests then read the answers or the stored documents. The cloud is filled once before the
 * first test and shared by them all, so settings, links, uploaded menus and orders that one test
 * leaves behind are there for the next. That is why tests upload under store ids of their own, and
 * why those that edit a demo menu put it back.
 */
import { get } from "node:http";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WEEK_DAYS } from "../../src/services/channels/rules/opening-hours";
import { buildUberMenuSyncPlan } from "../../src/services/channels/rules/uber/compare";
import { buildUberMenuPayloadFromViewState } from "../../src/services/channels/rules/uber/from-cards";
import { orderSomething, orderThere, type Sold } from "../../src/services/channels/rules/uber/test-guest";
import type { UberItem, UberMenuPayload } from "../../src/services/channels/rules/uber/types";
import { viewMenuOf } from "../../src/services/channels/rules/uber/view-menu";
import type { FunctionName, RequestOf } from "../../src/services/cloud/rules/functions";
import { quickRecordsOf } from "../../src/services/menu/rules/cards/card-menu";
import { Till } from "../../src/services/menu/rules/quick/test-till";
import type { MenuDocument } from "../../src/services/menu/rules/stock/stock-list";
import type { CloudOrderId } from "../../src/services/orders/rules/order-document";
import { startTestCloud } from "../../tests/local-cloud";
import type { Fields } from "../database/types";
import { branchDocuments } from "../demo/branch";
import { createRandom } from "../demo/random";
import { BRANCH, RESTAURANT } from "../demo/restaurant";
import { callableFunctions } from "../functions/all";
import { toChanges } from "../functions/orders/store";
import type { RunningLocal } from "../server/start";
import { readChannelMenu } from "./channel-menu";
import { noteReplaced, readPlatformOrder } from "./order";

let cloud: RunningLocal;

// The demo's documents go in with one transaction before any test runs. Nothing is reset between
// tests, so whatever a test writes to this branch stays until the cloud closes.
beforeAll(async () => {
  cloud = await startTestCloud();
  const documents = branchDocuments(BRANCH, RESTAURANT, { openedAt: 1, now: 1 });
  await cloud.database.transaction((transaction) => {
    for (const [path, fields] of documents) transaction.set(path, toChanges(fields));
  });
});

afterAll(() => cloud.close());

/**
 * Runs a callable function in this process, without HTTP, as a signed-in owner of the demo branch.
 * Pass other branches to act as a stranger, or claims to act as a device such as a kiosk. The data
 * is partial on purpose: some tests send incomplete requests to see them refused. The clock stands
 * still at 1.
 */
async function call<Name extends FunctionName>(
  name: Name,
  data: Partial<RequestOf<Name>>,
  branches = [BRANCH],
  claims = {},
) {
  const caller = { uid: "owner", email: "", claims, branches };
  const context = { database: cloud.database, caller, settings: cloud.settings, now: () => 1 };
  const work = callableFunctions[name] as (data: object, context: object) => unknown;
  return (await work(data, context)) as Record<string, unknown>;
}

const titleOf = ({ title }: Pick<UberItem, "title">) => title.translations.en_us;

/** A view of the demo, as the menu editor reads it. */
function readView(viewId: string) {
  const view = `branches/${BRANCH}/views/${viewId}`;
  const menu = `${view}/menu`;
  // The last part of a document's path serves as its id, and the kind tells viewMenuOf which of
  // the three collections it came from.
  const those = (collection: string, kind: MenuDocument["kind"]) =>
    cloud.database.query({ collection }).map(({ path, fields }) => ({
      path,
      kind,
      id: path.split("/").at(-1)!,
      fields: fields as object as Fields,
    }));
  // A view may lack both fields, and the defaults stand in then. A view that does not exist at all
  // throws here.
  const { systemType = "", m2RequiredLevels = [] } = cloud.database.get(view)!.fields;
  return viewMenuOf(
    [
      ...those(menu, "menu"),
      ...those(`${menu}/menustate/m2QuickItems`, "quickItem"),
      ...those(`${menu}/menustate/m2QuickCustomizations`, "quickGroup"),
    ],
    { viewId, systemType: String(systemType), requiredLevels: m2RequiredLevels as string[] },
  );
}

test.each(["main", "bar", "table", "catering", "kiosk", "garden"])(
  "a meal for four from the menu %s costs the same at the till and at the platform",
  async (viewId) => {
    // The same view feeds both sides: the payload that the platform sells from and the records
    // that the till sells from. A difference in price can therefore only come from how the two
    // sides reckon, not from different menus.
    const view = readView(viewId);
    const { payload } = buildUberMenuPayloadFromViewState(view);
    await call("uberUploadMenu", { storeId: viewId, menuPayload: payload });
    const { menu } = await call("uberGetMenu", { storeId: viewId });
    // What the store gives back is compared with what was uploaded. If storing lost or changed
    // something that the sync looks at, each later sync would find changes again.
    expect(buildUberMenuSyncPlan({ currentMenu: menu, desiredMenu: payload }).hasChanges).toBe(false);

    const { items, groups, menu: cards } = view;
    // A view with quick items is sold from them as they are. One that has only cards gets its
    // records derived from those cards, so that the same till can sell both sorts.
    const records =
      items.length > 0 ? { items: [...items], customizations: [...groups] } : quickRecordsOf(cards);
    // The fixed seed makes each run order the same meal, so a failure can be repeated.
    const [till, random] = [new Till(records), createRandom(4)];
    const meal: Sold[] = [];
    // Dishes that were left incomplete are dropped and another is ordered instead. One round may
    // bring several dishes at once, so the meal can end with more than four.
    while (meal.length < 4) {
      const sold = [orderSomething(till, random, view.requiredLevels ?? [])].flat();
      meal.push(...sold.filter(({ isComplete }) => isComplete));
    }
    // Each line is translated into the ids of the payload and ordered once, so the sum of the unit
    // prices is the price of the whole meal.
    const lines = meal.map(({ line }) => ({ ...orderThere(payload, line), quantity: 1 }));
    const body = JSON.stringify({ storeId: viewId, lines });
    const placed = await (await fetch(`${cloud.address}/platforms/order`, { method: "POST", body })).json();
    const price = meal.reduce((sum, { line }) => sum + line.unitPrice, 0);
    // The subtotal is a sum of fractions and may be off by a tiny rounding error, so it is
    // compared loosely. The cents have to match exactly.
    expect(placed).toMatchObject({ subtotal: expect.closeTo(price, 5), cents: Math.round(price * 100) });
  },
);

test("a store belongs to the branch that used it first, and keeps its menu when a broken one comes", async () => {
  const { payload } = buildUberMenuPayloadFromViewState(readView("bar"));
  await call("uberUploadMenu", { storeId: "ours", menuPayload: payload });
  // Both reading and uploading have to fail in this same shape for a branch that did not use the
  // store first.
  const refused = { details: { status: 403, requestId: expect.stringMatching(/^req_/) } };
  await expect(call("uberGetMenu", { storeId: "ours" }, ["OTHER"])).rejects.toMatchObject(refused);
  await expect(
    call("uberUploadMenu", { storeId: "ours", menuPayload: payload }, ["OTHER"]),
  ).rejects.toMatchObject(refused);
  // Without its first modifier group the menu still has something that points to that group, and
  // the upload is refused for this dangling reference.
  const broken = { ...payload, modifier_groups: payload.modifier_groups.slice(1) };
  await expect(call("uberUploadMenu", { storeId: "ours", menuPayload: broken })).rejects.toThrow("refers to");

  // The id travels beside the item's payload, not in it, so it is taken out first.
  const { id, ...item } = payload.items[0]!;
  const price_info = { price: 1 };
  await call("uberUpdateMenuItem", { storeId: "ours", itemId: id, itemPayload: { ...item, price_info } });
  const { menu } = await call("uberGetMenu", { storeId: "ours" });
  // One comparison proves two things: the broken upload has left the stored menu alone, and the
  // update has changed the price of the first item and nothing else, neither its id nor its place.
  expect(menu).toEqual({
    ...payload,
    items: [{ ...payload.items[0]!, price_info }, ...payload.items.slice(1)],
  });
});

test("the restaurant's own menu says where a dish of the platform is made", async () => {
  const { payload } = buildUberMenuPayloadFromViewState(readView("main"));
  await call("uberUploadMenu", { storeId: "stations", menuPayload: payload });
  const { id } = payload.items.find((item) => titleOf(item) === "French Fries")!;
  // The key marks the order. Both requests below carry it, and the second has to get the number of
  // the first instead of making another order.
  const key = "f".repeat(32);
  const body = JSON.stringify({ storeId: "stations", lines: [{ id, quantity: 1 }], key });
  const send = () => fetch(`${cloud.address}/platforms/order`, { method: "POST", body });
  const { number } = (await (await send()).json()) as { number: string };
  // the platform may say it twice
  expect(await (await send()).json()).toMatchObject({ number });
  // The answer holds only the number that guests see, so the stored order is looked up by that.
  const orders = cloud.database.query({ collection: `branches/${BRANCH}/orders` });
  const { fields } = orders.find((order) => order.fields.displayNumber === number)!;
  expect(fields.items).toMatchObject([{ extraPrinterRoutes: ["fryer"] }]);
  // a counter that is offline may be giving out its next number itself
  expect(fields.displaySlot).toBe("other");
  // the guest has paid there: no fee is added for it, no card reader or drawer has it, and the kitchen's ticket asks for none
  const { total, paidAt } = fields;
  // The service first places the order as awaiting payment and records the money in a second step.
  // The equal times show that the kitchen gets it with that payment, not before. The amount paid
  // equals the total, yet nothing of it counts as paid by card here.
  expect(fields).toMatchObject({
    sentToKitchenAt: paidAt,
    paymentStatus: "paid",
    serviceFeesTotal: 0,
    amountPaid: total,
    cardPaid: 0,
  });
});

test("a guest who asks for no portion or for a hundred is refused, not served one", async () => {
  const { payload } = buildUberMenuPayloadFromViewState(readView("bar"));
  await call("uberUploadMenu", { storeId: "counted", menuPayload: payload });
  // These are the nearest counts outside the range on either side: 0 is one below the least, 100
  // one above the most.
  for (const quantity of [0, 100]) {
    const body = JSON.stringify({ storeId: "counted", lines: [{ id: payload.items[0]!.id, quantity }] });
    const answer = await fetch(`${cloud.address}/platforms/order`, { method: "POST", body });
    expect(await answer.json()).toEqual({ error: expect.stringContaining("between 1 and 99") });
  }
});

test("a kiosk replaces no menu, changes nothing that is sold elsewhere, and reaches neither money nor staff", async () => {
  // The caller keeps the right branch and differs only by the kiosk claim, so the refusals below
  // come from being a kiosk and not from a foreign branch.
  const asKiosk = <Name extends FunctionName>(name: Name, data: Partial<RequestOf<Name>>) =>
    call(name, data, [BRANCH], { kiosk: true });
  await expect(asKiosk("cloneViewMenu", { sourceViewId: "bar", targetViewId: "main" })).rejects.toThrow(
    "not at a kiosk",
  );
  // Even for the view named kiosk no link is made. The message differs from the others here.
  await expect(asKiosk("generateOnlineOrderToken", { viewId: "kiosk" })).rejects.toThrow("A kiosk may not");
  // The data is empty, so the refusal has to come before anything complains about missing fields.
  for (const name of ["deleteOrderByPin", "createPayout", "upsertEmployee"] as const) {
    await expect(asKiosk(name, {})).rejects.toThrow("not at a kiosk");
  }
});

test("a menu that was deleted meanwhile takes the place of none", async () => {
  const menu = `branches/${BRANCH}/views/bar/menu/menustate`;
  // Kept to show that the failed copy has not touched the target, neither emptied it nor written
  // half of it.
  const before = cloud.database.get(menu);
  const gone = { sourceViewId: "gone", targetViewId: "bar" };
  await expect(call("cloneViewMenu", gone)).rejects.toThrow("This menu is gone");
  expect(cloud.database.get(menu)).toEqual(before);
});

test("OrderOut learns our ids by the names of dishes, with the key that it was given once", async () => {
  const branchCode = BRANCH;
  // The same request is sent before and after the key is stored. It fails first and goes through
  // later, so the stored key is what makes the difference, and these steps cannot be swapped.
  await expect(call("orderOutListMenus", { branchCode, apiKey: "" })).rejects.toThrow("no API key yet");
  await call("setOrderOutApiKeySecure", { branchCode, apiKey: "a-long-enough-key" });
  expect(await call("getOrderOutSetupStatus", { branchCode })).toMatchObject({ apiKeyConfigured: true });
  await call("orderOutListMenus", { branchCode, apiKey: "" });
  // The sync needs to know which OrderOut menu to match with which view. These settings stay for
  // the tests that follow, and the platforms' service also reads thirdPartyViewId to find the
  // kitchen's routes.
  await cloud.database.transaction((transaction) =>
    transaction.merge(`branches/${BRANCH}/settings/config`, {
      orderOutMenuId: "oo_all_day",
      thirdPartyViewId: "kiosk",
    }),
  );
  const synced = await call("orderOutSyncMenuIds", { branchCode, apiKey: "", dryRun: false });
  const {
    totalOrderOutItems: all,
    matchedCount: matched,
    unmatchedCount: left,
  } = synced as Record<string, number>;
  // Every item is either matched or left over, none is counted twice or lost. Some have to be left
  // over, so the demo also covers dishes that have no partner.
  expect(matched! + left!).toBe(all);
  expect(left).toBeGreaterThan(0);
  // A second run finds its own work done: what matched before now counts as unchanged, and nothing
  // is written anew.
  const again = await call("orderOutSyncMenuIds", { branchCode, apiKey: "", dryRun: false });
  expect(again).toMatchObject({ updatedCount: 0, unchangedCount: matched });
});

test("a view has one link until it is rotated, and a domain leads to one restaurant", async () => {
  const view = { branchCode: BRANCH, viewId: "kiosk" };
  const { token } = await call("generateOnlineOrderToken", { ...view, rotate: false });
  expect(token).toMatch(/^\w{32}$/);
  // The token is told only when it is made. Asking again without rotating gives no token back,
  // just the word that one exists.
  expect(await call("generateOnlineOrderToken", { ...view, rotate: false })).toEqual({ alreadyExists: true });
  await expect(call("generateOnlineOrderToken", { ...view, viewId: "gone" })).rejects.toThrow("was deleted");
  expect((await call("generateOnlineOrderToken", { ...view, rotate: true })).token).not.toBe(token);
  // Making the link adds to the view's document and keeps the fields that were there, such as its
  // name.
  const stored = cloud.database.get(`branches/${BRANCH}/views/kiosk`)!.fields;
  expect(stored).toMatchObject({ name: "Kiosk and online", onlineOrder: { enabled: true } });

  // The host is given with capitals here and in small letters by the other restaurant below. Both
  // have to count as one domain, or two restaurants could claim it.
  await call("setOnlineDomainMapping", { ...view, host: "Menu.Example.com" });
  const other = { branchCode: "OTHER", viewId: "main", host: "menu.example.com" };
  await expect(call("setOnlineDomainMapping", other, ["OTHER"])).rejects.toThrow(
    "belongs to another restaurant",
  );
  // a menu's domain has the menu, and nothing of the system that somebody could sign in to
  const openAs = (host: string, path: string) =>
    new Promise((resolve, reject) => {
      // The request goes to the local address but names another host in its header, as if that
      // domain led here. Node's own client is used because it lets the header be set.
      get(cloud.address + path, { headers: { host } }, async (answer) => resolve(await text(answer))).on(
        "error",
        reject,
      );
    });
  // Three cases: a mapped domain shows the menu at its root, the same domain refuses the system's
  // other pages, and a domain that nobody has mapped is not answered at all.
  expect(await openAs("menu.example.com", "/")).toContain("<title>Order online</title>");
  expect(await openAs("menu.example.com", "/reports.html")).toContain("Nothing is served");
  expect(await openAs("other.example.com", "/")).toContain("does not answer as");
  // the photos of its dishes can be seen there, and no list of them
  const photo = "/v0/b/corvanta/o/dish.jpg";
  // With alt=media the request gets as far as looking for the picture, which does not exist here.
  // Without it the same path is not served.
  expect(await openAs("menu.example.com", `${photo}?alt=media`)).toContain("no such picture");
  expect(await openAs("menu.example.com", photo)).toContain("Nothing is served");
  // a counter that is opened by its name in the network stays one
  await call("setOnlineDomainMapping", { ...view, host: "counter-pc" });
  expect(await openAs("counter-pc", "/")).not.toContain("<title>Order online</title>");
});

/**
 * Pads a small number to the 32 characters of an order's key, so that tests can name orders as 1,
 * 2 or 13.
 */
const keyText = (key: number) => String(key).padStart(32, "0");

/** The kiosk's menu by a link of its own, open at any hour. */
async function openOnlineShop(viewId = "kiosk") {
  // Rotating is needed to get a token every time: without it, a view that already has a link
  // answers only that one exists.
  const { token } = await call("generateOnlineOrderToken", {
    branchCode: BRANCH,
    viewId,
    rotate: true,
  });
  const link = new URLSearchParams({ branch: BRANCH, viewId, token: String(token) });
  // Gives all days of the week the same hours, so the outcome does not depend on the day on which
  // the tests run.
  const setHours = async (closed: boolean) => {
    const hours = { closed, enabled: !closed, start: "", end: "" };
    const weeklySchedule = Object.fromEntries(WEEK_DAYS.map((day) => [day, hours]));
    await cloud.database.transaction((transaction) =>
      transaction.merge(`branches/${BRANCH}/views/${viewId}`, {
        onlineOrder: { enabled: true, weeklySchedule },
      }),
    );
  };
  await setHours(false);
  /** Sent again, an order has the same key. Each page sends the sum that it has told its guest. */
  const send = async (key: number, lines: object[], more = {}): Promise<Record<string, unknown>> => {
    // Extra fields come last and so can replace the usual ones. Tests use them for the sum that
    // the guest was told and for the keys of orders that this one replaces.
    const body = JSON.stringify({ name: "Sofia", key: keyText(key), lines, ...more });
    const answer = await fetch(`${cloud.address}/online-order/order?${link}`, { method: "POST", body });
    return (await answer.json()) as Record<string, unknown>;
  };
  return {
    setHours,
    send,
    order: (key: number, ...lines: object[]) => send(key, lines),
    // Fetches the menu anew at each call, so a test sees what it has just written. Besides the
    // platform's fields it has `usual`, the ids of options that are on a dish from the start.
    async readMenu(): Promise<UberMenuPayload & { usual: string[] }> {
      const answer = await fetch(`${cloud.address}/online-order/menu?${link}`);
      return ((await answer.json()) as { menu: UberMenuPayload & { usual: string[] } }).menu;
    },
  };
}

test("guests read what the restaurant has just changed", async () => {
  const { readMenu } = await openOnlineShop();
  const titles = async () => (await readMenu()).items.map(titleOf);
  // Replaces the text wherever it stands in the view's menu documents, not just in titles. The
  // last step of the test undoes it. If an expectation fails before that, later tests that look
  // for French Fries fail too.
  const change = (from: string, to: string) =>
    cloud.database.transaction((transaction) => {
      const collection = `branches/${BRANCH}/views/kiosk/menu`;
      for (const { path, fields } of transaction.query({ collection })) {
        transaction.set(path, JSON.parse(JSON.stringify(fields).replaceAll(from, to)));
      }
    });
  expect(await titles()).toContain("French Fries");
  await change("French Fries", "Frites");
  expect(await titles()).toContain("Frites");
  await change("Frites", "French Fries");
});

test("a guest whose menu is older than the restaurant's gets the sauce that he chose, or hears that it is gone", async () => {
  const place = { branch: BRANCH, viewId: "kiosk" };
  // Reads the menu afresh each time, while the guest's choice below is fixed once. That is how an
  // old page meets a newer menu.
  const read = () => readChannelMenu(cloud.database, place, { isAsAtTill: true }).payload;
  // Several dishes can have a group called Garlic mayo, so only one that belongs to this dish
  // counts. The ids are those of the menu passed in, and may mean something else in a later one.
  const chooseMayo = ({ items, modifier_groups }: UberMenuPayload) => {
    const { id, modifier_group_ids: groups } = items.find((item) => titleOf(item) === "Fish and Chips")!;
    const mayo = modifier_groups.find(
      (group) => titleOf(group) === "Garlic mayo" && groups!.ids.includes(group.id),
    )!;
    return { id, quantity: 1, options: { [mayo.id]: { [mayo.modifier_options[0]!.id]: 1 } } };
  };
  const fish = chooseMayo(read());
  const order = () => readPlatformOrder(read(), [fish], { channel: "online", knownOf: () => undefined });
  // Uploaded before the cards change, so the platform's store goes on selling the older menu.
  const { payload } = readChannelMenu(cloud.database, place);
  await call("uberUploadMenu", { storeId: "older", menuPayload: payload });

  const path = `branches/${BRANCH}/views/kiosk/menu/sub__sub_fish_and_chips_options`;
  const { cards } = cloud.database.get(path)!.fields as { cards: Fields[] };
  const setCards = (left: Fields[]) =>
    cloud.database.transaction((transaction) => {
      transaction.merge(path, { cards: left });
      transaction.merge(`branches/${BRANCH}/settings/config`, { thirdPartyViewId: "kiosk" });
    });
  // Removing the first card moves the sauce to another place. The guest's old choice still has to
  // find the sauce itself, and not whatever now stands where it was.
  await setCards(cards.slice(1));
  expect(order().items).toMatchObject([{ path: [{ label: "Garlic mayo (Light)" }] }]);
  // a platform's guest has ordered from what was uploaded, and the kitchen reads its own words for that
  const body = JSON.stringify({ storeId: "older", lines: [chooseMayo(payload)] });
  const answer = await fetch(`${cloud.address}/platforms/order`, { method: "POST", body });
  const { number } = (await answer.json()) as { number: string };
  const orders = cloud.database.query({ collection: `branches/${BRANCH}/orders` });
  const { fields } = orders.find(({ fields: { displayNumber } }) => displayNumber === number)!;
  // The first step of the path may be anything, but there have to be exactly two. The second
  // carries the kitchen's wording, found in the restaurant's current menu although the order came
  // from the uploaded one.
  expect(fields.items).toMatchObject([{ path: [{}, { printToKitchen: "Garlic mayo Light" }] }]);

  // The second card is the sauce itself. With it gone the order must fail rather than take a
  // neighbour. The cards are put back afterwards.
  await setCards(cards.slice(2));
  expect(order).toThrow("not on the menu any more");
  await setCards(cards);
});

test("a menu from before menus had types is sold as its branch says: at today's prices, not at those of older cards", async () => {
  // The type m2 stands on the branch and is missing on the view. The document holds an older card
  // that sells cola for 1, while the quick item sells it for 2, so the price shows which of them
  // was used.
  const menu = "branches/OLD/views/main/menu/menustate";
  const cola = { id: "cola", title: "Cola" };
  const older = { kioskSubmenus: { drinks: { cards: [{ ...cola, price: 1 }] } } };
  const documents = {
    "branches/OLD": { systemType: "m2" },
    "branches/OLD/views/main": { name: "Counter" },
    [menu]: { kioskMenuData: { categories: [{ id: "drinks", submenuId: "drinks" }] }, ...older },
    [`${menu}/m2QuickItems/drinks`]: { level: "category", name: "Drinks" },
    [`${menu}/m2QuickItems/lunch`]: { level: "category", name: "Lunch" },
    [`${menu}/m2QuickItems/cola`]: { ...cola, level: "level1", parentIds: ["drinks", "lunch"], price: 2 },
    [`${menu}/m2QuickCustomizations/cus_side`]: {
      ...{ level: "level2", parentIds: ["lunch"], title: "Side" },
      ...{ options: [{ label: "Fries" }], rules: { minNumber: 1 } },
    },
  };
  await cloud.database.transaction((transaction) => {
    for (const [path, fields] of Object.entries(documents)) transaction.set(path, toChanges(fields));
  });
  const place = { branch: "OLD", viewId: "main" };
  const { payload } = readChannelMenu(cloud.database, place);
  // Cola costs 2, which makes 200 cents, and is listed once although it has two categories. The 0
  // is the option Fries, which has no price.
  expect(payload.items.map(({ price_info }) => price_info.price)).toEqual([200, 0]);
  // a platform takes a dish once, the restaurant's own guests find it in each of its categories, with what belongs there
  const { payload: own, known } = readChannelMenu(cloud.database, place, { isAsAtTill: true });
  // Each row is a category's title, the restaurant's ids of its dishes and the number of groups
  // that its first dish asks for. Cola has one group under Lunch and none under Drinks, so it must
  // stand there as two items with different ids.
  const dishes = own.categories.map(({ title, entities }) => [
    title.translations.en_us,
    ...entities.map(({ id }) => known.get(id)?.id),
    own.items.find(({ id }) => id === entities[0]!.id)!.modifier_group_ids?.ids.length,
  ]);
  expect(dishes).toEqual([
    ["Drinks", "cola", undefined],
    ["Lunch", "cola", 1],
  ]);
});

test("an online order tells each station what to make, is made once, and one guest cannot bury the kitchen", async () => {
  const { readMenu, order, send, setHours } = await openOnlineShop();
  const { items, modifier_groups, usual } = await readMenu();
  const { id, modifier_group_ids } = items.find((item) => titleOf(item) === "Cheeseburger")!;
  // Finds a group by its title among those of the burger and picks one option once. Places count
  // from zero, so place 1 of Doneness is Medium.
  const choose = (title: string, place: number) => {
    const group = modifier_groups.find(
      (each) => titleOf(each) === title && modifier_group_ids!.ids.includes(each.id),
    )!;
    return { [group.id]: { [group.modifier_options[place]!.id]: 1 } };
  };
  // all that is on a burger from the start, but for the onion
  const toppings = modifier_groups.find((each) => titleOf(each) === "Cheeseburger Customizations")!;
  // Other dishes may have an onion too. An option's id begins with that of its dish, which tells
  // them apart.
  const onion = items.find((item) => titleOf(item) === "Onion" && item.id.startsWith(id))!;
  const left = toppings.modifier_options.filter(
    (option) => usual.includes(option.id) && option.id !== onion.id,
  );
  const kept = { [toppings.id]: Object.fromEntries(left.map((option) => [option.id, 1])) };
  const burger = {
    id,
    quantity: 1,
    options: { ...choose("Doneness", 1), ...choose("Extra bacon", 2), ...kept },
  };
  const fries = { id: items.find((item) => titleOf(item) === "French Fries")!.id, quantity: 1 };
  // a price has gone up since the page was opened
  expect(await send(1, [fries], { cents: 350 })).toEqual({
    error: expect.stringContaining("this costs $3.95 now"),
  });
  // Of the 1845 cents, 395 are the fries, as the loop further down shows, which leaves 1450 for
  // the burger with its choices.
  const placed = await order(1, burger, fries);
  // as the till will say, with the fee for online orders
  expect(placed).toMatchObject({ cents: 1845, cash: 1993, card: 2043 });
  const orders = cloud.database.query({ collection: `branches/${BRANCH}/orders` });
  const { fields } = orders.find((each) => each.fields.displayNumber === placed.number)!;
  expect(fields.isVisibleToKitchen).toBe(true);
  // What was chosen comes first, then the toppings that stayed. The onion was only left out of the
  // options, and the kitchen has to read that as a word of its own.
  const chosen = [
    "Cheeseburger",
    "Medium",
    "Extra bacon (Extra)",
    "Lettuce",
    "Tomato",
    "Pickles",
    "House sauce",
    "No onion",
  ].map((label) => ({ label }));
  expect(fields.items).toMatchObject([
    { name: "Cheeseburger", path: chosen },
    { name: "French Fries", extraPrinterRoutes: ["fryer"] },
  ]);
  const [doneness] = Object.keys(choose("Doneness", 1));
  for (const [counts, error] of [
    [{}, "check what you chose"],
    [{ gone: 1 }, "not on the menu any more"],
  ] as const) {
    // Refused orders leave nothing behind under their key: 12 is used for both of these, and again
    // below for an order that is refused for another reason.
    const odd = { ...burger, options: { [doneness!]: counts } };
    expect(await order(12, odd)).toEqual({ error: expect.stringContaining(error) });
  }
  const many = { ...fries, quantity: 99 };
  // Two lines of 99 make 198 portions. The refusal leaves key 2 free for the order that follows.
  expect(await order(2, many, many)).toEqual({ error: expect.stringContaining("call the restaurant") });
  // what the guest had sent before he changed it arrives only now
  const changed = await send(2, [fries], { before: [keyText(13)] });
  // Key 13 was named as replaced before it ever arrived. When it does, it gets the answer of the
  // order that took its place, and no burger is made.
  expect(await order(13, burger)).toEqual(changed);
  // one that has arrived in the same moment stays an order of its own
  await noteReplaced(
    cloud.database,
    { branch: BRANCH, channel: "online" },
    { before: [keyText(1)] },
    keyText(2),
  );
  expect(await order(1, burger, fries)).toEqual(placed);
  // all guests in the restaurant's Wi-Fi can have one address
  for (let key = 20; key < 58; key++) expect(await order(key, fries)).toMatchObject({ cents: 395 });
  // The loop has made 38 orders, which with those of keys 1 and 2 makes 40. The next one is
  // refused.
  expect(await order(58, fries)).toEqual({ error: expect.stringContaining("Many orders") });
  await setHours(true);
  expect(await order(12, fries)).toEqual({ error: expect.stringContaining("takes no orders now") });
  // made while it was open, and sent again as its answer was lost
  expect(await order(1, burger, fries)).toEqual(placed);
  // nobody cooks it any more
  await call("setNoShow", { orderId: `online_${keyText(1)}` as CloudOrderId });
  // The order's id is built from its key, so sending key 1 again finds the cancelled order. The
  // guest must hear of that and not get the earlier success once more.
  const cancelled = `The restaurant has cancelled order #${placed.number}.`;
  expect(await order(1, burger, fries)).toEqual({ error: expect.stringContaining(cancelled) });
});

test.each([
  ["an option", "outOfStockByItem", ["Medium"], "Medium"],
  [
    "all of which one has to be chosen",
    "outOfStockByItem",
    ["Medium rare", "Medium", "Well done"],
    "Cheeseburger",
  ],
  ["a choice, without which its dish is sold", "outOfStockByItem", ["Bread"], "Bread"],
  ["an add-on in all its measures", "outOfStockByItem", ["Extra bacon"], "Extra bacon"],
  ["what the kitchen makes it of", "prepOutOfStockByPrep", ["Cold"], "Brownie"],
  ["a whole page", "outOfStockByCategory", ["Drinks"], "Cola"],
  ["a tab of an older menu", "outOfStockBySubmenu", ["Drinks"], "Cola", "garden"],
])("online nobody can order what has run out: %s", async (_, field, labels, gone, viewId = "kiosk") => {
  // Each row names a field of the settings, the labels to mark there and the title that has to
  // vanish. Only the last row names a view of its own. No row takes its marks back, so later ones
  // start with them.
  const { readMenu } = await openOnlineShop(viewId);
  // Items that no category and no group refers to are left out, as a guest cannot reach them, and
  // so are groups without options.
  const listAll = async () => {
    const { categories, modifier_groups: groups, items } = await readMenu();
    const named = groups.filter(({ modifier_options: options }) => options.length > 0).map(titleOf);
    const listed = [
      ...categories.map(({ entities }) => entities),
      ...groups.map((group) => group.modifier_options),
    ];
    const ids = new Set(listed.flat().map(({ id }) => id));
    return [...named, ...items.filter(({ id }) => ids.has(id)).map(titleOf)];
  };
  // Checked before marking, so a title that was never on the menu cannot pass as sold out.
  expect(await listAll()).toContain(gone);
  const marks = Object.fromEntries(labels.map((label) => [label, { id: label, label, active: true }]));
  await cloud.database.transaction((transaction) =>
    transaction.merge(`branches/${BRANCH}/settings/config`, { [field]: marks }),
  );
  const left = await listAll();
  expect(left).not.toContain(gone);
  // A dish that none of the rows marks has to remain, or an empty menu would pass as well.
  expect(left).toContain("BLT");
});

test("online a choice of a quick menu is still asked for when a dish that is called like it has run out", async () => {
  const { readMenu } = await openOnlineShop("main");
  const dressing = { id: "dressing", label: "Dressing", active: true };
  await cloud.database.transaction((transaction) =>
    transaction.merge(`branches/${BRANCH}/settings/config`, { outOfStockByItem: { dressing } }),
  );
  const { modifier_groups: groups } = await readMenu();
  const asked = groups.filter((group) => titleOf(group) === "Dressing");
  // More than one group may be called Dressing. It is enough that one of them still offers its
  // four options, though a mark with the same label is active.
  expect(asked.map(({ modifier_options: options }) => options.length)).toContain(4);
});
