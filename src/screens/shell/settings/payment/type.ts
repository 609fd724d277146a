/*
 * Lets somebody choose who takes the card payments on this device and, with CardPointe, fill in
 * its test settings. The provider is read afresh at each drawing, and the notice and the test
 * fields follow it. While the PIN is asked for, `asked` stands in for it in the radio cards alone.
 * The test fields have no save button: each input is written as it is typed.
 */
import { html, nothing } from "lit-html";
import { deviceChanges } from "../../../../services/devices/preferences";
import {
  type CardpointTestConfig,
  cardpointTestConfigMissingFields,
  getPaymentProvider,
  type PaymentProvider,
  paymentTypeFields,
  readCardpointTestConfig,
  setPaymentProvider,
  writeCardpointTestConfig,
} from "../../../../services/payments/card/test-mode";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { notice } from "../../../../ui/content/card";
import { radioCards } from "../../../../ui/controls/choices";
import { passwordField, textField } from "../../../../ui/controls/field";
import { showToast } from "../../../../ui/overlays/toast";
import type { OpenSettingsPage } from "../page";

const NAMES = { stripe: "Stripe (Live)", cardpoint: "CardPointe (CardConnect)" };
const LIVE = "Live mode: payment uses live terminal functions.";
const TEST =
  "TEST MODE ON: card calls use CardPointe test functions. Fill Site, Merchant ID, API Key, and HSN below.";
/**
 * The order here is the order on screen. `as const` keeps each `field` a literal type, so that it
 * can index the config.
 */
const FIELDS = [
  { field: "site", label: "Site", placeholder: "Site (example: uat1)" },
  { field: "merchantId", label: "Merchant ID", placeholder: "Merchant ID (MID)" },
  { field: "apiKey", label: "API Key", placeholder: "API Key (test)" },
  { field: "hsn", label: "HSN", placeholder: "Terminal HSN" },
] as const;

/** Who takes the cards. The test mode says so here and on every payment. */
export const typeSection: OpenSettingsPage = ({ redraw }) => {
  /** Chosen, while its PIN is asked for. */
  let asked: PaymentProvider | undefined;

  const choose = async (provider: PaymentProvider) => {
    // The tapped card shows as chosen at once, while the notice and the test fields wait for the
    // stored provider to change.
    asked = provider;
    redraw();
    const approval = await psRequirePin("changeService", { reason: "Payment Type", action: "paymentType" });
    // Cleared whatever the answer was: after a refused PIN the redraw at the end puts the radio
    // cards back on the stored provider.
    asked = undefined;
    if (approval && setPaymentProvider(provider)) {
      // Reached only once the choice is stored, so `deviceChanges` does not hear of one that was
      // refused.
      deviceChanges.add(paymentTypeFields(provider));
      showToast(`Payment type set to ${provider === "stripe" ? "Stripe (Live)" : "CardPointe"}.`, "info", {
        ttlMs: 3_500,
      });
    } else if (approval) {
      showToast("This device's storage is full, so the payment type stays as it was.", "error");
    }
    redraw();
  };
  // `type("hsn")` gives the handler for that one input. It writes an object with this field alone,
  // and the redraw brings the list of missing fields up to date.
  const type = (field: keyof CardpointTestConfig) => (value: string) => {
    writeCardpointTestConfig({ [field]: value });
    redraw();
  };

  return {
    content() {
      const provider = getPaymentProvider();
      const isTest = provider === "cardpoint";
      return html`<section id="settingsPaymentTestRow" class="settings-card">
        ${radioCards({
          label: "Payment Type",
          name: "settingsPaymentType",
          chosen: asked ?? provider,
          options: (["stripe", "cardpoint"] as const).map((value) => ({ value, label: NAMES[value] })),
          onChoose: (value) => void choose(value),
        })}
        ${notice(isTest ? "warn" : "info", isTest ? TEST : LIVE)}
        ${isTest ? testFields(readCardpointTestConfig(), type) : nothing}
      </section>`;
    },
  };
};

/**
 * Keeps no state: the values come from `config`, and input goes out through `type`. The API key is
 * the one field drawn as a password.
 */
function testFields(
  config: CardpointTestConfig,
  type: (field: keyof CardpointTestConfig) => (value: string) => void,
) {
  // Taken from the same config as the inputs, so the line below them matches what they show; an
  // empty list means ready.
  const missing = cardpointTestConfigMissingFields(config);
  return html`<div id="settingsCardpointTestConfigRow" class="card-test">
    <h2>CardPointe Test</h2>
    ${FIELDS.map(({ field, label, placeholder }) => {
      const props = {
        label,
        placeholder,
        name: `settingsCardpoint_${field}`,
        value: config[field],
        onInput: type(field),
      };
      return field === "apiKey" ? passwordField({ ...props, autocomplete: "off" }) : textField(props);
    })}
    <p class="settings-hint" role="status">
      ${
        missing.length > 0
          ? `Required before card test: ${missing.join(", ")}`
          : "CardPointe Test config is ready (saved locally on this device)."
      }
    </p>
  </div>`;
}
