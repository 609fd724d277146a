/*
 * Draws the cart with its facts, rows, sums and closing buttons, and draws it again whenever the
 * screen does. The parts read the cart and the shared state directly, and taps go back through the
 * functions for editing, dialogs and the session, whose changes lead to the next drawing. After
 * each drawing the lines are compared with those of the time before, so that a row that has just
 * changed can be scrolled into view. That comparison is the only state kept here.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { moneyText } from "../../../base/money";
import type { CartLine } from "../../../services/cart/rules/lines";
import { cartRows } from "../../../services/cart/views/rows";
import { ORDER_TYPES } from "../../../services/orders/rules/customer-info";
import { readyTimeText } from "../../../services/orders/rules/ready-time";
import { displayType, typeOfText } from "../../../services/orders/views/display-type";
import { isTableScreen } from "../../../services/platform/order-screen-form";
import { scrollButton } from "../../../ui/controls/scroll-button";
import { type SignName, sign } from "../../../ui/signs";
import { openCustomer } from "../dialogs/customer";
import { changeDiscount } from "../dialogs/discount";
import { openNoteOf } from "../dialogs/note";
import { openReadyTime } from "../dialogs/ready-time";
import { canHaveMore, takeOffOption } from "../quick/levels";
import { BUTTONS, checkout, expectOrder, sendToKitchen } from "../session/checkout";
import { getReadyAt } from "../session/details";
import { clearByTap, leaveScreen } from "../session/leave";
import { cart, change, getState, onDraw } from "../state";
import { customerStats } from "./customer-stats";
import { openCartLine, startLineEditing, touchLine } from "./edit";
import { sayLocked } from "./locked";
import { cartTotals } from "./totals";
import "./box.css";

/** The order that is being made: its lines, what they cost, and the way out. */
export function startCart(place: HTMLElement): void {
  startLineEditing();
  onDraw(() => {
    render(cartBox(), place);
    // after the menu: what is scrolled to has to be laid out, and once is enough
    queueMicrotask(() => showChangedRow(place));
  });
}

function cartBox(): TemplateResult {
  return html`${head()}${facts()}
    <div id="cartItems" class="cart-items" style=${isTableScreen() ? displayType() : nothing}>${noteRow()}${rows()}</div>
    ${sums()}${actions()}`;
}

function head() {
  return html`<header id="cartBoxHeader" class="cart-head">
    ${scrollButton("up", () => scrollRows(-120), { id: "cartScrollUp" })}
    ${scrollButton("down", () => scrollRows(120), { id: "cartScrollDown" })}
    <h2>Cart</h2>
    ${customerStats()}
  </header>`;
}

/**
 * A positive number moves down the list, a negative one up. Nothing happens while the list is not
 * in the page.
 */
function scrollRows(by: number): void {
  document.getElementById("cartItems")?.scrollBy({ top: by, behavior: "smooth" });
}

/** For whom and for when. */
function facts() {
  const { guest } = getState();
  const readyAt = getReadyAt();
  const type = ORDER_TYPES[guest.orderType].word;
  // The phone stands in for a missing name. With neither, the order type takes the bold place
  // alone.
  const name = guest.name || guest.phone;
  return html`<div class="cart-facts">
    <button type="button" title="Customer" @click=${openCustomer}>
      ${sign("person")}<span>${name ? html`<small>${type}</small><b>${name}</b>` : html`<b>${type}</b>`}</span>
    </button>
    ${
      readyAt === undefined
        ? nothing
        : html`<button type="button" id="m2ReadyTimeDisplay" title="Set ready time" @click=${openReadyTime}>
            ${sign("clock")}
            <span><small>Ready time</small><b id="m2ReadyTimeText" class="ui-number">${readyTimeText(readyAt)}</b></span>
          </button>`
    }
  </div>`;
}

/** What an order that is changed says of itself, beside the notes among its lines. A change cannot take it away. */
function noteRow() {
  const { orderNote } = getState();
  return orderNote === ""
    ? nothing
    : html`<p class="cart-order-note">${sign("note")}<span>${orderNote}</span></p>`;
}

function rows() {
  // An order note without lines stands by itself. Without a note, cartRows is called for an empty
  // cart as well.
  if (cart.lines.length === 0 && getState().orderNote !== "") return nothing;
  return cartRows(cart, {
    selected: getState().editedLine,
    hasCross: true,
    typeOfText: isTableScreen() ? typeOfText : undefined,
    onOpen: openRow,
    // Ends the editing of whichever line was open. A later change through applyToCart then finds
    // no edited line and leaves the cart alone.
    onChange(lineId) {
      touchLine(lineId);
      change({ editedLine: undefined });
    },
    onLocked: sayLocked,
    mayAdd: canHaveMore,
    // Unlike onChange, this does not clear the edited line itself.
    onTakeOff({ lineId }, entry) {
      touchLine(lineId);
      takeOffOption(lineId, entry);
    },
  });
}

/**
 * A line that is only a note has no dish to open, so it goes to the note's dialog.
 */
function openRow(line: CartLine): void {
  if (line.isNote) openNoteOf(line);
  else openCartLine(line.lineId);
}

