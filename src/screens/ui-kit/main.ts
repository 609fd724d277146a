/*
 * Draws samples of the shared interface pieces into the body, or one full page when the address
 * hash names it. What the samples show lies in one state object; their handlers pass changes to
 * set, which merges them and draws everything again. Nothing is stored, so a reload brings back
 * the values written here. The sections are plain functions that read the state at each drawing.
 */
import { html, render } from "lit-html";
import { moneyText, toCents } from "../../base/money";
import { delay } from "../../base/wait";
import { badge } from "../../ui/content/badge";
import { card, figure, notice } from "../../ui/content/card";
import { list } from "../../ui/content/list";
import { page } from "../../ui/content/page";
import type { Rows } from "../../ui/content/rows";
import { type Column, table } from "../../ui/content/table";
import { button } from "../../ui/controls/button";
import { checkBox, radioCards, switchBox } from "../../ui/controls/choices";
import { numberField, passwordField, selectField, textArea, textField } from "../../ui/controls/field";
import { amountEntry } from "../../ui/controls/keypad";
import { tabs } from "../../ui/controls/tabs";
import { askConfirm, askSecret, askText, showMessage } from "../../ui/overlays/dialog";
import { openModal } from "../../ui/overlays/modal";
import { showToast } from "../../ui/overlays/toast";
import { SIGN_NAMES, sign } from "../../ui/signs";
import "./main.css";
import { fullPage } from "./full-pages";

/** Every shared piece in use, for whoever builds a screen. `#login` and the like show one of the full pages. */

interface Order {
  number: string;
  customer: string;
  /**
   * Whole cents: 2_390 is the $23.90 that VOID names.
   */
  cents: number;
  payment: "paid" | "unpaid" | "partlyPaid";
}

/**
 * Some texts repeat these orders by hand: the tab counts 3, 1 and 2 in orders, and the number and
 * amount in VOID. They have to follow a change here.
 */
const ORDERS: Order[] = [
  { number: "#41", customer: "Amira Haddad", cents: 2_390, payment: "unpaid" },
  { number: "#42", customer: "Walk-in", cents: 850, payment: "paid" },
  { number: "#43", customer: "Jonathan Featherstonehaugh-Montgomery", cents: 11_275, payment: "partlyPaid" },
];

const FILTERS = ["All", "Unpaid", "Paid"] as const;
/**
 * rowsOf has a branch for each of these except "loaded", which is also what a new entry would be
 * drawn as until it gets its own.
 */
const STATES = ["loaded", "empty", "loading", "failed"] as const;

/**
 * The casts widen the first values to their unions; otherwise set could not accept another filter,
 * state or direction.
 */
const state = {
  filter: "All" as (typeof FILTERS)[number],
  rows: "loaded" as (typeof STATES)[number],
  chosen: "#41",
  sorted: "descending" as "ascending" | "descending",
  digits: "2003",
  fields: {
    address: "",
    name: "Amira Haddad",
    price: "12.50",
    password: "open sesame",
    role: "cashier",
    phone: "555 01",
  },
  printAtOnce: true,
  remember: true,
  paper: "80",
};

/**
 * The merge is shallow. A change to one entry of fields must bring the whole fields object, or the
 * other entries are lost.
 */
function set(change: Partial<typeof state>): void {
  Object.assign(state, change);
  draw();
}

/**
 * The hash loses its "#" first: "#login" becomes "login" and shows that page. A name that fullPage
 * does not know falls through to the pieces.
 */
function draw(): void {
  render(fullPage(location.hash.slice(1)) ?? pieces(), document.body);
}

function pieces() {
  return page({
    title: "UI kit",
    subtitle: "Every shared piece, in use",
    actions: html`${button({ label: "Refresh", sign: "refresh", onTap: () => showToast("Everything is up to date", "success") })}
    ${button({ label: "New Order", sign: "plus", look: "main", onTap: () => showToast("A new order would open here") })}`,
    content: html`<div class="kit">
      ${buttons()} ${dialogs()} ${toasts()} ${orders()} ${amount()} ${figures()} ${fields()} ${choices()}
      ${sales()} ${colours()} ${type()} ${signs()}
    </div>`,
  });
}

