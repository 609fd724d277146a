/*
 * Keeps and draws the settings of the one receipt printer that this device uses. The switch, the
 * cards and the fields all lead to change, which stores the new config, takes it over into printer
 * and shares it a second later. Creation does not look for installed printers, so the caller has
 * to call load; until its first answer the view shows only a waiting line. View, summary and test
 * read the same printer and installed, which therefore have to be set before a redraw.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { readNumber } from "../../../base/money";
import { SECOND } from "../../../base/time";
import { button } from "../../../ui/controls/button";
import { type Choice, radioCards, switchBox } from "../../../ui/controls/choices";
import { numberField, textField } from "../../../ui/controls/field";
import { getRestaurantContext } from "../../identity/context";
import { isOnAndroid } from "../../platform/android";
import { isInAndroidApp } from "../../platform/host";
import { saveCounterPrinter } from "../branch-settings";
import { ownPrinterId, storeOwnPrinter } from "../own-printer";
import { getStoredProfile, loadPrinterConfig } from "../profiles";
import { getRoute } from "../routes";
import { type PaperName, type PrinterConfig, paperNamed, paperOf, papersFor } from "../rules/printer-config";
import { testConnection } from "../test-prints";
import { type InstalledPrinters, makesFiles, readInstalledPrinters } from "../transports/installed-printers";
import { createStatus } from "./status";

/**
 * Stands among the card values beside real printer names, so choose compares with it before it
 * takes a value for a name.
 */
const IN_NETWORK = "network:";

const PAPER_HINTS: Record<PaperName, string> = {
  "80": "As wide as a hand",
  "80-42": "When prices stand on the next line",
  "58": "As wide as three fingers",
};

interface ReceiptPrinterOptions {
  redraw: () => void;
  /** Whether a device of the kitchen prints this counter's receipts. */
  isPrintedInKitchen: () => boolean;
}

