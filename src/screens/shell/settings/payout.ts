/*
 * Records cash taken out of the drawer. `payOut` asks for the PIN, closes Settings and hands the
 * approval to a modal, which collects the amount and a note and sends them together with it. The
 * modal closes before the write starts, so toasts alone tell how it ended, and a failed write does
 * not bring the entry back.
 */
import { html } from "lit-html";
import { moneyText } from "../../../base/money";
import { messageOf } from "../../../base/text";
import { recordPayout } from "../../../services/payments/payouts";
import type { PinApproval } from "../../../services/permissions/pin-check";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { button } from "../../../ui/controls/button";
import { form, textField } from "../../../ui/controls/field";
import { amountEntry, centsOfDigits } from "../../../ui/controls/keypad";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import type { Settings } from "./page";

/** Cash that somebody takes out of the drawer for anything but an order. */
export async function payOut(settings: Settings): Promise<void> {
  // Without an approval the function ends here, and Settings stays open.
  const approval = await psRequirePin("payOut", { reason: "Payout", action: "payout" });
  if (!approval) return;
  settings.close();
  openPayoutModal(approval);
}

/** The approval serves this payout alone. */
function openPayoutModal({ employee, pin, pinMark }: PinApproval): void {
  let digits = "";
  let note = "";
  let error = "";
  // Amount and note both change through here, so that typing on takes the error away. It uses
  // `modal`, which is declared further down, and so must not run before `openModal` has returned.
  const set = (change: () => void) => {
    change();
    error = "";
    modal.redraw();
  };
  const confirm = async () => {
    const cents = centsOfDigits(digits);
    // Written as a negated comparison, so that NaN would be refused just like 0.
    if (!(cents > 0)) {
      error = "Enter a valid amount.";
      modal.redraw();
      // Comes after the redraw that shows the error, and puts the cursor back into the amount.
      startEntry();
      return;
    }
    // Closed before the write, which takes the Confirm button away while the payout is being sent.
    modal.close();
    showToast("Processing payout…", "info", { ttlMs: 2_000 });
    try {
      const result = await recordPayout({ cents, note, employee, pin, pinMark });
      // Whatever else comes back without an error is told as a payout that waits for the
      // connection.
      if (result === "recorded") showToast("Payout recorded.", "success", { ttlMs: 3_500 });
      else showToast(`The payout of ${moneyText(cents)} waits for the connection.`, "info", { ttlMs: 6_500 });
    } catch (failure) {
      showToast(`Payout failed: ${messageOf(failure)}`, "error", { ttlMs: 8_000 });
    }
  };
  const startEntry = () => document.getElementById("payoutAmount")?.focus();
  const between =
    () => html`<p class="ui-field-note">Tip: use a short note (e.g. “safe drop”, “#3” for a guest who gets money back). Reports, Payout, lists all of them.</p>
    ${textField({
      label: "Note (optional)",
      name: "payoutNote",
      placeholder: "Reason / note",
      value: note,
      onInput: (text) =>
        set(() => {
          note = text;
        }),
    })}
    <p id="payoutAlert" class="ui-entry-error" role="alert">${error}</p>`;
  const modal = openModal({
    name: "payout",
    title: "Payout",
    subtitle: "Remove cash from drawer (logged)",
    // what was counted is not thrown away
    ignoreTapBeside: true,
    onDismiss: () => modal.close(),
    content: () =>
      form(
        confirm,
        html`${amountEntry({
          label: "Amount",
          id: "payoutAmount",
          keys: "amount",
          digits,
          between: between(),
          onEnter: confirm,
          onDigits: (next) =>
            set(() => {
              digits = next;
            }),
        })}
        <div class="ui-modal-actions">
          ${button({ label: "Cancel", onTap: () => modal.close() })}
          ${button({ label: "Confirm payout", look: "main" })}
        </div>`,
      ),
  });
  // Comes last, because the field it looks up is part of the modal opened above.
  startEntry();
}
