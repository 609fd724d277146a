import { html, type TemplateResult } from "lit-html";
import { readTypedRate } from "../../../base/typed-amount";
import { button } from "../../../ui/controls/button";
import { form, numberField } from "../../../ui/controls/field";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { failureText } from "../../cloud/branch";
import { getTaxRate, isTaxRateMissing, saveTaxRate, taxRateChanged } from "../tax-rate";
import "./tax-rate.css";

interface TaxRateForm {
  view(): TemplateResult;
  /** Somebody has left the form. */
  end(): void;
}

const sayRate = (rate: number) => showToast(`The tax rate is ${rate}% now.`, "success", { place: "left" });

/** The branch's tax rate, for whoever may open the settings around it. */
export function createTaxRateForm(redraw: () => void, saved: (rate: number) => void = sayRate): TaxRateForm {
  /** Nothing as long as the field shows the branch's rate. */
  let typed: string | undefined;
  let error = "";
  let isSaving = false;
  // a rate that nobody has chosen is none to confirm by a tap
  const shown = () => typed ?? (isTaxRateMissing() ? "" : String(getTaxRate()));

  const save = async () => {
    // an emptied field makes no branch free of tax: whoever means that types 0
    const rate = shown().trim() === "" ? undefined : readTypedRate(shown());
    const isRate = rate !== undefined && rate >= 0 && rate <= 100;
    error = isRate ? "" : "Please enter a valid tax rate between 0 and 100.";
    isSaving = isRate;
    redraw();
    if (!isRate) return;
    try {
      await saveTaxRate(rate);
      saved(rate);
    } catch (reason) {
      error = failureText(reason, `The tax rate stays at ${getTaxRate()}%. `);
    }
    typed = undefined;
    isSaving = false;
    redraw();
  };
  /** An emptied field is perhaps only on its way to another rate. */
  const leaveField = () => {
    if (typed !== undefined && typed.trim() !== "" && !isSaving) void save();
  };

  return {
    view: () => html`<div class="tax-rate" @change=${leaveField}>
      ${form(
        save,
        html`${numberField({
          name: "taxRateInput",
          label: "Tax Rate (%):",
          placeholder: "8.0",
          after: "%",
          error,
          value: shown(),
          disabled: isSaving,
          hint: "This tax rate applies to all apps (kiosk, register, public-kiosk).",
          onInput: (text) => {
            typed = text;
            error = "";
            redraw();
          },
        })}
        ${button({ label: "Save Tax Rate", busy: isSaving })}`,
      )}
    </div>`,
    end: taxRateChanged.listen(redraw),
  };
}

export function openTaxRate(): void {
  const close = () => {
    rateForm.end();
    modal.close();
  };
  const saved = (rate: number) => {
    sayRate(rate);
    close();
  };
  const rateForm = createTaxRateForm(() => modal.redraw(), saved);
  const modal = openModal({ title: "Tax Rate", onDismiss: close, content: rateForm.view });
}
