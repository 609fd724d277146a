import type { Page } from "playwright";
import { openDemoTill } from "./page";

/**
 * From the tap on New Order or Pay until the screen is drawn, on a slow till: within 100 ms from the second time on,
 * and the first time too once the shell has had a moment to load it ahead. Ten openings hold no more memory than one.
 */

const till = await openDemoTill();
const { page, devtools } = till;
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

const SCREENS = [
  { name: "New Order", frame: "m2Frame", command: "zuriz-ivere:m2:new-order", done: "m2:done" },
  {
    name: "Pay",
    frame: "paymentFrame",
    command: "zuriz-ivere:payment:reinit",
    done: "zuriz-ivere:payment:close",
  },
];

for (const isWarm of [false, true]) {
  for (const screen of SCREENS) {
    await page.reload();
    await page.getByRole("option").filter({ hasText: "Unpaid" }).first().click();
    if (isWarm) await page.waitForTimeout(8_000);
    const times: number[] = [];
    let held = 0;
    for (let run = 0; run < 11; run++) {
      times.push(await opening(page, screen));
      if (run === 0) held = await memory();
    }
    const [first = 0, ...others] = times;
    others.sort((one, other) => one - other);
    const when = isWarm ? "loaded ahead" : "right after a start";
    console.log(
      `${screen.name}, ${when}: first ${first.toFixed(0)} ms, then ${others[5]!.toFixed(0)} ms, slowest ${others[9]!.toFixed(0)} ms`,
    );
    console.log(`${screen.name}: ten more openings hold ${((await memory()) - held).toFixed(1)} MB more`);
  }
}
await till.close();

/** Taps, waits for the frame that shows what the screen was opened for, and closes it again. */
function opening(shell: Page, screen: (typeof SCREENS)[number]): Promise<number> {
  return shell.evaluate(async ({ name, frame: id, command, done }) => {
    const frame = document.querySelector<HTMLIFrameElement>(`#${id}`)!;
    const drawn = new Promise<{ at: number; nonce: unknown }>((resolve) => {
      const listen = () => {
        const inside = frame.contentWindow as Window & typeof globalThis;
        inside.addEventListener("message", ({ data }) => {
          if (data.type !== command) return;
          // the task after a frame begins when that frame is drawn
          inside.requestAnimationFrame(() =>
            inside.setTimeout(() => resolve({ at: performance.now(), nonce: data.__nonce })),
          );
        });
      };
      listen();
      frame.addEventListener("load", listen, { once: true });
    });
    const button = [...document.querySelectorAll("button")].find((each) => each.textContent.trim() === name)!;
    const begin = performance.now();
    button.click();
    const { at, nonce } = await drawn;
    const inside = frame.contentWindow as Window & typeof globalThis;
    inside.eval(`parent.postMessage(${JSON.stringify({ type: done, __nonce: nonce })}, parent.origin)`);
    await new Promise((resolve) => setTimeout(resolve, 300));
    return at - begin;
  }, screen);
}

async function memory(): Promise<number> {
  await devtools.send("HeapProfiler.collectGarbage");
  const { usedSize } = await devtools.send("Runtime.getHeapUsage");
  return usedSize / 1_048_576;
}
