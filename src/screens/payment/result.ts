import { html, nothing, render, type TemplateResult } from "lit-html";
import { type Cents, moneyText, toCents } from "../../base/money";
import { TENDERS } from "../../services/orders/rules/money/tenders";
import type { PaidField } from "../../services/orders/rules/order-document";
import { ignoreSecondTap } from "../../ui/overlays/second-tap";
import { sign } from "../../ui/signs";
import { leavePayment, paymentLeft } from "./leave";
import { printPaidReceipt } from "./receipt";

/** One dialog for every payment. Staff look for the change: it is the largest line. */
export interface Result {
  total: Cents;
  /** All that the order has got by now, this payment included, as it notes it. */
  paid: Record<PaidField, number>;
  /** What was just handed over. */
  tendered: Cents;
  change: Cents;
  /** Still due: the screen stays for the next guest. */
  rest: Cents;
  /** What it settled of dishes that were added as tickets of their own. */
  addons?: Cents;
  /** When it was paid by card. */
  card?: { tip: Cents; isOnTerminal: boolean };
}

const layer = document.createElement("div");
layer.id = "payOverlay";
layer.className = "pay-overlay";
layer.hidden = true;

let isChangeShown = false;

/** Whether somebody may be counting a guest's change by what is on the screen. */
export const isCashShown = (): boolean => isChangeShown;

/** Without the sign, and without cents that are none: it is read out to the guest. */
const shortMoney = (cents: Cents) => moneyText(cents).replace("$", "").replace(/\.00$/, "");

export function showResult(result: Result): void {
  const { total, addons = 0, paid, tendered, change, rest, card } = result;
  // a card's guest is done, and the order waits on the board for the others
  const stays = rest > 0 && !card;
  const title = card?.isOnTerminal ? "Payment successful" : "Payment successfully";
  const end = (work?: () => Promise<void>) => async () => {
    hideResult();
    const isDone = work?.();
    // the shell keeps this screen, so a slow printer holds nobody up; another window ends with it
    if (parent === window) await isDone;
    if (!stays) leavePayment();
  };
  const line = (key: string, cents: Cents, look = "") =>
    html`<li class=${look}>${key}<b class="ui-number">${shortMoney(cents)}</b></li>`;
  const receipt = html`<button id="payDialogReceipt" type="button" @click=${end(printPaidReceipt)}>${sign("receipt")}Receipt</button>`;
  showDialog(
    html`<section class="pay-dialog" role="dialog" aria-modal="true" aria-labelledby="payDialogTitle">
      <header id="payDialogHeader">
        <span id="payDialogStatus" class="pay-mark">${sign("check")}</span>
        <h2 id="payDialogTitle">${stays ? "Payment recorded" : title}</h2>
      </header>
      <ul id="payDialogList">
        ${line("TOTAL", total)}${addons > 0 ? line("ADD-ONS", addons) : nothing}
        ${Object.values(TENDERS).map(({ field, word }) =>
          paid[field] > 0 ? line(`${word.toUpperCase()} PAID`, toCents(paid[field])) : nothing,
        )}
        ${card?.tip ? line("TIP", card.tip) : nothing}
        ${line(card ? "CARD" : "CASH", tendered)}
        ${card ? nothing : line("CHANGE", change, stays && change === 0 ? "" : "pay-change")}
        ${rest > 0 ? line("BALANCE DUE", rest, "pay-change due") : nothing}
      </ul>
      <footer>
        ${card ? nothing : receipt}
        <button id="payDialogOk" class="pay-main" type="button" @click=${end()}>${stays ? "Continue" : "Done"}</button>
      </footer>
    </section>`,
    () => {
      isChangeShown = false;
    },
  );
  isChangeShown = !card;
}

/** Nothing can be tapped until it is known whether the money counts. */
export function showRecording(): void {
  showDialog(html`<section class="pay-dialog pay-card" role="alertdialog" aria-modal="true" aria-labelledby="payDialogTitle">
    <header><h2 id="payDialogTitle">Recording the payment…</h2></header>
    <p>The drawer opens as soon as the payment is recorded.</p>
  </section>`);
}

interface Line {
  key: string;
  text: string;
}

/** What has not ended well, or not yet. */
export function showLines(title: string, look: string, button: string, lines: Line[]): void {
  showDialog(html`<section class="pay-dialog pay-card" role="alertdialog" aria-modal="true" aria-labelledby="payDialogTitle">
    <header class=${look}>
      <span class="pay-mark">${sign("cross")}</span><h2 id="payDialogTitle">${title}</h2>
    </header>
    <dl>${lines.map(({ key, text }) => (text ? html`<dt>${key}</dt><dd>${text}</dd>` : nothing))}</dl>
    <footer><button id="payDialogOk" class="pay-main" type="button" @click=${hideResult}>${button}</button></footer>
  </section>`);
}

let tellGone = () => {};

/**
 * One at a time. Drawn again while it is open, it keeps what the finger is on. `onGone` hears that it was closed, or that
 * another one has taken its place.
 */
export function showDialog(content: TemplateResult, onGone = () => {}): void {
  tellGone();
  tellGone = onGone;
  const isNew = layer.hidden;
  render(content, layer);
  if (!isNew) return;
  if (!layer.isConnected) document.body.append(layer);
  layer.hidden = false;
  ignoreSecondTap();
  layer.querySelector<HTMLElement>("footer .pay-main")?.focus();
}

// it would stand over what is due the next time
paymentLeft.listen(hideResult);

export function hideResult(): void {
  if (layer.hidden) return;
  layer.hidden = true;
  ignoreSecondTap();
  tellGone();
  tellGone = () => {};
}
