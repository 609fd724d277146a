/*
 * On a demo till slowed four times, takes a new order through checkout to the payment screen,
 * types two keys there and goes back, 11 times over. `typeKey` runs inside the payment frame, so
 * its clock covers the click and the drawn frame but not the way between this process and the
 * browser. The 22 times end up in one printed line.
 */
import type { Frame } from "playwright";
import { openDemoTill, spreadOf } from "./page";

/** On a slow till: from a key of the payment screen's keypad until the amount is drawn, within a frame. */

const RUNS = 11;
const till = await openDemoTill();
const { page, devtools } = till;
await page.waitForTimeout(8_000);
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

const order = page.frameLocator("#m2Frame");
const payment = page.frameLocator("#paymentFrame");
const keys: number[] = [];
for (let run = 0; run < RUNS; run++) {
  await page.getByRole("button", { name: "New Order" }).click();
  await order.getByRole("main").getByText("Cheeseburger", { exact: true }).first().click();
  await order.getByRole("button", { name: "Checkout" }).click();
  await payment.locator("#dueBox").waitFor();
  // A frame locator cannot evaluate code, so the real frame is fetched, anew in each round.
  const frame = await (await page.locator("#paymentFrame").elementHandle())!.contentFrame();
  for (const key of ["5", "00"]) keys.push(await typeKey(frame!, key));
  await payment.getByRole("button", { name: "Back" }).click();
  await page.waitForTimeout(500);
}
console.log(`a key of the keypad: ${spreadOf(keys)}`);
await till.close();

function typeKey(frame: Frame, key: string): Promise<number> {
  return frame.evaluate(async (name) => {
    const tender = () => document.querySelector("#tenderValue")!.textContent;
    const before = tender();
    const begin = performance.now();
    document.querySelector<HTMLElement>(`[data-key="${name}"]`)!.click();
    // the task after a frame begins when that frame is drawn
    await new Promise((next) => requestAnimationFrame(() => setTimeout(next)));
    // An amount that comes a frame later stops the run instead of counting as a fast key.
    if (tender() === before) throw new Error("The key was not there in the next frame.");
    return performance.now() - begin;
  }, key);
}
