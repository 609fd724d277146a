/*
 * Lets a device choose and test its own receipt printer, either an installed one or one reached by
 * its address. Each choice goes through `change()`, which stores the whole configuration and takes
 * it into `printer` only once that has worked, so the page and the test use what is stored. The
 * installed printers are read apart from that by `load()`, and the page can be drawn without them.
 * `refresh()` reads the printer again but leaves the drawing to its caller.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { readNumber } from "../../../../base/money";
import { getRestaurantContext } from "../../../../services/identity/context";
import { isOnAndroid } from "../../../../services/platform/android";
import { ownPrinterId, storeOwnPrinter } from "../../../../services/printing/own-printer";
import { getProfile, loadPrinterConfig } from "../../../../services/printing/profiles";
import { getRoute } from "../../../../services/printing/routes";
import { isNarrow, type PrinterConfig } from "../../../../services/printing/rules/printer-config";
import { shareOwnPrinter } from "../../../../services/printing/share-own-printer";
import { testConnection } from "../../../../services/printing/test-prints";
import { isInAndroidApp } from "../../../../services/printing/transports/android";
import {
  type InstalledPrinters,
  makesFiles,
  readInstalledPrinters,
} from "../../../../services/printing/transports/installed-printers";
import { button } from "../../../../ui/controls/button";
import { type Choice, radioCards, switchBox } from "../../../../ui/controls/choices";
import { numberField, textField } from "../../../../ui/controls/field";
import { createStatus } from "./status";

/**
 * Stands among the printer names as a value of the same radio group, so `choose()` has to look for
 * it before it treats a value as a name.
 */
const IN_NETWORK = "network:";

