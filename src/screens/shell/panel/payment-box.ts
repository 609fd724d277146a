import { html, nothing, type TemplateResult } from "lit-html";
import { type Cents, centsOf, moneyText } from "../../../base/money";
import {
  lessRefunds,
  type MoneyState,
  moneyOf,
  type OrderMoney,
  overText,
} from "../../../services/orders/rules/money/money";
import { PAID_FIELDS, TENDER_NAMES, TENDERS } from "../../../services/orders/rules/money/tenders";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../services/orders/today";
import { changeOf } from "./bill-changes";
import { footerLocks } from "./footer/footer-state";
import { removeDiscount } from "./hooks";

/** Why nothing is due on it, in the words of its card. */
const CLOSED: { [State in MoneyState]?: string } = { cancelled: "Cancelled", replaced: "Replaced" };

/** What the order costs, what was paid on it, and what is due. */
export function paymentBox(order: TodayOrderRow): TemplateResult {
  const money = shownMoney(order);
  const { subtotal, discount, tax, fees, total, change, tips, due } = money;
  const billChange = changeOf(order);
  const isFixed = billChange !== undefined || footerLocks([order]).discount !== undefined;
  const closing = overText(money) || CLOSED[money.state];
  const ways = TENDER_NAMES.filter((tender) => money[tender] > 0);
  const isBoth = ways.length > 1;
  const costs = column([
    line("Subtotal:", subtotal),
    discount > 0 && line("Discount:", -discount, "", isFixed ? nothing : discountButton(order)),
    line("Tax:", tax),
    // without it the sum would not be the sum
    fees > 0 && line("Fees:", fees),
    line("Total:", total, "payment-total"),
  ]);
  const paid = column([
    ...ways.flatMap((tender) => [
      line(`Paid ${TENDERS[tender].word}:`, money[tender]),
      tender === "cash" && change > 0 && line("Back:", change, "payment-change"),
    ]),
    tips > 0 && line("Tip:", tips),
    isBoth &&
      html`<div class="payment-both"><dt>Paid:</dt>
      <dd class="ui-number">${[...ways]
        .reverse()
        // a line ends between the amounts
        .map((tender) => `${moneyText(money[tender])}\u00a0${tender}`)
        .join(" ")}</dd></div>`,
    // what will be due, only the cloud's answer says
    billChange !== undefined
      ? html`<div class="payment-changing" role="status"><span class="ui-spinner"></span><dt>${billChange}</dt></div>`
      : due > 0 && line("Due:", due, "payment-due"),
    closing !== undefined && html`<div class="payment-over"><dt>${closing}</dt></div>`,
  ]);
  // the type is as large as the number of lines and the longest amount allow
  const digits = Math.max(moneyText(total).length, discount > 0 ? moneyText(-discount).length + 2 : 0);
  const lines = costs.lines + paid.lines;
  return html`<div
    class="payment-box ${isBoth ? "payment-box-both" : ""}"
    style="--digits: ${digits}; --all-lines: ${lines}"
  >${costs.list}${paid.list}</div>`;
}

/** Once the order itself says what was paid, the guest has long gone with the change. */
export function shownMoney(order: OrderRow): OrderMoney {
  const money = lessRefunds(moneyOf(order));
  const isSummedUp = (["amountPaid", ...PAID_FIELDS] as const).some((field) => centsOf(order[field]) > 0);
  return isSummedUp ? { ...money, change: 0 } : money;
}

function column(all: (TemplateResult | false)[]) {
  const shown = all.filter((each) => each !== false);
  // the last line can stand larger than the others
  const lines = shown.length + 0.4;
  return { lines, list: html`<dl style="--lines: ${lines}">${shown}</dl>` };
}

function line(label: string, amount: Cents, look = "", action: unknown = nothing) {
  const text = moneyText(amount);
  return html`<div class=${look} style="--digits: ${text.length}">
    <dt>${label}</dt><dd class="ui-number">${text}${action}</dd>
  </div>`;
}

function discountButton(order: TodayOrderRow) {
  return html`<button
    type="button"
    class="payment-remove"
    title="Remove discount"
    aria-label="Remove discount"
    @click=${() => removeDiscount(order)}
  >×</button>`;
}
