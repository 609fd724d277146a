import type { FrameLocator, Page } from "playwright";

/** A counter with its board, and the order screen in its frame. */
export interface Till {
  page: Page;
  screen: FrameLocator;
}

export const tillOf = (page: Page): Till => ({ page, screen: page.frameLocator("#m2Frame") });

/** With the menu of an order that begins. */
export async function startOrder(page: Page): Promise<Till> {
  await page.getByRole("button", { name: "New Order" }).click();
  const till = tillOf(page);
  await till.screen.getByText("Classic Burger").waitFor();
  return till;
}

export const press = ({ screen }: Till, name: string) =>
  screen.getByRole("button", { name, exact: true }).click();

export const card = ({ screen }: Till, name: string) =>
  screen.getByRole("main").getByRole("button").filter({ hasText: name }).first();

/** Beside what stands on the card in Admin Mode. */
export const tap = (till: Till, name: string) => card(till, name).click({ position: { x: 40, y: 14 } });

export async function enterAdminMode(till: Till): Promise<void> {
  await press(till, "Admin Mode");
  await till.screen.locator(".ui-modal input").fill("1111");
  await till.page.keyboard.press("Enter");
  await till.screen.getByRole("button", { name: "Exit Admin" }).waitFor();
}