function sums() {
  const { subtotalCents, afterDiscountCents, taxCents, feeCents, totalCents } = cartTotals();
  // A discount of 0 counts as none, so its two rows and the clearing button stay away.
  const hasDiscount = (getState().discount?.value ?? 0) > 0;
  const row = (label: string, id: string, cents: number) =>
    html`<dt>${label}</dt><dd id=${id} class="ui-number">${moneyText(cents)}</dd>`;
  // The discount shown is the difference of two sums, not the value that was entered: 2000 cents
  // before and 1800 after give 200 cents, whether that came from a percentage or an amount.
  return html`<dl class="cart-sums ${cart.lines.length === 0 ? "none" : ""}">
    ${row("Subtotal:", "cartSubtotal", subtotalCents)}
    ${
      hasDiscount
        ? html`<div id="cartDiscountRow">
            <dt>Discount:</dt>
            <dd id="cartDiscount" class="ui-number">-${moneyText(subtotalCents - afterDiscountCents)}</dd>
            <dd class="cart-discount-clear">
              <button type="button" id="cartDiscountClearBtn" title="Remove discount" aria-label="Remove discount" @click=${() => changeDiscount(undefined)}>
                ${sign("cross")}
              </button>
            </dd>
            </div>
            <div id="cartSubtotalAfterDiscountRow">
              ${row("After discount:", "cartSubtotalAfterDiscount", afterDiscountCents)}
            </div>`
        : nothing
    }
    ${row("Tax:", "cartTax", taxCents)}
    ${feeCents > 0 ? row("Fees:", "cartFees", feeCents) : nothing}
    <dt class="total">Total:</dt><dd id="cartTotal" class="total ui-number">${moneyText(totalCents)}</dd>
  </dl>`;
}

/** Clear is small and far from Checkout. */
function actions() {
  const { session } = getState();
  const isEdit = session.mode !== "new";
  // True when another window frames this one; for a top window, parent is the window itself.
  const isFramed = parent !== window;
  const isEmpty = cart.lines.length === 0;
  // Buttons look disabled only for an empty cart in a new order, and Back never does. The mark is
  // aria-disabled alone, so taps still arrive and the called function has to cope with an empty
  // cart. A look that is a key of BUTTONS, as checkout and kitchen are, also calls expectOrder
  // when the finger goes down, before the click.
  const action = (id: string, look: string, label: string, onTap: () => void, drawing?: SignName) =>
    html`<button type="button" id=${id} class=${look} aria-disabled=${isEmpty && look !== "back" && !isEdit ? "true" : nothing} @pointerdown=${look in BUTTONS ? expectOrder : nothing} @click=${() => onTap()}>
      ${drawing ? sign(drawing) : nothing}${label}
    </button>`;
  // There is one way to leave at most. In a frame the first button is Back, or Cancel for an edit,
  // and the second then drops out for an edit. Without a frame the second button is Clear for a
  // new order and Cancel for an edit.
  return html`<div class="cart-actions">
    ${isFramed ? action("cartBackBtn", "back", isEdit ? "Cancel" : "Back", leaveScreen, "back") : nothing}
    ${isFramed && isEdit ? nothing : action("cartClearBtn", "clear", isEdit ? "Cancel" : "Clear", isEdit ? leaveScreen : clearByTap, isEdit ? "back" : "trash")}
    ${action("cartCheckoutBtn", "checkout", BUTTONS.checkout, checkout)}
    ${action("sendToKitchenBtn", "kitchen", BUTTONS.kitchen, sendToKitchen, "plate")}
  </div>`;
}

/**
 * What the last check saw. Lines are compared by identity, so a changed line is noticed only if it
 * is a new object in a new array.
 */
let shown: { lines: readonly CartLine[]; editedLine?: string | undefined } = { lines: [] };

/** What has just been opened, added or changed has to be seen, also at the end of a long cart. */
function showChangedRow(place: HTMLElement): void {
  const { lines } = cart;
  const { editedLine } = getState();
  const before = shown;
  if (lines === before.lines && editedLine === before.editedLine) return;
  // Stored before anything is decided, so the same change is not scrolled to again at the next
  // drawing, and the cashier can scroll away from it.
  shown = { lines, editedLine };
  const known = new Set(before.lines);
  // Replaced lines count as changed just as added ones do; voided lines do not.
  const changed = lines.filter((line) => !known.has(line) && !line.voided);
  const edited = lines.find(({ lineId }) => lineId === editedLine);
  // The edited line wins when it is new, changed or has only now been opened. Otherwise a single
  // changed line is taken: one replaced among six is scrolled to, while six new ones with none
  // edited move nothing.
  const isNews = edited && (changed.includes(edited) || editedLine !== before.editedLine);
  // many at once are an order that has been opened, which begins at its top
  const line = isNews ? edited : changed.length === 1 ? changed[0] : undefined;
  // The line's index picks the row, so cartRows has to draw exactly one child for each line, in
  // the cart's order. With "nearest", a row that is already fully in view does not move.
  if (line)
    place.querySelector(".cart-rows")?.children[lines.indexOf(line)]?.scrollIntoView({ block: "nearest" });
}