function buttons() {
  // Called while drawing, it only returns the handler; the toast appears at the tap.
  const say = (text: string) => () => showToast(text);
  return card(
    "Buttons",
    html`<div class="kit-row">
        ${button({ label: "Save", look: "main", onTap: say("Saved") })}
        ${button({ label: "Cancel", onTap: say("Cancelled") })}
        ${button({ label: "More", look: "quiet", onTap: say("More") })}
        ${button({ label: "Delete", look: "dangerous", sign: "trash", onTap: say("Deleted") })}
        ${button({ label: "Saving…", look: "main", busy: true, onTap: say("Never said") })}
      </div>
      <div class="kit-footer">
        ${button({ label: "Print", sign: "printer", shape: "stacked", onTap: say("Printed") })}
        ${button({ label: "Discount", sign: "tag", shape: "stacked", disabled: "Select an order first.", onTap: say("") })}
        ${button({ label: "Void", sign: "cross", shape: "stacked", look: "dangerous", onTap: say("Voided") })}
        ${button({ label: "Edit", sign: "pencil", shape: "stacked", onTap: say("Edited") })}
        ${button({ label: "Pay", sign: "banknote", shape: "stacked", look: "pay", onTap: say("Paid") })}
      </div>`,
  );
}

function dialogs() {
  return card(
    "Dialogs",
    html`<div class="kit-row">
      ${button({ label: "Message", onTap: () => showMessage("This restaurant has no branch yet. Add one, then sign in again.") })}
      ${button({ label: "Confirm", onTap: async () => showToast((await askConfirm(VOID)) ? "Order voided" : "Kept") })}
      ${button({ label: "Text", onTap: async () => showToast(await askText({ title: "Role name:" })) })}
      ${button({ label: "PIN", onTap: () => askSecret(PIN) })}
      ${button({ label: "Large card", onTap: openOrders })}
    </div>`,
  );
}

/**
 * Read only when a button is tapped, so it may stand below the function that uses it. The same
 * holds for PIN.
 */
const VOID = {
  title: "Void order #41?",
  message: "The kitchen is told to stop. $23.90 is taken off today's sales.",
  confirmLabel: "Void order",
  cancelLabel: "Keep it",
  dangerous: true,
  // Only waits. No order is changed or removed.
  work: () => delay(900),
};

const PIN = {
  title: "PIN Required",
  subtitle: "Enter PIN",
  message: "Enter PIN to continue. (It is 1234.)",
  placeholder: "PIN",
  emptyText: "Enter PIN.",
  keypad: true,
  // Answers undefined for the right PIN and otherwise the text to show: "1234" gives undefined,
  // "1111" the sentence, both after the wait.
  async work(pin: string) {
    await delay(500);
    return pin === "1234" ? undefined : "This PIN is not right. Try again.";
  },
};

function openOrders(): void {
  const modal = openModal({
    title: "Orders",
    subtitle: "Today",
    size: "large",
    // The handler names modal inside the call that creates it. That works as long as it runs only
    // after openModal has returned.
    onDismiss: () => modal.close(),
    // Passes the orders as loaded, so this card shows them even while the page's list is set to
    // empty or failed.
    content: () => ordersTable({ state: "loaded", rows: ORDERS }),
  });
}

function toasts() {
  const long = "The kitchen printer did not answer. If no ticket came out, tap Print again.";
  return card(
    "Toasts",
    html`<div class="kit-row">
      ${button({ label: "Info", onTap: () => showToast("Loading order…") })}
      ${button({ label: "Success", onTap: () => showToast("Order #42 saved", "success") })}
      ${button({ label: "Top", onTap: () => showToast("Not allowed.", "error", { place: "top" }) })}
      ${button({ label: "Left", onTap: () => showToast("Order loaded", "success", { place: "left" }) })}
      ${button({ label: "Centre", onTap: () => showToast("Item added", "success", { place: "centre" }) })}
      ${button({ label: "Error", onTap: () => showToast(long, "error", { ttlMs: 6500 }) })}
    </div>`,
  );
}

