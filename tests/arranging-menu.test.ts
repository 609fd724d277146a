/*
 * Plays an owner who rearranges and deletes dishes at one till while another till takes orders.
 * Both pages share one local cloud, so a step is checked at the till that made it, in the cloud's
 * database or at the other till. The test is one long chain: a cell such as "1 / 5" follows from
 * the swaps before it, and the cloud's switches stay as they are until the next call sets them
 * anew.
 */
import { expect, test } from "vitest";
import { startDemo } from "./journeys";
import { card, enterAdminMode, press, startOrder, type Till, tap } from "./till";

const { cloud, openCounter } = await startDemo();

async function openTill(): Promise<Till> {
  const page = await openCounter();
  return startOrder(page);
}

/** Row / column. */
const cellOf = (till: Till, name: string) => card(till, name).evaluate((element) => element.style.gridArea);

/**
 * Grabs a card 40px right of and 14px below its upper left corner. The target is the point where
 * the mouse lets go, not the card's new corner.
 */
async function drag({ page }: Till, from: Box, to: { x: number; y: number }): Promise<void> {
  await page.mouse.move(from.x + 40, from.y + 14);
  await page.mouse.down();
  await page.mouse.move(to.x, to.y, { steps: 3 });
  await page.mouse.up();
}

type Box = { x: number; y: number; width: number; height: number };
const boxOf = async (till: Till, name: string): Promise<Box> => (await card(till, name).boundingBox())!;

/**
 * Lets go at the same offset within the other card, so the moved card comes to lie exactly over
 * it.
 */
async function changePlaces(till: Till, one: string, other: string): Promise<void> {
  const { x, y } = await boxOf(till, other);
  await drag(till, await boxOf(till, one), { x: x + 40, y: y + 14 });
}

async function confirmDelete(till: Till, tool: string): Promise<void> {
  await press(till, tool);
  await till.screen.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
}

test("what the owner arranges at one till stands on the other between two guests, and a deleted dish is sold by none", async () => {
  const [owner, other] = [await openTill(), await openTill()];
  await tap(other, "Cheeseburger");
  await enterAdminMode(owner);
  // the tools have the lower part of each card
  const name = (await card(owner, "Kids").getByText("Kids").boundingBox())!;
  expect(name.y - (await boxOf(owner, "Kids")).y).toBeLessThan(10);
  await changePlaces(owner, "Bacon Burger", "Classic Burger");
  await expect.poll(() => cellOf(owner, "Bacon Burger")).toBe("1 / 1");
  const corner = (await owner.screen.locator("#m2RectRed .m2p-resize-handle").boundingBox())!;
  // The drag starts 40 and 14 further on than the box it is given, so adding both here leaves a
  // pure move of 330px to the left.
  await drag(owner, corner, { x: corner.x + 40 - 2 * 165, y: corner.y + 14 });
  await expect.poll(() => owner.screen.locator("#m2RectRed").getAttribute("style")).toContain("width:60%");

  // somebody is being served there
  await expect
    .poll(() => cloud.database.get("branches/ZEL_MAIN/views/main/layoutContexts/cat%3Acat_burgers")?.fields)
    .toMatchObject({ layout: { rects: { m2RectRed: { colSpan: 5 } } } });
  // The other till has an order in its cart and so keeps the old cell, 1 / 3. Clear ends that
  // order and lets the new arrangement in.
  expect(await cellOf(other, "Bacon Burger")).toBe("1 / 3");
  await press(other, "Clear");
  await expect.poll(() => cellOf(other, "Bacon Burger")).toBe("1 / 1");
  await expect.poll(() => other.screen.locator("#m2RectRed").getAttribute("style")).toContain("width:60%");

  // refused, then silent: the screen says what holds
  cloud.switches.set({ documents: [{ path: "branches/*/views/*/menu/*", refuse: "write" }] });
  await changePlaces(owner, "Bacon Burger", "Double Smash");
  await owner.screen.getByText("This account may not change the menu.").waitFor();
  await expect.poll(() => cellOf(owner, "Bacon Burger")).toBe("1 / 1");
  cloud.switches.set({ connection: "silent" });
  // Without any answer the swap stays on the owner's screen, unlike after the refusal, and it
  // reaches the other till once the switches are cleared.
  await changePlaces(owner, "Bacon Burger", "Double Smash");
  await owner.screen.getByText("will be saved once the connection is back").waitFor();
  expect(await cellOf(owner, "Bacon Burger")).toBe("1 / 5");
  cloud.switches.set({});
  await expect.poll(() => cellOf(other, "Bacon Burger")).toBe("1 / 5");

  await tap(owner, "Bacon Burger");
  // Noted before Pickles goes. The comparison at the end shows that another option keeps its cell
  // when one is deleted.
  const behind = await cellOf(owner, "House sauce");
  await confirmDelete(owner, "Delete this option: Pickles");
  await confirmDelete(owner, "Delete item: Double Smash");
  await confirmDelete(owner, "Delete item: Kids");
  for (const gone of ["Pickles", "Double Smash", "Kids"])
    await card(owner, gone).waitFor({ state: "detached" });
  await press(owner, "Settings");
  await owner.screen.locator("#m2RowPctInput").fill("10");
  await press(owner, "Apply Grid");
  await owner.screen.getByRole("button", { name: "Apply", exact: true }).click();
  await owner.screen.getByText("Please expand this area to fit all items.").waitFor();
  // an order begins: nothing of the administrator's is left
  await owner.page.evaluate(() => {
    const frame = document.querySelector<HTMLIFrameElement>("#m2Frame")!;
    frame.contentWindow!.postMessage({ type: "zuriz-ivere:m2:new-order", __nonce: "next" }, location.origin);
  });
  await owner.screen.locator(".ui-modal").waitFor({ state: "detached" });
  await card(other, "Double Smash").waitFor({ state: "detached" });
  for (const till of [owner, other]) {
    await tap(till, "Bacon Burger");
    await till.screen.locator(".cart-item").filter({ hasText: "Bacon Burger" }).waitFor();
    expect(await card(till, "Pickles").count()).toBe(0);
    expect(await cellOf(till, "House sauce")).toBe(behind);
  }
});
