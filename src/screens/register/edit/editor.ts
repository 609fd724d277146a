import { html, nothing, render, type TemplateResult } from "lit-html";
import { pause } from "../../../base/pause";
import { SECOND } from "../../../base/time";
import { loadForSure } from "../../../base/wait";
import { ordersChanged } from "../../../services/counter/orders";
import { onMessage, sendMessage } from "../../../services/frames/frames";
import { haveSameLines } from "../../../services/orders/rules/edits/saved-edit";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import { fitToWindow } from "../../../ui/fit";
import { askConfirm } from "../../../ui/overlays/dialog";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { sign } from "../../../ui/signs";
import { hearTouches } from "../../../ui/untouched";
import { getOrderTypeDisplay } from "../texts";
import { editCart, showSelectedLine } from "./cart";
import { openNewOrderCustomerInfoModal } from "./new-order";
import { checkout, isSavingNow } from "./save";
import {
  closeEditOrderModal,
  getCart,
  getEditedOrder,
  getEditing,
  getItems,
  getStartItems,
  getWindowName,
  isMenuReady,
  type Menu,
  onDraw,
  redraw,
  showMenu,
  takeCart,
  useMenu,
} from "./state";
import "./editor.css";

/** The order screen's menu over list and details, and beside it what will be saved. */

const FRAME_HAS = 5 * SECOND;

let isFrameReady = false;
/** Draws the menu where the frame has not come. */
let browser: (() => TemplateResult) | undefined;

/** Loaded before anybody asks for it, it stands at once. It stays until the page is closed. */
export function startEditor(): void {
  let layer: HTMLElement | undefined;
  const build = () => {
    if (layer) return;
    const made = document.createElement("section");
    Object.assign(made, { id: "editOrderModal", className: "register-editor" });
    layer = document.body.appendChild(made);
    onDraw(() => {
      const isOpen = getEditing() !== undefined;
      const wasOpen = made.classList.contains("open");
      // whoever tapped Send to Kitchen twice would else take a payment, or print a receipt
      if (isOpen !== wasOpen) ignoreSecondTap();
      if (isOpen && !wasOpen) {
        made.classList.add("arriving");
        requestAnimationFrame(() => pause().then(() => made.classList.remove("arriving")));
      }
      made.classList.toggle("open", isOpen);
      made.inert = !isOpen || isSavingNow();
      render(view(), made);
      showSelectedLine(made);
    });
    // the menu fits itself to the window
    for (const part of made.querySelectorAll<HTMLElement>(":scope > header, :scope > aside"))
      fitToWindow(part);
    const frame = made.querySelector("iframe")!;
    const askFrame: Menu = (type, fields) => sendMessage(frame.contentWindow, type, fields);
    onMessage(() => [frame.contentWindow], {
      "kiosk:ready": () => {
        isFrameReady = true;
        if (!getEditing()?.isInBrowser) takeFrame();
      },
      "kiosk:cartUpdate": (said) => !browser && isMenuReady() && takeCart(said),
      "kiosk:checkout": () => checkout("Checkout"),
    });
    const takeFrame = () => {
      browser = undefined;
      useMenu(askFrame);
    };
    onDraw(() => {
      if (browser && isFrameReady && !getEditing()) takeFrame();
    });
    // the network may go before the first order, so the other menu is here by then
    const other = loadForSure(() => import("../browser/browser"));
    const takeBrowser = async () => {
      const { openBrowser } = await other;
      // the frame may have come, or the order gone, while the module did
      if (isMenuReady() || !getEditing()) return;
      browser = openBrowser();
      loadLostFrame();
    };
    let isLoaded = false;
    frame.addEventListener("load", () => {
      isLoaded = true;
      if (!frame.contentWindow) return;
      frame.contentWindow.addEventListener("keydown", leaveByKey);
      hearTouches(frame.contentWindow);
    });
    addEventListener("keydown", leaveByKey);
    /** For the next order. A frame that is only slow would begin anew. */
    const loadLostFrame = () => {
      if (!isLoaded || frame.contentDocument?.querySelector("#app-root")) return;
      isLoaded = false;
      frame.setAttribute("src", frame.src);
    };
    showMenu.fill(() => {
      if (!isMenuReady()) setTimeout(takeBrowser, getEditing()?.isInBrowser ? 0 : FRAME_HAS);
      else loadLostFrame();
    });
    // another counter may pay or cancel what is changed here
    ordersChanged.listen(redraw);
  };
  showMenu.fill(() => {
    build();
    showMenu();
  });
  setTimeout(build, 3 * SECOND);
}

function view() {
  const { guest, order: edited } = getEditing() ?? {};
  // a tap beside the menu's dialog would send the order without what is typed there
  const isAsking = getCart()?.isAsking === true;
  const isNew = edited === undefined;
  const order = getEditedOrder();
  const number = order ? `#${getDisplayNumber(order)}` : "Order removed";
  const type = guest ? getOrderTypeDisplay({ orderType: guest.orderType }) : "";
  const who = [type, guest?.name].filter(Boolean).join(" • ");
  return html`<header ?inert=${isAsking}>
      <button type="button" @click=${() => void leave()}>${sign("back")}Back</button>
      <h1 id="editOrderModalTitle">${isNew ? "New Order" : number}</h1>
      ${
        isNew
          ? html`<button type="button" id="newOrderGuestBtn" @click=${openNewOrderCustomerInfoModal}>${sign("person")}${who}</button>`
          : html`<p>${who}</p>`
      }
    </header>
    <iframe id="kioskEditFrame" title="Menu" src=${`m2.html?embedded=1&kiosk=${getWindowName()}`}></iframe>
    ${browser ? html`<main id="editOrderMenuContainer">${browser()}</main>` : nothing}
    ${isMenuReady() ? nothing : html`<p id="kioskEmbedLoading" role="status">Loading the menu…</p>`}
    <aside id="editOrderCartContainer" ?inert=${isAsking}>${guest ? editCart() : nothing}</aside>`;
}

function leaveByKey({ key, defaultPrevented }: KeyboardEvent): void {
  if (key === "Escape" && !defaultPrevented && !isSavingNow() && !getCart()?.isAsking) void leave();
}

/** Back: asks before something is lost. */
async function leave(): Promise<void> {
  const open = getEditing();
  if (!open || !(await mayLeave()) || getEditing()?.nonce !== open.nonce) return;
  closeEditOrderModal();
}

function mayLeave(): boolean | Promise<boolean> {
  const items = getItems();
  if (!getEditing()?.order) {
    const question = {
      title: "Leave this order?",
      message: "The current cart will be cleared.",
      confirmLabel: "Clear Cart",
      cancelLabel: "Continue Order",
      dangerous: true,
    };
    return items.length === 0 || askConfirm(question);
  }
  const question = {
    title: "Discard changes?",
    message: "Your changes will be discarded and not saved.",
    confirmLabel: "Discard Changes",
    cancelLabel: "Continue Editing",
    dangerous: true,
  };
  return haveSameLines(getStartItems(), items) || askConfirm(question);
}