/** The printer of this counter: choose it, test it, done. What is chosen holds at once. */
export function createReceiptPrinter(redraw: () => void) {
  const status = createStatus(redraw);
  const { say } = status;
  let installed: InstalledPrinters | undefined;
  let isTesting = false;
  let printer = findPrinter();

  const load = async () => {
    // Emptied before the first redraw, so that names from an earlier look do not stand there as
    // current while the new look is under way.
    installed = undefined;
    redraw();
    installed = await readInstalledPrinters();
    redraw();
  };
  const change = (fields: Partial<PrinterConfig>) => {
    // The old `name` is blanked with each change, as none of the callers here passes one.
    // Everything else that is not in `fields` is kept.
    const next = { ...printer, name: "", ...fields };
    // On failure `printer` keeps its former values and nothing is shared.
    if (!storeOwnPrinter(next)) return say("This device has no room to save its printer.", "error");
    printer = next;
    say(next.enabled ? "Saved. Tap Test print to see whether paper comes out." : "Saved.", "ok");
    // Not awaited: "Saved" speaks of this device alone and does not wait for the sharing.
    void shareOwnPrinter(getRestaurantContext().branch);
  };
  const choose = (value: string) => {
    // The empty `printerName` is what marks a network printer for `controls()`. Address and port
    // are not touched, so those entered earlier come back.
    if (value === IN_NETWORK) {
      const connectionType = isInAndroidApp() ? "networkandroid" : "network";
      return change({ enabled: true, connectionType, outputMode: "raw", printerName: "" });
    }
    // Refused before `change()`, so the printer chosen so far stays in force.
    if (makesFiles(value)) {
      return say(
        `"${value}" saves files and prints nothing. Choose the printer that has the paper roll.`,
        "error",
      );
    }
    change({ enabled: true, connectionType: "usb", outputMode: "gdi", printerName: value });
  };
  const test = async () => {
    // A second tap during a test would print twice. The same flag shows the button as busy, and it
    // is taken back before the result is said.
    if (isTesting) return;
    isTesting = true;
    say("Printing…");
    const result = await testConnection(printer);
    isTesting = false;
    if (result.success) say("Sent. When two lines have come out, everything is set up.", "ok");
    else say(result.help, "error");
  };

  function choices(): Choice[] {
    // The chosen printer keeps a card even if it is not among the installed ones. With "POS-80"
    // chosen and only "Office" found, the cards are "Office", "POS-80" as no longer installed, and
    // "Another printer". While the list is unknown, "POS-80" reads "Chosen before", since nothing
    // proves it gone.
    const names = installed?.ok ? installed.printers : [];
    const { printerName } = printer;
    const isGone = printerName !== "" && installed?.ok && !names.includes(printerName);
    return [
      ...names.map((name) => ({
        ...{ value: name, label: name },
        hint: makesFiles(name) ? "Saves files, prints nothing" : "Installed on this computer",
      })),
      ...(printerName !== "" && !names.includes(printerName)
        ? [
            {
              value: printerName,
              label: printerName,
              hint: isGone ? "No longer installed here" : "Chosen before",
            },
          ]
        : []),
      { value: IN_NETWORK, label: "Another printer", hint: "In the network, by its address" },
    ];
  }

  return {
    load: () => void load(),
    /** The branch's printers have changed. */
    refresh() {
      printer = findPrinter();
    },
    view: (): TemplateResult => html`<section class="settings-card" id="psReceiptPrinter">
      <h2>Receipt printer</h2>
      ${ownPrinterId() === "" ? html`<p>Only a device of the restaurant has a printer of its own. This browser is none.</p>` : controls()}
    </section>`,
  };

  // The address fields are open for a network printer that has an address, even if printing is
  // off. With neither name nor address they open only while printing is on, so an untouched,
  // disabled printer has no card chosen. A port that cannot be read as a number becomes 9100.
  function controls(): TemplateResult {
    const { enabled, printerName, ipAddress, port, paperWidth } = printer;
    const isInNetwork = printerName === "" && ipAddress !== "";
    const isOpen = isInNetwork || (printerName === "" && enabled);
    return html`${switchBox({
      ...{ label: "Print receipts at this counter", checked: enabled },
      onChange: (checked) => change({ enabled: checked }),
    })}
      ${radioCards({
        ...{ label: "Printer", name: "receipt-printer", options: choices(), onChoose: choose },
        chosen: isOpen ? IN_NETWORK : printerName,
      })}
      ${
        installed?.ok === false
          ? html`<p role="status">
              The print service of this computer does not answer, so its printers are not known. Start Zel Printer Service, then
              tap Look again.
            </p>`
          : nothing
      }
      ${
        isOpen
          ? html`<div class="printers-fields">
              ${textField({
                ...{ label: "Address", name: "receipt-ip", value: ipAddress, placeholder: "192.168.1.50" },
                onInput: (value) => change({ ipAddress: value.trim() }),
              })}
              ${numberField({
                ...{ label: "Port", name: "receipt-port", value: String(port) },
                onInput: (value) => change({ port: readNumber(value) ?? 9100 }),
              })}
            </div>`
          : nothing
      }
      ${radioCards({
        ...{ label: "Paper", name: "receipt-paper", chosen: isNarrow(paperWidth) ? "58" : "80" },
        options: [
          { value: "80", label: "80 mm", hint: "As wide as a hand" },
          { value: "58", label: "58 mm", hint: "As wide as three fingers" },
        ],
        onChoose: (value) => change({ paperWidth: Number(value) }),
      })}
      <div class="printers-bar">
        ${button({ label: "Test print", sign: "printer", look: "main", large: true, busy: isTesting, onTap: () => void test() })}
        ${button({ label: "Look again", sign: "refresh", title: "Look for installed printers again", large: true, onTap: () => void load() })}
      </div>
      ${status.view()}`;
  }
}

/**
 * The profile that the route of this kind of panel names comes first. Without a route the lookup
 * gets an empty id, and without a profile the general printer configuration is used.
 */
function findPrinter(): PrinterConfig {
  return getProfile(getRoute(isOnAndroid() ? "panelapk" : "panel") ?? "") ?? loadPrinterConfig();
}