/**
 * Translates the chosen state for both the list and the table, so one tab switches the two
 * together. The given rows matter only for "loaded"; the retry of "failed" goes back to it.
 */
function rowsOf(rows: Order[]): Rows<Order> {
  if (state.rows === "loading") return { state: "loading" };
  if (state.rows === "failed") {
    const message = "The orders could not be read: the network is away.";
    return { state: "failed", message, retry: () => set({ rows: "loaded" }) };
  }
  return { state: "loaded", rows: state.rows === "empty" ? [] : rows };
}

function orders() {
  // Under "Unpaid" both sides of the comparison must be false, so #41 and the partly paid #43
  // remain. "Paid" leaves #42 alone.
  const shown = ORDERS.filter(
    ({ payment }) => state.filter === "All" || (payment === "paid") === (state.filter === "Paid"),
  );
  return card(
    "Orders",
    html`${tabs({
      label: "Payment",
      options: FILTERS.map((value) => ({
        value,
        label: value,
        count: value === "All" ? 3 : value === "Paid" ? 1 : 2,
      })),
      chosen: state.filter,
      onChoose: (filter) => set({ filter }),
    })}
      ${list({
        label: "Orders",
        content: rowsOf(shown),
        emptyText: "No orders yet. The first one shows up here.",
        key: ({ number }) => number,
        row: ({ number, customer, cents, payment }) => ({
          title: `${number} ${customer}`,
          detail: "Pickup, 12:40",
          end: badge(payment),
          amount: moneyText(cents),
        }),
        isChosen: ({ number }) => number === state.chosen,
        onTap: ({ number }) => set({ chosen: number }),
      })}
      ${tabs({
        label: "State of the list",
        options: STATES.map((value) => ({ value, label: value })),
        chosen: state.rows,
        onChoose: (rows) => set({ rows }),
      })}`,
  );
}

/**
 * Takes all orders: the payment filter reaches only the list above, while the state of the list
 * applies here too.
 */
function sales() {
  return card("Table", ordersTable(rowsOf(ORDERS)));
}

/**
 * Used by the page and by the large card, which therefore share one direction of sorting.
 */
function ordersTable(content: Rows<Order>) {
  // The factor turns the comparison round. Descending gives -1 and the order #43, #41, #42, for
  // 11_275, 2_390 and 850 cents.
  const way = state.sorted === "ascending" ? 1 : -1;
  // False unless rows are there, and the content then goes to the table as it came. toSorted makes
  // a copy; sorting in place would reorder ORDERS and with it the list.
  const sorted = content.state === "loaded" && {
    state: content.state,
    rows: content.rows.toSorted((one, other) => way * (one.cents - other.cents)),
  };
  // The total under Amount is summed from ORDERS and not from the rows passed in: 2_390 + 850 +
  // 11_275 = 14_515 cents.
  const columns: Column<Order>[] = [
    { title: "Order", cell: ({ number }) => number, total: "Total" },
    { title: "Payment", cell: ({ payment }) => badge(payment) },
    {
      title: "Amount",
      number: true,
      cell: ({ cents }) => moneyText(cents),
      total: moneyText(ORDERS.reduce((sum, { cents }) => sum + cents, 0)),
      sorted: state.sorted,
      onSort: () => set({ sorted: state.sorted === "ascending" ? "descending" : "ascending" }),
    },
  ];
  const emptyText = "Nothing sold on this day.";
  return table({
    label: "Sales",
    columns,
    content: sorted || content,
    emptyText,
    key: ({ number }) => number,
  });
}

/**
 * The digits are an amount in cents kept as text. figures reads the same entry, so each key also
 * changes the card beside it.
 */
function amount() {
  return card(
    "Amount",
    amountEntry({ label: "Cash received", digits: state.digits, onDigits: (digits) => set({ digits }) }),
  );
}

function figures() {
  // Digits "2003" are 20.03, back in cents 2003, and leave 0 as change. "5000" leaves 2997. "1500"
  // gives -503, shown without its sign as Remaining.
  const change = toCents(Number(state.digits) / 100) - 2003;
  return card(
    "Figures",
    html`<div class="kit-figures">
        ${figure("Due", moneyText(2003), "Order #41")}
        ${figure(change < 0 ? "Remaining" : "Change", moneyText(Math.abs(change)))}
      </div>
      ${notice("info", "Signing in on this device for the first time.")}
      ${notice("warn", "Offline since 12:31. Orders are kept here and sent later.")}
      ${notice("error", "The card reader is not connected.")}`,
  );
}

