import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { fromCents } from "../../../../base/money";
import { messageOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { findOrder, getOrdersStore } from "../../../../services/counter/orders";
import { settledOrderId } from "../../../../services/orders/edits/settled";
import { readDiscountType, readTypedDiscount, whyTooMuch } from "../../../../services/orders/rules/discount";
import { moneyOf } from "../../../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { DiscountType } from "../../../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { button } from "../../../../ui/controls/button";
import { form } from "../../../../ui/controls/field";
import { type Key, keypad, typeKey } from "../../../../ui/controls/keypad";
import { openModal } from "../../../../ui/overlays/modal";
import { tellOfBill, whileBillChanges } from "../bill-changes";
import { setDiscount } from "./cloud";
import "./discount.css";

const FIELDS = {
  percent: { id: "discountPercentInput", label: "Percent", placeholder: "e.g. 10", unit: "%" },
  cash: { id: "discountCashInput", label: "Cash", placeholder: "e.g. 2.00", unit: "$" },
};

/** A share or an amount off an unpaid order. The cloud works out what it then costs. */
export function openDiscount(order: TodayOrderRow): void {
  const { discountValue } = order;
  const discountType = readDiscountType(order.discountType);
  let mode = discountType ?? "percent";
  const typed: Record<DiscountType, string> = { percent: "", cash: "" };
  if (discountType && discountValue) typed[discountType] = String(discountValue);
  let error = "";
  // the first key replaces the discount that there is
  let isTyped = false;

  const set = (change: () => void) => {
    change();
    isTyped = true;
    error = "";
    modal.redraw();
  };
  const confirm = () => {
    const value = readTypedDiscount(mode, typed[mode]);
    const { subtotal } = moneyOf(findOrder({ orderId: order.id }) ?? order);
    const why =
      value === undefined ? "Enter a valid discount value." : whyTooMuch(mode, value, fromCents(subtotal));
    if (value === undefined || why) {
      error = why;
      modal.redraw();
      startEntry();
      return;
    }
    modal.close();
    if (value > 0) applyDiscount(order, { type: mode, value });
    else clearDiscount(order);
  };
  const clear = () => {
    modal.close();
    clearDiscount(order);
  };
  const choose = (type: DiscountType) => () => {
    set(() => {
      mode = type;
    });
    startEntry();
  };
  const startEntry = () => {
    isTyped = false;
    const field = document.querySelector<HTMLInputElement>("#discountModal .ui-amount input");
    field?.focus();
    field?.select();
  };

  const tab = (type: DiscountType, id: string, label: string) => html`<button
    type="button"
    id=${id}
    aria-pressed=${mode === type ? "true" : "false"}
    @click=${choose(type)}
  >${label}</button>`;
  const entry = () => {
    const { label, unit, ...field } = FIELDS[mode];
    const enter = (text: string) =>
      set(() => {
        typed[mode] = text;
      });
    return html`<div class="ui-amount">
      <label>${label}
        <span class="discount-entry ${mode}" data-unit=${unit}><input
          id=${field.id}
          class="ui-number"
          inputmode="none"
          autocomplete="off"
          placeholder=${field.placeholder}
          .value=${live(typed[mode])}
          @input=${({ target }: Event) => enter((target as HTMLInputElement).value)}
        /></span>
      </label>
      <p id="discountMsg" class="ui-entry-error" role="alert">${error}</p>
      ${keypad("plain", (key: Key) => enter(typeKey(isTyped ? typed[mode] : "", key)))}
    </div>`;
  };
  const modal = openModal({
    name: "discount",
    title: "Discount",
    subtitle: `#${getDisplayNumber(order)}`,
    onDismiss: () => modal.close(),
    content: () =>
      form(
        confirm,
        html`<div class="discount-tabs" role="group" aria-label="Kind of discount">
            ${tab("percent", "discountTabPercent", "Percent %")} ${tab("cash", "discountTabCash", "Cash $")}
          </div>
          ${entry()}
          <div class="ui-modal-actions">
            ${button({ label: "Clear", onTap: clear })}
            ${button({ label: "Cancel", onTap: () => modal.close() })}
            ${button({ label: "Confirm", look: "main" })}
          </div>`,
      ),
  });
  startEntry();
}

function applyDiscount(order: TodayOrderRow, discount: { type: DiscountType; value: number }): Promise<void> {
  return send(order, discount, {
    busy: "Applying discount…",
    done: "Discount applied.",
    failed: "Discount failed",
  });
}

/** Also by the × beside the discount in the panel. */
export function clearDiscount(order: TodayOrderRow): Promise<void> {
  return send(
    order,
    { type: null, value: 0 },
    { busy: "Clearing discount…", done: "Discount cleared.", failed: "Clear discount failed" },
  );
}

/** Nobody can pay meanwhile, and a guest stands there. */
const PATIENCE = 10 * SECOND;
/** For the cloud's answer, when the order has only just reached it. */
const SHORTEST = 4 * SECOND;

function send(
  order: TodayOrderRow,
  { type, value }: { type: DiscountType | null; value: number },
  { busy, done, failed }: { busy: string; done: string; failed: string },
): Promise<void> {
  return whileBillChanges([order], busy, async () => {
    try {
      const end = performance.now() + PATIENCE;
      const orderId = await settledOrderId(order, PATIENCE);
      if (!orderId)
        throw new Error(
          `the order reaches the cloud once the connection is back. Edit can ${type ? "give a discount" : "take it off"} now.`,
        );
      await setDiscount({ orderId, type, value }, Math.max(SHORTEST, end - performance.now()));
      showDiscount(orderId, type, value);
      tellOfBill([order], done, "success");
    } catch (error) {
      tellOfBill([order], `${failed}: ${messageOf(error)}`, "error");
    }
  });
}

/** The next tap may be Pay, and the cloud's copy with the new price may still be on its way. */
function showDiscount(orderId: string, type: DiscountType | null, value: number): void {
  const order = findOrder({ orderId });
  const isShown = (order?.discountValue ?? 0) === value && (value === 0 || order?.discountType === type);
  if (isShown) return;
  const patch = { discountValue: value, ...(type && { discountType: type }) };
  getOrdersStore()?.applyLocalEdit({ orderId, patch });
}
