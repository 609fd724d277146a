import { openDemoTill } from "./page";

/**
 * Arranging the menu on a slow till. A card that changes places with another one redraws these two, an area that is pulled
 * only its own cells; either shows in the next frame, which leaves 16 ms of work.
 */

const till = await openDemoTill();
const { page, devtools } = till;
await page.getByRole("button", { name: "New Order" }).click();
const screen = page.frameLocator("#m2Frame");
await screen.getByText("Bacon Burger").click();
await screen.getByRole("button", { name: "Clear" }).click();
await screen.getByRole("button", { name: "Admin Mode" }).click();
await screen.locator(".ui-modal input").fill("1111");
await page.keyboard.press("Enter");
await screen.locator(".menu-card", { hasText: "Bacon Burger" }).click({ position: { x: 40, y: 14 } });
await screen.getByText("Fries and soda").first().waitFor();
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

const figures = await screen.locator("body").evaluate(async () => {
  const menu = document.querySelector<HTMLElement>("#menuContainer")!;
  // only a real finger can be captured
  Object.assign(menu, { setPointerCapture() {}, releasePointerCapture() {} });
  let spent = 0;
  const work = (step: () => void) => {
    const begin = performance.now();
    step();
    menu.getBoundingClientRect();
    spent += performance.now() - begin;
  };
  const ask = requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (draw) => ask((time) => work(() => draw(time)));

  /** What one step of a gesture costs until it is drawn, and in which areas it has changed cards. */
  const measure = async (type: string, target: Element, [clientX, clientY]: readonly [number, number]) => {
    const cards = new Set<Element | null>();
    const watch = new MutationObserver((records) => {
      for (const { target } of records) cards.add((target as Element).closest?.(".menu-card") ?? null);
    });
    watch.observe(menu, { subtree: true, attributes: true, childList: true, characterData: true });
    spent = 0;
    const pointer = { pointerId: 1, isPrimary: true, buttons: 1, bubbles: true, clientX, clientY };
    work(() => target.dispatchEvent(new PointerEvent(type, pointer)));
    await new Promise((resolve) => ask(() => ask(resolve)));
    watch.disconnect();
    cards.delete(null);
    const areas = new Set([...cards].map((card) => card?.closest(".m2p-rect")?.id));
    return { ms: spent, cards: cards.size, areas: [...areas].join(", ") };
  };
  const middle = (element: Element): [number, number] => {
    const { left, top } = element.getBoundingClientRect();
    return [left + 30, top + 14];
  };
  const median = (runs: { ms: number }[]) =>
    runs.map(({ ms }) => ms).sort((one, other) => one - other)[runs.length >> 1]!;

  const drops: Awaited<ReturnType<typeof measure>>[] = [];
  const pulls: typeof drops = [];
  for (let run = 0; run < 11; run++) {
    const [one, other] = menu.querySelectorAll("#submenu2Grid .menu-card");
    const to = middle(other!);
    await measure("pointerdown", one!, middle(one!));
    await measure("pointermove", menu, to);
    drops.push(await measure("pointerup", menu, to));
    await new Promise((resolve) => setTimeout(resolve, 400));

    const corner = menu.querySelector("#m2RectGreen .m2p-resize-handle")!;
    const [x, y] = middle(corner);
    const { width } = menu.getBoundingClientRect();
    await measure("pointerdown", corner, [x, y]);
    pulls.push(await measure("pointermove", menu, [x - (run % 2 ? -0.12 : 0.12) * width, y]));
    await measure("pointerup", menu, [x - (run % 2 ? -0.12 : 0.12) * width, y]);
    await new Promise((resolve) => setTimeout(resolve, 400));
  }
  const still: typeof drops = [];
  for (let run = 0; run < 11; run++) still.push(await measure("pointerdown", menu, [0, 0]));
  return [
    ["nothing", median(still), still[5]!] as const,
    ["a card is dropped on another one", median(drops), drops[5]!] as const,
    ["an area loses or gets a column", median(pulls), pulls[5]!] as const,
  ];
});
for (const [name, ms, { cards, areas }] of figures)
  console.log(`arranging, ${name}: ${ms.toFixed(1)} ms; ${cards} cards drawn anew, in ${areas}`);
await till.close();
