import { openDemoTill } from "./page";

/**
 * Arranging the menu. A card that changes places with another one redraws these two, an area that is pulled only its own
 * cells; either shows in the next frame. That leaves a slow till 16 ms of work, and this machine a quarter of it. Counted is
 * the time that the screen's own thread has worked, as the machine may be busy with other things.
 */

const till = await openDemoTill();
const { page, devtools } = till;
await page.getByRole("button", { name: "New Order" }).click();
const screen = page.frameLocator("#m2Frame");
await screen.getByRole("button", { name: "Admin Mode" }).click();
await screen.locator(".ui-modal input").fill("1111");
await page.keyboard.press("Enter");
await screen.locator(".menu-card", { hasText: "Bacon Burger" }).click({ position: { x: 40, y: 14 } });
await screen.getByText("Fries and soda").first().waitFor();
const menu = screen.locator("#menuContainer");
// only a real finger can be captured
await menu.evaluate((element) =>
  Object.assign(element, { setPointerCapture() {}, releasePointerCapture() {} }),
);
await devtools.send("Performance.enable", { timeDomain: "threadTicks" });

async function worked(): Promise<number> {
  const { metrics } = await devtools.send("Performance.getMetrics");
  const parts = ["ScriptDuration", "LayoutDuration", "RecalcStyleDuration"];
  return metrics.reduce((sum, { name, value }) => sum + (parts.includes(name) ? value * 1_000 : 0), 0);
}

interface Step {
  type: "pointerdown" | "pointermove" | "pointerup";
  /** The element under the pointer, and the pointer's distance from its corner. */
  on: string;
  at?: number;
  x?: number;
}

/** Until it is drawn; and in which areas it has changed cards. */
async function measure(step: Step): Promise<{ ms: number; cards: string[] }> {
  const before = await worked();
  const cards = await menu.evaluate(async (element, { type, on, at = 0, x = 30 }) => {
    const changed = new Set<Element>();
    const watch = new MutationObserver((records) => {
      for (const { target } of records) {
        const card = (target as Element).closest?.(".menu-card");
        if (card) changed.add(card);
      }
    });
    watch.observe(element, { subtree: true, attributes: true, childList: true, characterData: true });
    const target = element.querySelectorAll(on)[at]!;
    const { left, top } = target.getBoundingClientRect();
    const place = { clientX: left + x, clientY: top + 14 };
    const pointer = { pointerId: 1, isPrimary: true, buttons: 1, bubbles: true, ...place };
    target.dispatchEvent(new PointerEvent(type, pointer));
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    watch.disconnect();
    return [...changed].map((card) => card.closest(".m2p-rect")!.id);
  }, step);
  return { ms: (await worked()) - before, cards };
}

const CARD = "#submenu2Grid .menu-card";
const CORNER = "#m2RectGreen .m2p-resize-handle";
const runs: Record<string, Awaited<ReturnType<typeof measure>>[]> = {};
const note = async (name: string, step: Step) => {
  runs[name] = [...(runs[name] ?? []), await measure(step)];
};
for (let run = 0; run < 11; run++) {
  await note("a pointer that does nothing", { type: "pointermove", on: CARD });
  await measure({ type: "pointerdown", on: CARD });
  await measure({ type: "pointermove", on: CARD, at: 1 });
  await note("a card is dropped on another one", { type: "pointerup", on: CARD, at: 1 });
  await page.waitForTimeout(300);
  const x = run % 2 ? 200 : -120;
  await measure({ type: "pointerdown", on: CORNER });
  await note("an area gets or loses a column", { type: "pointermove", on: CORNER, x });
  await measure({ type: "pointerup", on: CORNER });
  await page.waitForTimeout(300);
}
for (const [name, all] of Object.entries(runs)) {
  const { ms, cards } = all.sort((one, other) => one.ms - other.ms)[all.length >> 1]!;
  const where = cards.length > 0 ? ` in ${[...new Set(cards)].join(", ")}` : "";
  console.log(`arranging, ${name}: ${ms.toFixed(1)} ms; ${cards.length} cards drawn anew${where}`);
}
await till.close();
