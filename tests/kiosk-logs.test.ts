/*
 * Plays the owner at the settings of the kiosks, on a touch screen, while the test itself plays
 * the kiosks by posting their events to the cloud. It goes from the reason for lost guests to the
 * remedy, then to fresh entries in the log, and last to the choice of the kiosks' menu. What the
 * page shows is checked against the cloud's answers and its database.
 */
import { expect, test } from "vitest";
import { BRANCH, deviceIdIn } from "../local/demo/restaurant";
import { startDemo } from "./journeys";

const { cloud, browser, openCounter } = await startDemo();

test("the owner sees which kiosk loses guests, since when and why, and lets it take cash", async () => {
  // `tap()` fails in a context without `hasTouch`.
  const device = await browser.newContext({ viewport: { width: 1920, height: 1080 }, hasTouch: true });
  // Signs the owner in for the whole context: the panel opened next shares its storage and asks
  // for no password.
  await openCounter("Front counter", device);
  const page = await device.newPage();
  await page.goto(`${cloud.address}/new-panel.html`);
  await page.getByRole("button", { name: "Settings" }).tap();
  await page.getByRole("button", { name: "Kiosk (Local)" }).tap();

  const patio = page.getByRole("listitem").filter({ hasText: "Patio kiosk" });
  await patio.getByText(/^Lost \d+ guests since \w+/).tap();
  // every payment since then: what happened, and where it got stuck
  const stuck = page.getByRole("row").filter({ hasText: "Stuck → Auto-cash" }).first();
  await stuck.getByRole("button", { name: "Expand" }).tap();
  await page.getByText("Got stuck at “searching for reader” for 44.3s: No card reader found.").waitFor();

  const happens = (kiosk: string, event: string) =>
    fetch(`${cloud.address}/platforms/kiosk`, {
      method: "POST",
      body: JSON.stringify({ branch: BRANCH, id: deviceIdIn(BRANCH, kiosk), event }),
    }).then((response) => response.json());
  await patio.getByRole("button", { name: "Take cash" }).tap();
  await patio.getByText("Takes cash now").waitFor();
  expect(await happens("kiosk-2", "succeeded")).toEqual({ said: expect.stringContaining("takes cash now") });

  // what has just happened elsewhere is in the next reading
  await page.getByLabel("Device:").selectOption("Kiosk by the door");
  // Waits until the filter has worked, so that the rows read below are those of the chosen kiosk.
  await expect.poll(() => page.getByRole("row").filter({ hasText: "Patio kiosk" }).count()).toBe(0);
  await happens("kiosk-1", "failed");
  const log = `branches/${BRANCH}/kioskLogs`;
  // The order's number is made up by the cloud, so the test takes it from the newest entry of the
  // log to find its row.
  const [end] = cloud.database.query({ collection: log, orderBy: [["at", "desc"]], limit: 1 });
  await page.locator("#kioskPaymentDiagRefreshBtn:not([aria-busy=true])").tap();
  const newest = page.getByRole("row").filter({ hasText: `#${end!.fields.orderDisplayNumber}` });
  await newest.getByText("Failed").waitFor();

  // guests get no menu of which nobody has said when it is sold
  const kioskMenu = () => cloud.database.get(`branches/${BRANCH}/settings/config`)!.fields.kioskViewId;
  await page.locator("#kioskViewSelect").selectOption("garden");
  await page.getByText("The kiosks do not have this menu yet.").waitFor();
  // Choosing "garden" has changed nothing yet: it takes the Save button below. The way back to
  // "kiosk" is stored by the choice alone.
  expect(kioskMenu()).toBe("kiosk");
  await page.locator("#saveKioskSettingsBtn").tap();
  await expect.poll(kioskMenu).toBe("garden");
  await page.locator("#kioskViewSelect").selectOption("kiosk");
  await expect.poll(kioskMenu).toBe("kiosk");
});
