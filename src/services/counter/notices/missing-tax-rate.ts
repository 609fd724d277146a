import { showToast } from "../../../ui/overlays/toast";
import { getTaxRate, isTaxRateMissing, taxRateChanged } from "../../orders/tax-rate";
import { showPanelWarningBanner } from "./warning-banner";

/** A new branch would charge a tax that nobody has chosen, and somebody notices when the year is over. */
export function tellOfMissingTaxRate(): void {
  let takeAway = () => {};
  const tell = () => {
    takeAway();
    if (!isTaxRateMissing()) return;
    const work = () =>
      import("../../orders/views/tax-rate").then(
        ({ openTaxRate }) => openTaxRate(),
        () => showToast("This could not be opened. Check the connection, then try again.", "error"),
      );
    takeAway = showPanelWarningBanner(
      `Nobody has set this branch's tax rate: its orders are charged ${getTaxRate()}%. Set it before the first order.`,
      { persist: false, action: { label: "Set tax rate", work } },
    );
  };
  taxRateChanged.listen(tell);
  tell();
}
