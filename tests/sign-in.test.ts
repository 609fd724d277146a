/*
 * Plays whole visits to the shell page in a browser against a test cloud: logging in, setting up a
 * device, switching restaurants and logging out. Tests share the cloud and browser of
 * startJourneys, but each starts with a fresh context, so its windows share one localStorage and
 * nothing carries over from the test before. Trouble is staged with cloud.switches, and an empty
 * set ends it. Results are checked in three places: on the screen, in what the device has stored
 * and in the cloud's database.
 */
import type { BrowserContext, Page } from "playwright";
import { beforeEach, expect, test } from "vitest";
import { logIn, standInForPrinting } from "./browser";
import { serveByHttps } from "./https";
import { startJourneys } from "./journeys";
import { addRestaurant } from "./local-cloud";

/**
 * Two of the tests below come in by these names: dashboard.localhost for the fresh login,
 * pos.example.com for https. The others use cloud.address as it is.
 */
const { cloud, browser, devices } = await startJourneys({
  settings: { hostedHosts: ["dashboard.localhost", "pos.example.com"] },
});
let device: BrowserContext;

// Vitest runs the returned function after the test, which closes the context with its pages. A
// context that a test opens itself is not covered by this and is pushed to devices instead.
beforeEach(async () => {
  device = await browser.newContext();
  return () => device.close();
});

/**
 * Each call opens one more window of the same device: it shares localStorage and IndexedDB with
 * the earlier ones, so a second window is signed in without a login of its own.
 */
async function openShell(): Promise<Page> {
  const page = await device.newPage();
  await page.goto(`${cloud.address}/zuriz-ivere.html`);
  return page;
}

const board = (page: Page) => page.locator("#app-root");
/**
 * The spread makes a plain object of the Storage, which can then travel from the page to the test.
 * It is a snapshot: call it again after each step that may change something.
 */
const stored = (page: Page) => page.evaluate(() => ({ ...localStorage }) as Record<string, string>);

/** The paths of all documents that the client kit keeps on the device. */
function copiedDocuments(page: Page): Promise<string> {
  // The paths come back as one JSON text, so a test can look for a restaurant's uid anywhere in
  // them with a simple toContain.
  return page.evaluate(async () => {
    const answerOf = async <Answer>(request: IDBRequest<Answer>) => {
      // The result of an IndexedDB request may be read only once it has succeeded; before that,
      // reading it throws.
      await new Promise((resolve) => {
        request.onsuccess = resolve;
      });
      return request.result;
    };
    // The name is matched by its project part, because a device can hold databases of several
    // projects; the fresh login test adds one of another project on purpose. There has to be a
    // match, so a page must have started the kit before this is called.
    const copy = (await indexedDB.databases()).find(({ name }) => name?.includes("/corvanta-local/"))!;
    // Without a version number the database opens as it is, and no upgrade starts.
    const database = await answerOf(indexedDB.open(copy.name!));
    const documents = database.transaction("remoteDocumentsV14").objectStore("remoteDocumentsV14");
    const paths = await answerOf(documents.getAllKeys());
    // A connection left open would block the deletion of the database, which the page may want at
    // the next login.
    database.close();
    return JSON.stringify(paths);
  });
}

/** Work as a screen puts it into a queue; answers under which key it waits. */
function leaveUnsent(page: Page, queue: string, payload: object, type = queue): Promise<string> {
  // The type is the queue's name unless given: "placeOrder" serves as both, while the queue
  // "panel:payments" carries tasks of type "updateOrderPayment".
  return page.evaluate(
    ([queue, type, payload]) => {
      // The task belongs to the restaurant and branch that the device has at this moment, so call
      // this only after the setup.
      const { restaurantUid: uid, restaurantBranch: branch } = localStorage;
      // The id is fixed, so a second call for the same queue replaces the first task. For
      // "panel:voids" the key is "zel:outbox:panel:voids:v1:task".
      const [key, createdAt] = [`zel:outbox:${queue}:v1:task`, new Date().toISOString()];
      const counts = { attempts: 0, refusals: 0, nextAttemptAt: 0 };
      // A browser reports a change of localStorage only to the other windows, so the page that
      // writes here would not hear of its own task without the event below.
      localStorage[key] = JSON.stringify({ id: "task", type, payload, uid, branch, createdAt, ...counts });
      // as from another window
      dispatchEvent(new StorageEvent("storage", { key, storageArea: localStorage }));
      return key;
    },
    [queue, type, payload] as const,
  );
}

