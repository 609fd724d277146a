import type { Page } from "playwright";

/** A tap that brings something else to the front. */
interface Tap {
  name: string;
  /** Where the button is; without it in the shell. */
  frame?: string;
  button: string;
  /** What then stands in front. */
  front: string;
  /** What it shows by then, in its frame. */
  shows?: string;
  /** Whose text is another one by then, in its frame. */
  changes?: string;
}

const BOARD = ".orders-list";
const order = { frame: "#m2Frame" };
const payment = { frame: "#paymentFrame" };

/** One after the other they lead through a counter's day, and back to its board. */
const TAPS: Tap[] = [
  { name: "New Order", button: "New Order", front: "#m2Frame", shows: ".menu-card" },
  {
    name: "Checkout",
    ...order,
    button: "Checkout",
    front: "#paymentFrame",
    shows: "#dueBox",
    changes: "#orderChip",
  },
  { name: "back from Payment", ...payment, button: "Back", front: BOARD },
  { name: "Pay", button: "Pay", front: "#paymentFrame", shows: "#dueBox" },
  { name: "back from Pay", ...payment, button: "Back", front: BOARD },
  { name: "Edit", button: "Edit", front: "#m2Frame", shows: ".cart-rows > *" },
  { name: "back from Edit", ...order, button: "Cancel", front: BOARD },
  { name: "New Order, empty", button: "New Order", front: "#m2Frame", shows: ".menu-card" },
  { name: "back from New Order", ...order, button: "Back", front: BOARD },
  { name: "Settings", button: "Settings", front: "#settingsOverlay" },
  { name: "back from Settings", button: "Close", front: BOARD },
  { name: "Settings again", button: "Settings", front: "#settingsOverlay" },
  { name: "Reports", button: "📊ReportsSales & history", front: "#reportsFrame" },
  { name: "back from Reports", button: "Back", front: BOARD },
];

/** Goes once through all that opens in front of the board; answers after how many milliseconds each takes a tap. */
export async function tapThrough(shell: Page): Promise<Map<string, number>> {
  const times = new Map<string, number>();
  for (const tap of TAPS) {
    if (tap.name === "Checkout") times.set("a dish", await sell(shell));
    await shell.waitForTimeout(300);
    times.set(tap.name, await timeOf(shell, tap));
    await shell.waitForTimeout(350);
  }
  return times;
}

function timeOf(shell: Page, tap: Tap): Promise<number> {
  return shell.evaluate(async ({ name, frame, button, front, shows, changes }) => {
    const inside = (selector?: string) =>
      selector ? document.querySelector<HTMLIFrameElement>(selector)!.contentDocument! : document;
    const find = (selector: string) => inside(front).querySelector(selector);
    const before = changes && find(changes)?.textContent;
    const buttons = [...inside(frame).querySelectorAll("button")].filter((each) =>
      each.checkVisibility({ visibilityProperty: true }),
    );
    const tapped = buttons.find(({ textContent }) => textContent.trim() === button);
    if (!tapped) throw new Error(`${name}: there is no ${button}`);
    const stands = () => {
      const element = document.elementFromPoint(innerWidth * 0.4, innerHeight / 2);
      if (!element?.closest(front)) return false;
      return (!shows || find(shows) !== null) && (!changes || find(changes)?.textContent !== before);
    };
    // what stands when a frame has been laid out is in it, and the task after a frame begins when that frame is drawn
    const isInNextFrame = () =>
      new Promise<boolean>((drawn) => {
        requestAnimationFrame(() => {
          const layout = new ResizeObserver(() => {
            layout.disconnect();
            const isThere = stands();
            setTimeout(() => drawn(isThere));
          });
          layout.observe(document.body);
        });
      });
    // a finger lies on the glass for a moment, and the screen is to come when it lets go
    tapped.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    await new Promise((next) => setTimeout(next, 80));
    const begin = performance.now();
    tapped.click();
    while (!(await isInNextFrame())) {
      if (performance.now() - begin > 10_000) throw new Error(`${name}: it did not come.`);
    }
    return performance.now() - begin;
  }, tap);
}

function sell(shell: Page): Promise<number> {
  return shell.evaluate(async () => {
    const page = document.querySelector<HTMLIFrameElement>("#m2Frame")!.contentDocument!;
    const card = [...page.querySelectorAll<HTMLElement>(".menu-card")].find(({ textContent }) =>
      textContent.includes("Cheeseburger"),
    )!;
    const begin = performance.now();
    card.click();
    await new Promise((next) => requestAnimationFrame(() => setTimeout(next)));
    if (!page.querySelector(".cart-rows > *"))
      throw new Error("The dish is not in the cart in the next frame.");
    return performance.now() - begin;
  });
}
