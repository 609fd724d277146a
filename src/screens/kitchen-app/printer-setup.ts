import { html, render } from "lit-html";
import { button } from "../../ui/controls/button";

/** The counter's printer setup, as another app of the restaurant shows it: in a frame of another origin. */
export function openPrinterSetup(): void {
  const place = document.createElement("div");
  place.className = "kitchen-printer-setup";
  render(
    html`${button({ label: "Done", look: "main", onTap: () => place.remove() })}
      <iframe title="Printer setup" src=${setupAddress()}></iframe>`,
    place,
  );
  document.body.append(place);
}

/** By the other name of this machine, where it has one. */
function setupAddress(): string {
  const address = new URL("zuriz-ivere.html?psPrinterSetupEmbed=1", location.href);
  if (address.hostname === "localhost") address.hostname = "127.0.0.1";
  else if (address.hostname === "127.0.0.1") address.hostname = "localhost";
  return address.href;
}
