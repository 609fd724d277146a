import type { Locator, Page } from "playwright";

/** Touches one place after the other. Nobody waits for a screen that has still to answer. */
export async function hurriedHand(page: Page): Promise<(...places: object[]) => Promise<void>> {
  const hand = await page.context().newCDPSession(page);
  return async (...places) => {
    const sent = places.flatMap((place) => [
      hand.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [place] as never }),
      hand.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] }),
    ]);
    await Promise.all(sent);
  };
}

export async function middleOf(part: Locator): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await part.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

/** As a slow till does, the next time that this part hears of such an event. */
export const hangAt = (part: Locator, type: string) =>
  part.evaluate((element, event) => {
    const hang = () => {
      for (const end = performance.now() + 400; performance.now() < end; );
    };
    element.addEventListener(event, hang, { once: true, capture: true });
  }, type);