/**
 * Reads the cloud's database directly and does not wait. Where a page's write may still be on its
 * way, poll it.
 */
const devicesOf = (branch: string) => cloud.database.query({ collection: `branches/${branch}/devices` });

test("a new restaurant's first day, and its second start without the Internet", async () => {
  // The time in the code keeps this branch apart from others, so the device list read below holds
  // only what this test has made.
  const second = `SECOND_${Date.now()}`;
  const restaurant = await addRestaurant(cloud.database, { branchCodes: [second] });
  const page = await openShell();
  // The wrong password comes first, to show that the form can be used again after a refusal.
  await logIn(page, { ...restaurant, password: "guessed" });
  await page.getByText("Wrong email or password").waitFor();
  await logIn(page, restaurant);

  await page.getByText("No Panel devices found").waitFor();
  await page.reload();
  const other = await openShell();
  for (const window of [page, other]) await window.getByText("No Panel devices found").waitFor();
  await page.getByLabel("Device name").fill("Front counter");
  await page.getByLabel("Branch").selectOption(second);
  // With a silent cloud the first attempt gets no answer. The setup has to say that the device
  // will come later, and the attempt must not lead to a second device once the connection is back.
  cloud.switches.set({ connection: "silent" });
  await page.getByRole("button", { name: "Create Device" }).click();
  await page.getByText("created as soon as the connection is back").waitFor();
  cloud.switches.set({});
  await page.reload();
  await page.getByLabel("Branch").selectOption(second);
  // Both clicks fall into one task of the page, before it can draw again or hear from the cloud.
  // Two clicks by Playwright would leave time between them and would not test the double tap.
  await page.getByRole("button", { name: "Create Device" }).evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  // The other window was never touched, and still has to move on from the setup to the board.
  for (const window of [page, other]) await board(window).waitFor();
  // One device and no more, in spite of the unanswered attempt, the reload and the double click.
  const [made, ...more] = devicesOf(second);
  expect(more).toEqual([]);
  const { deviceId, ...keys } = await stored(page);
  expect(made?.path).toBe(`branches/${second}/devices/${deviceId}`);
  expect(keys).toMatchObject({
    restaurantUid: restaurant.uid,
    restaurantBranch: second,
    deviceType: "register",
  });
  expect(JSON.stringify(keys)).not.toContain(restaurant.password);

  // the device's first try is still on its way, and would undo what follows: once the till has told of itself, it has arrived
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
  await expect.poll(() => devicesOf(second)[0]?.fields.runtimePagePath).toBeDefined();
  // a page that goes on would book its orders on the retired device
  await cloud.database.transaction((transaction) => transaction.merge(made!.path, { active: false }));
  await page.reload();
  await page.getByText("No Panel devices found").waitFor();
  // The time origin is set anew with each page load, so a later one proves that the page was
  // really loaded again after the setup and did not just draw the board.
  const pageStart = () => page.evaluate(() => performance.timeOrigin);
  const setupStart = await pageStart();
  await page.getByRole("button", { name: "Create Device" }).click();
  await board(page).waitFor();
  expect(await pageStart()).toBeGreaterThan(setupStart);

  cloud.switches.set({ connection: "silent" });
  await page.reload();
  // the kit by itself would take 30 seconds
  await board(page).waitFor({ timeout: 25_000 });
  // The cloud is silent, so the branch shown in the settings has to come from what the device has
  // kept.
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("button", { name: "Device Branch" }).click();
  await page.getByText(second, { exact: true }).waitFor();
});

