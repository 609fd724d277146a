import type { Page } from "playwright";
import { PASSWORD } from "../local/demo/accounts";
import { OWNER } from "../local/demo/restaurant";
import { chooseDevice, logIn } from "./browser";
import type { startDemo } from "./journeys";

/** The menu editor on a device of its own, which has this name at setup. Restaurants of another account name that. */
export async function openEditor(
  { cloud, browser, devices }: Awaited<ReturnType<typeof startDemo>>,
  device: string,
  email: string = OWNER.email,
): Promise<Page> {
  const permissions = ["clipboard-read", "clipboard-write"];
  const context = await browser.newContext({ viewport: { width: 1920, height: 1080 }, permissions });
  devices.push(context);
  const page = await context.newPage();
  await page.goto(`${cloud.address}/new-panel.html`);
  await logIn(page, { email, password: PASSWORD });
  await chooseDevice(page, device);
  await page.locator(".photo-card").first().waitFor();
  return page;
}

/** Also behind a dialog, which hides the menu from screen readers. */
export const card = (page: Page, name: string) =>
  page.getByRole("main", { includeHidden: true }).locator(".photo-card").filter({ hasText: name });

/** A tap on a button that is still at work would do nothing. */
export const press = (page: Page, name: string) =>
  page.getByRole("button", { name, exact: true }).and(page.locator(":not([aria-busy=true])")).click();

/** `pin` where the branch asks for one. */
export async function enterAdminMode(page: Page, pin = ""): Promise<void> {
  await press(page, "Admin Mode");
  if (pin !== "") {
    await page.getByPlaceholder("PIN").fill(pin);
    await page.keyboard.press("Enter");
  }
  await page.getByRole("button", { name: "Exit Admin" }).waitFor();
}