function fields() {
  const { fields } = state;
  // Supplies name, value and handler together, so a field cannot write to another entry than the
  // one it shows.
  const field = (name: keyof typeof fields) => ({
    name,
    value: fields[name],
    // Spreads state.fields as it is at the time of typing, not the copy taken at the drawing, so
    // what was entered elsewhere since then is kept.
    onInput: (value: string) => set({ fields: { ...state.fields, [name]: value } }),
  });
  // The values are the labels in lower case: "Cashier" gives "cashier", which is how
  // state.fields.role holds it.
  const roles = ["Boss", "Cashier", "Kitchen"].map((label) => ({ value: label.toLowerCase(), label }));
  return card(
    "Fields",
    html`<div class="kit-fields">
      ${textField({ ...field("name"), label: "Name", hint: "As it stands on the ticket" })}
      ${textField({ ...field("phone"), label: "Phone", type: "tel", error: "Enter all ten digits." })}
      ${numberField({ ...field("price"), label: "Price", before: "$" })}
      ${textArea({ ...field("address"), label: "Address", mark: "(required)" })}
      ${selectField({ ...field("role"), label: "Role", options: roles })}
      ${passwordField({ ...field("password"), label: "Password", autocomplete: "off" })}
      ${textField({ name: "branch", value: "MAIN", label: "Branch", disabled: true, onInput: () => {} })}
    </div>`,
  );
}

function choices() {
  // The widths are text, since state.paper is compared as text.
  const papers = [
    { value: "80", label: "80 mm", hint: "48 characters a line" },
    { value: "58", label: "58 mm", hint: "32 characters a line" },
  ];
  return card(
    "Choices",
    html`${radioCards({ label: "Paper", name: "paper", options: papers, chosen: state.paper, onChoose: (paper) => set({ paper }) })}
      ${switchBox({
        label: "Print at once",
        hint: "A ticket for each order, without a question",
        checked: state.printAtOnce,
        onChange: (printAtOnce) => set({ printAtOnce }),
      })}
      ${checkBox({ label: "Remember me on this device", checked: state.remember, onChange: (remember) => set({ remember }) })}`,
  );
}

function colours() {
  // Each name is part of a CSS variable: "green" uses --green-soft with --green-ink, then --green.
  // The slice leaves grey out of the strong colours, and amber alone takes the ordinary ink.
  const names = ["green", "red", "amber", "blue", "grey"];
  return card(
    "Colours with a meaning",
    html`<div class="kit-colours">
      ${names.map((name) => html`<span style="background: var(--${name}-soft); color: var(--${name}-ink)">${name}</span>`)}
      ${names.slice(0, 4).map(
        (name) => html`<span
          style="background: var(--${name}); color: var(--${name === "amber" ? "ink" : "ink-on-colour"})"
        >${name}</span>`,
      )}
    </div>`,
  );
}

function type() {
  // The empty entry stands for the plain --text; "small" gives --text-small. The figure size shows
  // an amount in place of its name.
  const sizes = ["figure", "title", "large", "", "small"];
  return card(
    "Type",
    html`<div class="kit-type">
      ${sizes.map((size) => {
        const name = size ? `--text-${size}` : "--text";
        return html`<p style="font-size: var(${name})">${size === "figure" ? "$1,234.50" : name}</p>`;
      })}
    </div>`,
  );
}

function signs() {
  // Drawn from SIGN_NAMES, so a sign added there appears here without a change.
  return card(
    "Signs",
    html`<div class="kit-signs">${SIGN_NAMES.map((name) => html`<span>${sign(name)}${name}</span>`)}</div>`,
  );
}

// A new hash does not load the page again, so the drawing has to be asked for.
addEventListener("hashchange", draw);
// Stands last because drawing reads constants such as ORDERS and state, which cannot be used
// before their lines have run.
draw();