/** The printer of this counter: choose it, test it, done. What is chosen holds at once. */
export function createReceiptPrinter({ redraw, isPrintedInKitchen }: ReceiptPrinterOptions) {
  const status = createStatus(redraw);
  const { say } = status;
  // Undefined until the first look has ended. That differs from an answer whose ok is false, when
  // the print service did not reply.
  let installed: InstalledPrinters | undefined;
  let isLooking = false;
  let isTesting = false;
  let printer = findPrinter();
  /** As typed: an empty field is on its way to another number. */
  let typedPort: string | undefined;
  let sharing: ReturnType<typeof setTimeout> | undefined;

  // A later look leaves the former answer in place while it runs, so the controls stay and only
  // the button turns busy.
  const load = async () => {
    isLooking = true;
    redraw();
    installed = await readInstalledPrinters();
    isLooking = false;
    redraw();
  };
  const change = (fields: Partial<PrinterConfig>) => {
    // Later spreads win: fields overrides both the stored config and the emptied name.
    const next = { ...printer, name: "", ...fields };
    // Storing comes first: when it fails, printer keeps its old values and no new sharing is
    // scheduled.
    if (!storeOwnPrinter(next)) return say("This device has no room to save its printer.", "error");
    printer = next;
    say(next.enabled ? "Saved. Tap Test print to see whether paper comes out." : "Saved.", "ok");
    // an address changes with every key
    clearTimeout(sharing);
    // Each change restarts the second, so ten keys typed without a longer pause are shared once.
    // The branch is read now and not when the timer fires, so a switch of branch in between does
    // not redirect the call.
    sharing = setTimeout(saveCounterPrinter, SECOND, getRestaurantContext().branch);
  };
  const choose = (value: string) => {
    if (value === IN_NETWORK) {
      const connectionType = isInAndroidApp() ? "networkandroid" : "network";
      // An empty printerName marks a network printer in the rest of the view. The ipAddress is
      // left alone, so an address entered earlier shows again.
      return change({ enabled: true, connectionType, outputMode: "raw", printerName: "" });
    }
    // Turned away before change is reached, so the earlier choice stays stored and chosen.
    if (makesFiles(value)) {
      return say(
        `"${value}" saves files and prints nothing. Choose the printer that has the paper roll.`,
        "error",
      );
    }
    // A printer chosen before stays on offer even when the service does not answer. No output mode
    // is known then, and "gdi" is taken.
    const outputMode = installed?.ok ? installed.outputMode : "gdi";
    change({ enabled: true, connectionType: "usb", outputMode, printerName: value });
  };
  const test = async () => {
    if (isTesting) return;
    if (!printer.enabled) return say("Choose the printer first.", "error");
    if (printer.printerName === "" && printer.ipAddress === "")
      return say("Enter the printer's address first.", "error");
    // The flag changes before say, here and after the answer, because say redraws and the button
    // shows the flag.
    isTesting = true;
    say("Printing…");
    const result = await testConnection(printer);
    isTesting = false;
    if (!result.success) return say(result.help, "error");
    const cable = printer.printerName === "" ? "the network" : "this computer";
    say(
      `Sent. When the test has come out, everything is set up. If nothing comes out: is the printer switched on, has it paper, and does its cable sit firmly in the printer and lead to ${cable}?`,
      "ok",
    );
  };

  /** Replaced, or the computer is a new one. */
  const isGone = () =>
    printer.printerName !== "" && installed?.ok === true && !installed.printers.includes(printer.printerName);

  // The stored printer gets a card of its own when the list lacks it, so that the choice stays
  // visible. With "Bar" installed and "Till" stored, the cards are Bar, Till as no longer
  // installed, and the network. Without an answer from the service they are Till as chosen before,
  // and the network.
  function choices(): Choice[] {
    const names = installed?.ok ? installed.printers : [];
    const { printerName } = printer;
    return [
      ...names.map((name) => ({
        value: name,
        label: name,
        hint: makesFiles(name) ? "Saves files, prints nothing" : "Installed on this computer",
      })),
      ...(printerName !== "" && !names.includes(printerName)
        ? [
            {
              value: printerName,
              label: printerName,
              hint: isGone() ? "No longer installed here" : "Chosen before",
            },
          ]
        : []),
      { value: IN_NETWORK, label: "Another printer", hint: "In the network, by its address" },
    ];
  }

  return {
    load: () => void load(),
    /** Somebody or something else has changed the printers. */
    refresh() {
      // Only takes over what is stored; the caller has to redraw.
      printer = findPrinter();
    },
    /** Where this counter's receipts come out, at the top of a long page, and the way to change it. */
    summary(change: () => void): TemplateResult | undefined {
      if (ownPrinterId() === "") return undefined;
      const { enabled, printerName, ipAddress } = printer;
      const place = printerName || ipAddress;
      // With "Till" stored and only "Bar" installed, isGone holds and the text says that Till is
      // not installed. Until a look has succeeded isGone is false, so a stored printer counts as
      // set.
      const isSet = enabled && place !== "" && !isGone();
      // The kitchen is asked first, so its answer hides whatever printer is stored here.
      const text = isPrintedInKitchen()
        ? "This counter's receipts come out in the kitchen."
        : isSet
          ? html`This counter's receipts come out of <b>${place}</b> on ${paperOf(printer).label}.`
          : enabled && place !== ""
            ? html`<span>This counter's receipts go to <b>${place}</b>, which is not installed on this computer.</span>`
            : "This counter has no receipt printer yet.";
      return html`<p>${text}</p>
        ${button({ label: isSet ? "Change or test" : "Choose a printer", sign: "printer", onTap: change })}`;
    },
    view: (): TemplateResult => html`<h2>Receipt printer</h2>
      ${ownPrinterId() === "" ? html`<p>Only a device of the restaurant has a printer of its own. This browser is none.</p>` : controls()}`,
  };

  function controls(): TemplateResult {
    // what can be tapped before they are there would move under the finger
    if (!installed) return html`<p role="status">Looking for this computer's printers…</p>`;
    // The port field prefers typedPort to this port: an entry that reads as 0 is stored as 9100,
    // while the field keeps what was typed.
    const { enabled, printerName, ipAddress, port } = printer;
    const isInNetwork = printerName === "" && ipAddress !== "";
    // A stored address keeps the network fields open even while printing is switched off. With
    // neither name nor address they open only when printing is on.
    const isOpen = isInNetwork || (printerName === "" && enabled);
    const missing = whatIsMissing(installed);
    return html`${switchBox({
      label: "Print receipts at this counter",
      checked: enabled,
      onChange: (checked) => change({ enabled: checked }),
    })}
      ${radioCards({
        label: "Printer",
        name: "receipt-printer",
        options: choices(),
        onChoose: choose,
        chosen: isOpen ? IN_NETWORK : printerName,
      })}
      ${missing ? html`<p role="status">${missing}</p>` : nothing}
      ${
        isOpen
          ? html`<div class="printers-fields">
              ${textField({
                label: "Address",
                name: "receipt-ip",
                value: ipAddress,
                placeholder: "192.168.1.50",
                // as with any printer that is chosen
                onInput: (value) => change({ enabled: true, ipAddress: value.trim() }),
              })}
              ${numberField({
                label: "Port",
                name: "receipt-port",
                value: typedPort ?? String(port),
                placeholder: "9100",
                onInput(value) {
                  typedPort = value;
                  change({ port: readNumber(value) || 9100 });
                },
              })}
            </div>`
          : nothing
      }
      ${radioCards({
        label: "Paper",
        name: "receipt-paper",
        chosen: paperOf(printer).value,
        options: papersFor(printer).map(({ value, label }) => ({ value, label, hint: PAPER_HINTS[value] })),
        onChoose: (value) => change(paperNamed(value)),
      })}
      <div class="printers-bar">
        ${button({ label: "Test print", sign: "printer", look: "main", large: true, busy: isTesting, onTap: () => void test() })}
        ${button({ label: "Look again", sign: "refresh", title: "Look for installed printers again", large: true, busy: isLooking, onTap: () => void load() })}
      </div>
      ${status.view()}`;
  }
}

/** Why the right printer may not be among those to choose from. */
function whatIsMissing(installed: InstalledPrinters): string {
  // it reaches printers by itself, and only in the network
  if (isInAndroidApp()) return "";
  if (!installed.ok) {
    return "The print service of this computer does not answer, so its printers are not known. Start Zel Printer Service, then tap Look again.";
  }
  // This also holds for an empty list, so no printer at all and nothing but file makers lead to
  // the same advice. One real printer is enough for silence.
  if (!installed.printers.every(makesFiles)) return "";
  if (installed.outputMode === "raw") {
    return "No receipt printer is installed on this computer. On Windows, choose one in the network. Elsewhere plug its cable into this computer, switch it on and install it, then tap Look again.";
  }
  return "No receipt printer is installed on this computer. Plug its cable into this computer, switch it on and install it in Windows, then tap Look again.";
}

function findPrinter(): PrinterConfig {
  // Without a route, or without a stored profile for it, the general printer config is used, so
  // there is a config to draw in either case.
  return getStoredProfile(getRoute(isOnAndroid() ? "panelapk" : "panel") ?? "") ?? loadPrinterConfig();
}
