/*
 * Draws the form that ties a card reader to this device, for those who hold the right
 * `changeService`. Typed text lies in `typed` over the stored fields, so a redraw loses nothing.
 * Saving asks for a PIN, sends the fields that differ and then empties `typed`. The right and the
 * binding are both read in the background when the section opens, and a successful read of either
 * redraws it.
 */
import { html } from "lit-html";
import { messageOf } from "../../../../base/text";
import { getStoredDeviceId, type ReaderFields, readReaderFields } from "../../../../services/devices/binding";
import { readOwnBinding, saveReaderBinding } from "../../../../services/devices/reader-binding";
import { getRestaurantContext } from "../../../../services/identity/context";
import { can } from "../../../../services/permissions/roles";
import { nameOfRight } from "../../../../services/permissions/rules/rights";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { button } from "../../../../ui/controls/button";
import { form, textField } from "../../../../ui/controls/field";
import type { OpenSettingsPage } from "../page";

const FIELDS: [keyof ReaderFields, string][] = [
  ["stripeReaderId", "Stripe Reader ID (tmr_...)"],
  ["stripeLocationId", "Stripe Location ID (tml_...)"],
  ["m2ReaderHint", "M2 Reader Hint (optional)"],
];
const DENIED = "The cloud does not allow it. Sign in as the branch owner, then save again.";

/** Which card reader belongs to this device. Seen by those who may change it. */
export const readerSection: OpenSettingsPage = ({ redraw }) => {
  /** Not known before the role of whoever is at work has been read. */
  let isShown: boolean | undefined;
  // A field missing here shows its stored value. An emptied one stays as "", which `??` keeps, so
  // the stored text does not jump back in.
  let typed: Partial<ReaderFields> = {};
  let hint = "";
  let isSaving = false;
  const say = (text: string) => {
    hint = text;
    redraw();
  };
  // A check that fails counts as no right: the hint is then drawn in place of the form.
  can("changeService")
    .catch(() => false)
    .then((isAllowed) => {
      isShown = isAllowed;
      redraw();
    });

  // the reader may have been changed on another device since the start
  if (getStoredDeviceId() !== "") {
    readOwnBinding(getRestaurantContext().branch).then(redraw, (error) =>
      console.warn("[SETTINGS] The card reader is the one that was known:", messageOf(error)),
    );
  }

  const save = async () => {
    if (isSaving) return;
    if (getStoredDeviceId() === "") return say("❌ Missing branch/device context.");
    const note = { reason: "Save payment bindings", action: "savePaymentBindings" };
    if (!(await psRequirePin("changeService", note))) return say("❌ Admin PIN required.");
    // Read after the PIN, so that the comparison goes by what is stored at that moment.
    const stored = readReaderFields();
    // Trimmed before it is compared: with "tmr_1" stored, " tmr_1 " counts as unchanged and is not
    // sent.
    const changed = Object.fromEntries(
      Object.entries(typed)
        .map(([field, text]) => [field, text.trim()] as const)
        .filter(([field, text]) => text !== stored[field as keyof ReaderFields]),
    ) as Partial<ReaderFields>;
    // The `$` lets an empty text pass, be the field untouched or emptied.
    if (!/^(tmr_|$)/.test(changed.stripeReaderId ?? "")) return say("❌ Reader ID must start with tmr_.");
    if (!/^(tml_|$)/.test(changed.stripeLocationId ?? "")) return say("❌ Location ID must start with tml_.");
    isSaving = true;
    // Clears the last message, and its redraw makes the button show the flag set just above.
    say("");
    try {
      // With nothing changed there is no write, and the message still says saved.
      if (Object.keys(changed).length > 0) await saveReaderBinding(changed);
      // Reached on success alone: after a failure the typed text stays for the next attempt.
      typed = {};
      hint = "✅ Payment bindings saved.";
    } catch (error) {
      const message = messageOf(error);
      hint = `❌ ${/permission/i.test(message) ? DENIED : message || "Save failed."}`;
    }
    isSaving = false;
    redraw();
  };

  return {
    content() {
      // Empty until the right is known, so that neither form nor hint flashes up first.
      if (isShown === undefined) return html``;
      if (!isShown) {
        return html`<section class="settings-card">
          <h2>Payment Bindings</h2>
          <p class="settings-hint">
            Shown to those who may "${nameOfRight("changeService")}". Open Reports with the boss's PIN, then come back here.
          </p>
        </section>`;
      }
      const stored = readReaderFields();
      return html`<section id="settingsStripeBindRow" class="settings-card">
        <h2>Payment Bindings</h2>
        ${form(
          () => void save(),
          html`<div class="reader-fields">
              ${FIELDS.map(([field, label]) =>
                textField({
                  label,
                  name: `settings_${field}`,
                  value: typed[field] ?? stored[field],
                  onInput(text) {
                    typed = { ...typed, [field]: text };
                    redraw();
                  },
                }),
              )}
            </div>
            <div class="settings-actions">
              ${button({ label: isSaving ? "Saving..." : "Save Payment Bindings", busy: isSaving })}
              <p role="status">${hint}</p>
            </div>`,
        )}
      </section>`;
    },
  };
};
