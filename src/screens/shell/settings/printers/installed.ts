/*
 * Draws the fields that say how a printer is reached, for any number of printers on one page. The
 * printer's values belong to the caller and go back through change; kept here are just the names
 * found on the computer and a status line, by printer id. Loading writes into that map and
 * redraws, and the next drawing reads the result from it.
 */
import { html, type TemplateResult } from "lit-html";
import type { ConnectionType } from "../../../../services/printing/rules/printer-config";
import { readInstalledPrinters } from "../../../../services/printing/transports/installed-printers";
import { button } from "../../../../ui/controls/button";
import { numberField, selectField, textField } from "../../../../ui/controls/field";

/** How a printer is reached: installed on the counter's computer, or in the network. */

interface Connected {
  connectionType: ConnectionType;
  printerName: string;
  ipAddress: string;
  /** As typed. */
  port: unknown;
}

/**
 * The wording comes from the caller; unreachable is used when a failed reading brings no error
 * text of its own.
 */
interface Loading {
  loading: string;
  unreachable: string;
  found(count: number): string;
}

interface ConnectionFields {
  /** Unique on the page. */
  name: string;
  texts: Loading;
  redraw(): void;
  test(printerId: string): void;
}

const CONNECTIONS = [
  { value: "usb", label: "USB" },
  { value: "networkandroid", label: "TCP" },
  { value: "network", label: "Network" },
];

/**
 * Call it once and keep the function it returns: a second call starts with an empty map and
 * forgets the loaded names.
 */
export function createConnectionFields({ name, texts, redraw, test }: ConnectionFields) {
  const found = new Map<string, { names: string[]; status: string }>();

  // Names from an earlier reading stay as suggestions while a new one runs and also after it
  // failed, since say falls back to them. A successful answer replaces them, even with an empty
  // list.
  async function load(printerId: string): Promise<void> {
    const names = found.get(printerId)?.names ?? [];
    const say = (status: string, next = names) => {
      found.set(printerId, { names: next, status });
      redraw();
    };
    say(texts.loading);
    const answer = await readInstalledPrinters();
    if (answer.ok) say(texts.found(answer.printers.length), answer.printers);
    else say(answer.error || texts.unreachable);
  }

  return (id: string, printer: Connected, change: (fields: Partial<Connected>) => void): TemplateResult => {
    const { connectionType, printerName, ipAddress, port } = printer;
    const { names = [], status = "" } = found.get(id) ?? {};
    // The id keeps the names of several printers apart: name "kp", id "a1" and part "port" give
    // "kp-a1-port".
    const field = (part: string) => `${name}-${id}-${part}`;
    const testButton = button({ label: "Test", sign: "printer", onTap: () => test(id) });
    // USB is picked by printer name, both other connections take an address and a port. The port
    // is shown as it was typed, and an absent one as an empty field.
    const where =
      connectionType === "usb"
        ? html`<div class="printers-buttons">${button({ label: "Load", sign: "refresh", onTap: () => void load(id) })}</div>
            ${textField({
              label: "Pick",
              name: field("printer"),
              value: printerName,
              placeholder: "Printer name",
              suggestions: names,
              hint: status,
              onInput: (value) => change({ printerName: value }),
            })}
            <div class="printers-buttons">${testButton}</div>`
        : html`${textField({
            label: "IP",
            name: field("ip"),
            value: ipAddress,
            placeholder: "192.168.1.50",
            onInput: (value) => change({ ipAddress: value }),
          })}
            ${numberField({
              label: "Port",
              name: field("port"),
              value: String(port ?? ""),
              onInput: (value) => change({ port: value }),
            })}
            <div class="printers-buttons">${testButton}</div>`;
    // The output shown follows from the connection alone: GDI for USB, Raw for the other two.
    return html`${selectField({
      label: "Connection",
      name: field("connection"),
      value: connectionType,
      options: CONNECTIONS,
      onInput: (value) => change({ connectionType: value as ConnectionType }),
    })}
      <p class="printers-output"><b>Output</b> <span>${connectionType === "usb" ? "GDI" : "Raw"}</span></p>
      ${where}`;
  };
}
