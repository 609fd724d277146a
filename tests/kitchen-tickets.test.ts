import type { BrowserContext } from "playwright";
import { expect, test } from "vitest";
import { SERVER_TIME } from "../local/database/types";
import { PASSWORD } from "../local/demo/accounts";
import { BRANCH, COUNTER, deviceIdIn, OWNER } from "../local/demo/restaurant";
import { type OrderRow, startOfCooking } from "../src/services/orders/rules/order-row";
import { logIn, PRINT_SERVICE, standInForPrinting } from "./browser";
import { startDemo } from "./journeys";

const { cloud, browser, devices, openCounter } = await startDemo();

/** In place of the counter's print service: which printers got a ticket, and the ones without paper. */
async function takePapers(context: BrowserContext) {
  const papers: string[] = [];
  const empty = new Set<string>();
  await standInForPrinting(context, ({ printerName, ipAddress = "" }) => {
    const printer = printerName || ipAddress;
    if (empty.has(printer)) return { success: false, error: "The printer is out of paper." };
    papers.push(printer);
    return { success: true };
  });
  return { papers, empty };
}

test("a till that was loaded anew in an outage prints once the line is back, also while its live news are late", async () => {
  const counter = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  devices.push(counter);
  const { papers } = await takePapers(counter);
  const page = await openCounter("Front counter", counter);
  const ticket = { kind: "kitchen_ticket", status: "pending", kv2PrinterId: "kitchen" };
  const targetDeviceId = deviceIdIn(BRANCH, COUNTER);
  const askFor = (name: string) =>
    cloud.database.transaction((transaction) =>
      transaction.set(`branches/${BRANCH}/printJobs/${name}`, {
        ...ticket,
        targetDeviceId,
        orderId: name,
        orderPayload: { items: [{ name, quantity: 1 }] },
        requestedAt: SERVER_TIME,
      }),
    );
  await askFor("Soup");
  await expect.poll(() => papers.length).toBe(1);
  cloud.switches.set({ connection: "closed" });
  await page.reload();
  // by its second question for tickets it has asked in vain for the printers, too
  for (let question = 0; question < 2; question++)
    await page.waitForEvent("requestfailed", (request) => /printJobs/.test(request.postData() ?? ""));
  await counter.route(/Listen\/channel/, () => {});
  // the line is still bad: the first question about the printers gets lost, with what others ask in that moment
  let lostAt = 0;
  await counter.route(/batchGet/, (route) => {
    const isForSettings = /\/settings\//.test(route.request().postData() ?? "");
    if (isForSettings) lostAt ||= Date.now();
    if (!isForSettings || Date.now() > lostAt + 500) return route.continue();
  });
  cloud.switches.set({});
  await expect.poll(() => lostAt).toBeGreaterThan(0);
  await askFor("Pie");
  await expect.poll(() => papers.length, { timeout: 45_000 }).toBe(2);
});

test("each station gets its ticket once, and the counter hears of one that did not come out", async () => {
  // it went off with a ticket in hand: nobody knows whether that came out
  const device = deviceIdIn(BRANCH, COUNTER);
  const left = { kind: "kitchen_ticket", status: "printing", claimedByDeviceId: device, kv2PrinterId: "bar" };
  // the time to cook one of these may come while the test runs
  const forLater = cloud.database
    .query({ collection: `branches/${BRANCH}/orders` })
    .filter(({ fields }) => startOfCooking(fields as OrderRow) > Date.now());
  await cloud.database.transaction((transaction) => {
    transaction.set(`branches/${BRANCH}/printJobs/left`, { ...left, orderId: "gone", orderNumber: "7" });
    for (const { path } of forLater) transaction.delete(path);
    // the till of the journey before went off, too, and its notice would stand in front
    for (const name of ["Soup", "Pie"]) transaction.delete(`branches/${BRANCH}/printJobs/${name}`);
  });
  const counter = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  const { papers, empty } = await takePapers(counter);
  const page = await openCounter("Front counter", counter);
  await page
    .getByText("Order #7: Bar has not printed its ticket. The device went off while it printed.")
    .waitFor();
  // a second window of the same till prints nothing again
  const second = await counter.newPage();
  await second.goto(`${cloud.address}/zuriz-ivere.html`);
  await second.getByRole("option").first().waitFor();
  const kitchen = await (await browser.newContext()).newPage();
  await kitchen.goto(`${cloud.address}/kitchen-app.html`);
  await logIn(kitchen, { email: OWNER.email, password: PASSWORD });
  await kitchen.getByText("This page stands in").waitFor();

  const order = page.frameLocator("#m2Frame");
  const sendToKitchen = async (...dishes: string[]) => {
    await page.getByRole("button", { name: "New Order" }).click();
    for (const dish of dishes) await order.getByRole("main").getByText(dish, { exact: true }).first().click();
    await order.getByRole("button", { name: "Kitchen" }).click();
  };
  await sendToKitchen("Cheeseburger", "Fries and soda");
  await expect.poll(() => papers.sort()).toEqual(["192.0.2.50", "192.0.2.51", "Bar"]);
  // what the demo had cooked before is not asked for again, and each ticket comes once
  await kitchen.getByText("kitchen: done").first().waitFor();
  expect(papers).toHaveLength(3);

  empty.add("192.0.2.51");
  await sendToKitchen("Sides", "Onion Rings");
  await page.getByText(/^Order #\d+: Fryer is out of paper. Put in a new roll/).waitFor();
  await kitchen.getByText("fryer: The printer is out of paper.").waitFor();
  // the other ticket of this order comes out all the same
  await expect.poll(() => papers.length).toBe(4);
  empty.clear();
  await page.getByRole("button", { name: "Print again" }).click();
  await expect.poll(() => papers.slice(4)).toEqual(["192.0.2.51"]);
  await kitchen.getByText("fryer: The printer is out of paper.").waitFor({ state: "detached" });
  expect(papers).toHaveLength(5);
  expect(cloud.database.get(`branches/${BRANCH}/printJobs/left`)?.fields.status).toBe("error");
  // a till that had begun with one tells after an outage that there was no paper
  const [printed] = cloud.database
    .query({ collection: `branches/${BRANCH}/printJobs` })
    .filter(({ fields }) => fields.status === "done" && fields.kv2PrinterId === "fryer");
  const late = { status: "error", error: "The printer is out of paper.", cameOut: true };
  await cloud.database.transaction((transaction) => transaction.merge(printed!.path, late));

  // loaded anew in the middle of a print, the counter does not know whether it came out, and says no other thing
  const isPrinting = new Promise((resolve) => counter.route(PRINT_SERVICE, resolve));
  await sendToKitchen("Cheeseburger");
  await isPrinting;
  await page.reload();
  await page.getByRole("option").first().waitFor();
  await kitchen.getByText("kitchen: printing").waitFor();
  expect(await page.getByText("was not reached").count()).toBe(0);
  expect(await kitchen.getByText("is out of paper").count()).toBe(0);
});
