/*
 * Puts print buttons for one kitchen order into the page, and redraws them in place when it is
 * called again. One choice prints everything, and one more follows for each printer found for the
 * order. With the focus rail in the page they sit in a menu that a toggle opens; otherwise they
 * stand in a row below the card's action buttons. Each tap ends in the same print routine, which
 * fetches the latest copy of the order, prefers the app's own print function to printing directly,
 * and turns a failure into a message.
 */
import { messageOf, textOf } from "../../base/text";
import type { PrintedOrder } from "../printing/rules/order";
import { type FocusPrint, kitchenApp } from "./kitchen-app";
import { getPrintersForOrder, printOrder } from "./print";
import { getKitchenPrinters, isUiEnabled } from "./printers";
import "./focus-bar.css";

/** The buttons by which the kitchen prints the tickets of the order in front of it once more. */

const PRESSED = "kitchen-print-v2-btn-pressed";
/**
 * Counted from the press, so a print button loses its pressed look after this time even when it is
 * held longer. The menu's toggle keeps its look until the pointer is lifted or leaves.
 */
const PRESSED_MS = 140;
const FLASH_MS = 600;

interface PrintChoice {
  text: string;
  options: FocusPrint;
}

/** Draws the buttons into the page of the kitchen's app: beside the order in focus, else below the buttons of its card. */
export function injectFocusPrintBar(container: Element, order: PrintedOrder | undefined): void {
  if (!isUiEnabled() || !order || getKitchenPrinters().length === 0) return;
  const rail = document.getElementById("kitchenOrderFocusPrintRail");
  const card = container.querySelector(".order-card, .order-focus-card .order-card");
  const actions = (card ?? container).querySelector(".order-action-buttons");
  const mount = rail ?? actions?.parentElement;
  if (!mount) return;
  // Reusing the bar found in the mount keeps repeated calls from adding a second one. Its row is
  // replaced below, so that the handlers belong to the order of this call.
  const bar = mount.querySelector(".kitchen-print-v2-bar") ?? element("div", "kitchen-print-v2-bar");
  bar.classList.toggle("kitchen-print-v2-bar-focus-rail", rail !== null);
  const row = element("div", "kitchen-print-v2-bar-buttons");
  const choices = choicesFor(order);
  if (rail) row.append(extraMenu(choices, order));
  else row.append(...choices.map(({ text, options }) => printButton(text, () => run(order, options))));
  bar.replaceChildren(row);
  // A bar that already sits in the rail is not appended again, which would move it behind its
  // siblings. Without a rail, `actions` is certain to be set, because the mount was found through
  // it.
  if (rail && bar.parentElement !== rail) rail.append(bar);
  else if (!bar.isConnected) actions!.after(bar);
}

function choicesFor(order: PrintedOrder): PrintChoice[] {
  const { getKitchenPrintRouteMode, kitchT } = kitchenApp();
  const isQueued = getKitchenPrintRouteMode?.() === "panel";
  // In "panel" mode a label reads "Cloud: Print All", unless the app translates the word. An empty
  // translation also falls back to "Cloud".
  const prefix = isQueued ? `${kitchT?.("printCloudPrefix") || "Cloud"}: ` : "";
  return [
    { text: `${prefix}Print All`, options: { all: true, reason: "manual-all" } },
    ...getPrintersForOrder(order).map(({ id, name }) => ({
      text: `${prefix}Print ${name}`,
      options: { printerId: id, all: false, reason: "manual-one" },
    })),
  ];
}

function element(name: string, className: string): HTMLElement {
  return Object.assign(document.createElement(name), { className });
}

/**
 * The holder's `open` class is the menu's state: a click on the toggle reads it, and `show`
 * changes it together with the toggle's class and `ariaExpanded`, so that the three agree.
 */
function extraMenu(choices: readonly PrintChoice[], order: PrintedOrder): HTMLElement {
  const holder = element("div", "kitchen-print-v2-extra-wrap");
  const toggle = plainButton("Extra Receipt");
  toggle.classList.add("kitchen-print-v2-btn-extra-receipt");
  toggle.addEventListener("pointerdown", () => toggle.classList.add(PRESSED));
  // A pointer that slides off, or that the browser takes over for scrolling, gives the toggle no
  // `pointerup`; without the other two events it would go on looking pressed.
  for (const end of ["pointerup", "pointercancel", "pointerleave"]) {
    toggle.addEventListener(end, () => toggle.classList.remove(PRESSED));
  }
  const menu = element("div", "kitchen-print-v2-extra-menu");
  menu.role = "menu";
  const show = (isOpen: boolean) => {
    holder.classList.toggle("open", isOpen);
    toggle.classList.toggle("open", isOpen);
    toggle.ariaExpanded = String(isOpen);
  };
  show(false);
  toggle.addEventListener("click", () => show(!holder.classList.contains("open")));
  for (const { text, options } of choices) {
    const choice = printButton(text, () => {
      // Closes before the print starts, so that the menu does not stay open while a slow printer
      // is awaited.
      show(false);
      return run(order, options);
    });
    choice.classList.add("kitchen-print-v2-btn-extra-option");
    choice.role = "menuitem";
    menu.append(choice);
  }
  holder.append(toggle, menu);
  return holder;
}

function plainButton(text: string): HTMLButtonElement {
  const button = element("button", "kitchen-print-v2-btn") as HTMLButtonElement;
  // Inside a form, a button without this type would submit it.
  button.type = "button";
  button.textContent = text;
  return button;
}

/** A button that prints. A tap on it must not reach the card below, which has taps of its own. */
function printButton(text: string, print: () => Promise<void>): HTMLButtonElement {
  const button = plainButton(text);
  const mark = (name: string, ms: number) => {
    button.classList.add(name);
    setTimeout(() => button.classList.remove(name), ms);
  };
  // One tap can raise events of all three kinds, and the card may listen to any of them.
  for (const press of ["pointerdown", "mousedown", "touchstart"]) {
    button.addEventListener(press, (event) => {
      event.stopPropagation();
      // a touch without its default makes no click
      if (press !== "touchstart") event.preventDefault();
    });
  }
  button.addEventListener("pointerdown", () => mark(PRESSED, PRESSED_MS));
  button.addEventListener("click", (event) => {
    event.stopPropagation();
    event.preventDefault();
    kitchenApp()._playKitchenPrintTapSound?.();
    mark("kitchen-print-v2-btn-print-flash", FLASH_MS);
    // Nobody needs to wait here, since `run` reports a failed print itself.
    void print();
  });
  return button;
}

/**
 * The order may have changed since the buttons were drawn, so the app is asked for its latest
 * copy, with the drawn one to fall back on. On the direct path a partial failure counts as a
 * failure: `success: true` with `errors: ["No paper"]` is reported as "No paper".
 */
async function run(drawn: PrintedOrder, options: FocusPrint): Promise<void> {
  const app = kitchenApp();
  try {
    const order = app._getLatestOrderById?.(textOf(drawn.id), drawn) ?? drawn;
    if (app._printKitchenOrderUnified) {
      await app._printKitchenOrderUnified(order, { ...options, fromFocusModal: true });
      return;
    }
    const { success, errors = [], error } = await printOrder(order, options);
    // one printer of several can have failed beside a success
    if (errors.length > 0 || !success) throw new Error(errors.join("; ") || error || "Print failed");
  } catch (error) {
    const message = messageOf(error) || "Print failed";
    if (app._notifyKitchenPrintFailure) app._notifyKitchenPrintFailure(message);
    else console.error("[KITCHEN-PRINT-V2] Print failed:", message);
  }
}