test("a manager's two restaurants", async () => {
  const [north, south] = [await addRestaurant(cloud.database), await addRestaurant(cloud.database)];
  // Harbor exists only in this record, not as a restaurant in the cloud. Its two branches are what
  // makes the register ask for one at the end of the test.
  const managerRestaurants = [
    { uid: north.uid, name: "North", branchCodes: [north.branch] },
    { uid: south.uid, name: "South", branchCodes: [south.branch] },
    { uid: "harbor", name: "Harbor", branchCodes: ["PIER", "QUAY"] },
  ];
  // The manager has no branch of their own, neither one nor a list, so the branch has to come from
  // the restaurant that is chosen.
  const record = {
    name: "Kim",
    accountType: "manager",
    managerRestaurants,
    branchCode: null,
    branchCodes: [],
  };
  const manager = await addRestaurant(cloud.database, record);
  const page = await openShell();
  await logIn(page, manager);

  // Only the first call is refused. The second tap on South goes through, which shows that the
  // refusal left the choice open.
  cloud.switches.set({ calls: [{ name: "setManagerSessionScope", refuse: "Not now", times: 1 }] });
  await page.getByRole("button", { name: "South" }).click();
  await page.getByText("Could not lock session to this restaurant. Try again.").waitFor();
  await page.getByRole("button", { name: "OK", exact: true }).click();
  await page.getByRole("button", { name: "South" }).click();
  await page.getByRole("button", { name: "Create Device" }).click();
  await board(page).waitFor();
  const { deviceId } = await stored(page);

  // Choosing the restaurant that the device already works for must lead back to the board even
  // without the cloud, with the same device and branch.
  cloud.switches.set({ connection: "silent" });
  await page.getByRole("button", { name: "Switch Restaurant" }).click();
  await page.getByRole("button", { name: "South" }).click();
  await board(page).waitFor();
  cloud.switches.set({});
  expect(await stored(page)).toMatchObject({ deviceId, restaurantBranch: south.branch });

  // the cloud answers, and the restaurant's computer, from which the pages come, is off
  await page.route("**/zuriz-ivere.html*", (route) => route.fulfill({ status: 502 }));
  // Only the shell page answers 502. The move to North needs that page, so it has to stop with a
  // message and leave a way back to South.
  await page.getByRole("button", { name: "Switch Restaurant" }).click();
  await page.getByRole("button", { name: "North" }).click();
  await page.getByText("This page cannot be loaded now").waitFor();
  await page.unroute("**/zuriz-ivere.html*");
  await page.getByRole("button", { name: "← Back" }).click();
  await board(page).waitFor();

  // a wrong tap changes nothing until the device is set up there, and neither does a power cut
  const goNorth = async (window = page) => {
    // Ends at North's setup with no device created there, which is the state that the steps below
    // break off: once with Back, once with a reload while the cloud is silent.
    await window.getByRole("button", { name: "Switch Restaurant" }).click();
    await window.getByRole("button", { name: "North" }).click();
    await window.getByText("No Panel devices found").waitFor();
  };
  await goNorth();
  await page.getByRole("button", { name: "← Back" }).click();
  await board(page).waitFor();
  await goNorth();
  cloud.switches.set({ connection: "silent" });
  await page.reload();
  await board(page).waitFor();
  cloud.switches.set({});
  // All three must still be South's. A new device id, or a branch that does not fit the selected
  // restaurant, would mean that the tap alone had changed the device.
  const { restaurantBranch, managerSelectedRestaurantUid, ...kept } = await stored(page);
  expect([kept.deviceId, restaurantBranch, managerSelectedRestaurantUid]).toEqual([
    deviceId,
    south.branch,
    south.uid,
  ]);

  // a window that is left at the setup holds up what another one sells, and nothing of that stays behind without a word
  const other = await openShell();
  await goNorth(other);
  const cartItems = [{ name: "Soup", quantity: 1, basePrice: 10, totalPrice: 10 }];
  // The device still belongs to South while the other window stands at North's setup, so this
  // order is marked as South's and has to arrive there.
  await leaveUnsent(page, "placeOrder", { clientOrderId: "loc_soup", cartItems });
  await other.getByRole("button", { name: "Create Device" }).click();
  await other.getByText("1 unsent order").waitFor();
  await other.close();
  // Exactly one order: it is neither lost with the closed window nor sent twice.
  await expect
    .poll(() => cloud.database.query({ collection: `branches/${south.branch}/orders` }))
    .toHaveLength(1);

  // This refusal has no limit of times, so the change cannot leave and the switch has to be
  // confirmed, once before leaving South and once more before the device is made.
  cloud.switches.set({ calls: [{ name: "setNoShow", refuse: "Busy", code: "unavailable" }] });
  await leaveUnsent(page, "panel:voids", { orderId: "nowhere" }, "voidOrder");
  await page.getByRole("button", { name: "Switch Restaurant" }).click();
  await page.getByRole("button", { name: "North" }).click();
  await page.getByText("1 unsent change").waitFor();
  await page.getByRole("button", { name: "Switch anyway" }).click();
  await page.getByRole("button", { name: "Create Device" }).click();
  await page.getByRole("button", { name: "Set up anyway" }).click();
  await board(page).waitFor();
  const [made] = devicesOf(north.branch);
  const now = await stored(page);
  // The device id, the branch and the selected restaurant have to change together; here they are
  // compared with the one device found in North's branch.
  expect(made?.path).toBe(`branches/${north.branch}/devices/${now.deviceId}`);
  expect([now.restaurantBranch, now.managerSelectedRestaurantUid]).toEqual([north.branch, north.uid]);

  // whoever passes the till cannot sign it out
  await page.getByRole("button", { name: "Switch Restaurant" }).click();
  await page.getByRole("button", { name: "Logout" }).click();
  await page.getByLabel("Enter admin PIN to logout:").waitFor();

  // and no guest makes the menu that he orders at a counter of the other restaurant
  await page.evaluate(() => localStorage.setItem("ps:menuForGuests", "1"));
  await page.goto(`${cloud.address}/new-panel.html`);
  // count does not wait. Without this line it could find no button simply because the page was not
  // built yet.
  await page.locator("#settingsIcon").waitFor();
  expect(await page.getByRole("button", { name: "Switch Restaurant" }).count()).toBe(0);

  // a computer that is no device asks for a branch, too; until then it works for the former restaurant
  const computer = await browser.newContext();
  devices.push(computer);
  const register = await computer.newPage();
  await register.goto(`${cloud.address}/register.html`);
  await logIn(register, manager);
  await register.getByRole("button", { name: "North" }).click();
  await register.getByRole("button", { name: "Switch Restaurant" }).click();
  await register.getByRole("button", { name: "Harbor" }).click();
  // North has one branch and opened without this question; Harbor has two, so one must be chosen.
  // Going back before that leaves the register with North.
  await register.getByRole("button", { name: "QUAY" }).waitFor();
  expect(await register.getByRole("button", { name: "Logout" }).count()).toBe(0);
  await register.getByRole("button", { name: "← Back" }).click();
  await register.getByRole("button", { name: "New Order" }).waitFor();
  expect((await stored(register)).restaurantBranch).toBe(north.branch);
});

test("a full device does not call that a missing connection", async () => {
  const restaurant = await addRestaurant(cloud.database);
  const page = await openShell();
  await page.evaluate(() => {
    // Fills the storage to the last character. A size that fits is tried again under a new key,
    // one that does not is halved: 4,000,000, 2,000,000 and so on down to 1, and then 0 ends the
    // loop.
    for (let size = 4_000_000; size > 0; ) {
      try {
        localStorage.setItem(`zel:outbox:unsent:${localStorage.length}`, "x".repeat(size));
      } catch {
        size = Math.floor(size / 2);
      }
    }
  });
  await logIn(page, restaurant);
  await page.getByText("This device's storage is full.").waitFor();
});

test("a logout tells of what must still reach the cloud, and leaves nothing else", async () => {
  const restaurant = await addRestaurant(cloud.database);
  const page = await openShell();
  await logIn(page, restaurant);
  await page.getByRole("button", { name: "Create Device" }).click();
  await board(page).waitFor();
  const other = await openShell();
  await board(other).waitFor();
  // Keys that a logout must remove. Their content plays no part, as only the names are looked for
  // afterwards, so "{}" will do for each.
  const secrets = [
    ...["ps:v2:localPin:v1:binding", "zel:employeeSession:v1:branch", "kioskExitPassword"],
    // credentials for test payments, and the guest of an order that was left open
    ...["ps:cardpointTestMerchantId", "register:editing:v1:branch"],
  ];
  await page.evaluate((keys) => {
    for (const key of keys) localStorage[key] = "{}";
  }, secrets);
  const noCash = { name: "updateOrderPayment", refuse: "Busy", code: "unavailable" } as const;
  // Both calls are refused, so that an order and a cash payment are still waiting when the logout
  // begins.
  cloud.switches.set({ calls: [noCash, { name: "placeOrder", refuse: "Not now" }] });
  const cartItems = [{ name: "Soup", quantity: 1, basePrice: 10, totalPrice: 10 }];
  await leaveUnsent(page, "placeOrder", { clientOrderId: "loc_1", cartItems });
  const paymentDetails = { paymentId: "cash_1", applyAmount: 13.2 };
  const cash = { orderId: "nowhere", paymentType: "cash", paymentDetails };
  // The key is kept, because this payment has to be found under it after the logout.
  const unsent = await leaveUnsent(page, "panel:payments", cash, "updateOrderPayment");

  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("button", { name: "Logout" }).click();
  await page.getByRole("button", { name: "Logout" }).click();
  await page.getByLabel("Enter admin PIN to logout:").fill("9999");
  await page.keyboard.press("Enter");
  await page.getByText("This PIN is not authorized to logout.").waitFor();
  await page.getByLabel("Enter admin PIN to logout:").fill(restaurant.bossPin);
  await page.keyboard.press("Enter");
  const waits = page.getByRole("list", { name: "Unsent work" });
  await waits.getByText("$10.80").waitFor();
  // The order's 10 is shown as $10.80, the payment's 13.2 as $13.20. The count and the sum stand
  // in separate pieces of text, hence the loose space between them.
  expect(await waits.innerText()).toMatch(/1 unsent order\s+\$10.80\s+1 unsent cash payment\s+\$13.20/);
  // From here on the order may leave while the cash still may not. So Wait brings the orders down
  // to 0, and the payment remains for "Log out anyway".
  cloud.switches.set({ calls: [noCash] });
  await page.getByRole("button", { name: "Wait" }).click();
  await waits.getByText("0 unsent orders").waitFor();
  await page.getByRole("button", { name: "Log out anyway" }).click();
  // A logout in one window has to sign out the other one too.
  for (const window of [page, other]) await window.getByRole("button", { name: "Login" }).waitFor();
  await page.getByText("Still on this device: 1 unsent cash payment ($13.20).").waitFor();
  const left = Object.keys(await stored(page));
  expect(left).toContain(unsent);
  const account = ["restaurantUid", "restaurantBranch", "restaurantRecord", "deviceId", "deviceSecret"];
  // The filter leaves the names of the keys that should be gone, so a failure shows which ones
  // stayed.
  expect(left.filter((key) => [...account, ...secrets].includes(key))).toEqual([]);
  // it goes once the last window has let go of it, and where that took long, with one of the next starts
  let looks = 0;
  const copies = async () => {
    // The list is read before a reload and returned after it, so the effect of a reload shows at a
    // later look. Looks are counted only while something is left: with 5 seconds between them, the
    // page reloads at the first, the fifth, the ninth, about every 20 seconds.
    const databases = await page.evaluate(() => indexedDB.databases());
    const left = databases.filter(({ name }) => name?.startsWith("firestore/"));
    // a busy machine needs seconds for a start, and would never come to it
    if (left.length > 0 && looks++ % 4 === 0) await page.reload();
    return left;
  };
  await expect.poll(copies, { interval: 5_000 }).toEqual([]);
});

test("a register whose name a laptop has taken has it back once somebody logs out and in", async () => {
  const restaurant = await addRestaurant(cloud.database);
  const register = await device.newPage();
  await register.goto(`${cloud.address}/register.html`);
  await logIn(register, restaurant);
  const chosenBy = () => devicesOf(restaurant.branch).map(({ fields }) => fields.chosenBy);
  // The register page makes its device entry without a setup screen. The list must hold exactly
  // one name, which is remembered as its own.
  await expect.poll(chosenBy).toEqual([expect.any(String)]);
  const [own] = chosenBy();
  const { path } = devicesOf(restaurant.branch)[0]!;
  // Written straight into the cloud, in place of a laptop that takes over the entry.
  await cloud.database.transaction((transaction) => transaction.merge(path, { chosenBy: "laptop" }));
  await register.getByRole("button", { name: "Log out" }).click();
  await register.getByLabel("Enter admin PIN to logout:").fill(restaurant.bossPin);
  await register.keyboard.press("Enter");
  await logIn(register, restaurant);
  // The same name as before has to return, in the same single entry; a new name or a second device
  // would fail here.
  await expect.poll(chosenBy).toEqual([own]);
});

test("a dashboard that asks for a fresh login asks at every page load, and the next account finds nothing of the former", async () => {
  const [restaurant, next] = [await addRestaurant(cloud.database), await addRestaurant(cloud.database)];
  const page = await device.newPage();
  // Another host name is another origin for the browser, with storage of its own. At this name the
  // board comes right after the login, with no device to create.
  const address = cloud.address.replace("localhost", "dashboard.localhost");
  await page.goto(`${address}/zuriz-ivere.html`);
  await logIn(page, restaurant);
  await board(page).waitFor();
  const session = "zel:employeeSession:v1:branch";
  await page.evaluate((key) => {
    localStorage[key] = "{}";
  }, session);
  // The former restaurant's documents must be there first; otherwise finding none of them at the
  // end would prove nothing.
  await expect.poll(() => copiedDocuments(page)).toContain(restaurant.uid);
  // the device once worked for another project, and has unsent changes of that time
  await page.evaluate(
    () =>
      new Promise((resolve) => {
        // The database is new, so the upgrade step runs and puts one entry into its store. Success
        // comes only after that is complete, and the connection is closed so that it does not
        // stand in the way of a deletion.
        const opening = indexedDB.open("firestore/[DEFAULT]/another-project/main");
        opening.onupgradeneeded = () =>
          opening.result.createObjectStore("mutations", { autoIncrement: true }).add({});
        opening.onsuccess = () => resolve(opening.result.close());
      }),
  );
  // The second round opens the page without the parameter and must be asked to log in all the
  // same.
  for (const wish of ["?freshLogin=1", ""]) {
    await page.goto(`${address}/zuriz-ivere.html${wish}`);
    await logIn(page, next);
    await board(page).waitFor();
  }
  // In an array the key counts as one name and is not read as a path.
  expect(await stored(page)).not.toHaveProperty([session]);
  expect(await copiedDocuments(page)).not.toContain(restaurant.uid);
  // the screens in its frames are signed in with it
  for (const name of ["Settings", "Reports"]) await page.getByRole("button", { name }).click();
  const reports = page.frameLocator("iframe[src*=reports]");
  // The PIN is that of the next restaurant, so the frame opens only if it works for the new
  // account.
  await reports.getByPlaceholder("PIN").fill(next.bossPin);
  await reports.getByRole("button", { name: "Unlock" }).click();
  await reports.getByRole("button", { name: "Run Reports" }).waitFor();

  // a counter behind the same name is set up as one
  await page.goto(`${address}/zuriz-ivere.html?requireDeviceId=1`);
  await logIn(page, next);
  await page.getByText("No Panel devices found").waitFor();
});

test("a counter is set up by https, with nothing but its page's port", async () => {
  const restaurant = await addRestaurant(cloud.database);
  const proxy = await serveByHttps("pos.example.com", cloud.port);
  // The proxy leads the host name to the test server, and the browser is told to accept a
  // certificate that it cannot verify.
  const counter = await browser.newContext({ ignoreHTTPSErrors: true, proxy });
  devices.push(counter);
  await standInForPrinting(counter, () => ({ ok: true }));
  const page = await counter.newPage();
  const answered = new Set<string>();
  // Listens before the first page load, so that no answer is missed. A Set keeps the order of
  // first arrival, so the check at the end also says that the page's own origin answered first,
  // and a third origin would fail it.
  page.on("response", (response) => answered.add(new URL(response.url()).origin));
  await page.goto("https://pos.example.com/zuriz-ivere.html?requireDeviceId=1");
  await logIn(page, restaurant);
  await page.getByRole("button", { name: "Create Device" }).click();
  await board(page).waitFor();
  // this device's own print service has no certificate
  await expect.poll(() => [...answered]).toEqual(["https://pos.example.com", "http://127.0.0.1:17810"]);
});
