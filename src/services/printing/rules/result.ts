import type { PrinterConfig } from "./printer-config";

/** What became of a print, a test or a pulse for the cash drawer. Printed is only what a transport has taken. */
export type PrintResult = ({ success: true; message: string } | PrintFailure) & {
  /** The profile that printed; empty when the purpose has no route. */
  profileId?: string;
  /** Set when a kitchen ticket was also tried on the profile `kitchen`: the one that its route names. */
  routedProfileId?: string;
  fallbackUsed?: boolean;
  fallbackTried?: boolean;
};

export interface PrintFailure {
  success: false;
  /** Also compared by its words: print jobs and other screens know these texts. */
  error: string;
  /** For the person who waits for the paper: which printer, and what to do. */
  help: string;
}

/** What a service says of a job that was sent, of which nobody knows whether it has come out. */
export const UNSURE = "Proxy timeout";

/** A print service without drivers says that of their lines. The printer's own commands it takes. */
export const NO_DRIVERS = "Printers of this computer take their own commands only.";

/** The print service of the computer did not answer; each browser has words of its own for that. */
const NO_SERVICE =
  /failed\/unreachable|no proxy configured|failed to fetch|fetch failed|load failed|networkerror|gdi proxy|websocket/;

/** How to see whether a late job came out after all. */
export const NO_TICKET = "no ticket has come out";

const ADVICE: [found: RegExp, advice: string][] = [
  [/disabled|not enabled|not configured/, "is switched off. Switch it on in Settings, Printer Setup."],
  [
    /virtual pdf/,
    "would save a file instead of printing. Choose another printer in Settings, Printer Setup.",
  ],
  [/windows printer name/, "has no printer chosen. Choose one in Settings, Printer Setup."],
  [/missing printer ip/, "has no network address. Enter it in Settings, Printer Setup."],
  [/kitchen apk/, "prints from the kitchen app only. Install the newest version of the app."],
  [/network android/, "did not answer. Check that it is on, has paper and is on the same Wi-Fi."],
  [/out of paper|no paper|paper end/, "is out of paper. Put in a new roll, then try again."],
  [
    /no printer named/,
    "is no longer installed on this computer. Check its cable, or choose another one in Settings, Printer Setup.",
  ],
  [/is switched off/, "has no power. Switch it on, push its cables in firmly, then try again."],
  [/(proxy|websocket|kitchen) timeout/, `did not answer in time. If ${NO_TICKET}, try again.`],
  [
    NO_SERVICE,
    "was not reached: the print service of the counter's computer does not answer. Start Zel Printer Service, then try again.",
  ],
];

/** Names that a counter's printer gets by itself. Printer Setup, where somebody looks for it, calls it by what it is. */
const RECEIPT_PRINTER = /^(customer|panel) receipt$|apk \(direct tcp\)$/i;

/** Whether the ticket may have come out after all: then only a person who has looked may print it again. */
export const mayHavePrinted = ({ success = false, error = "" }: { success?: boolean; error?: string }) =>
  success || /\btimed?[ -]?out\b/i.test(error);

/** Whether the computer has no way to the printer. Nothing came out, and another one may print it. */
export const hasNoWayToPrinter = ({ error = "" }: { error?: string }) =>
  !mayHavePrinted({ error }) &&
  (/no printer named|not configured for printer/i.test(error) || NO_SERVICE.test(error.toLowerCase()));

export function printFailure(error: string, config?: Partial<PrinterConfig>): PrintFailure {
  const name = config?.name || config?.printerName || "The printer";
  const printer = RECEIPT_PRINTER.test(name) ? "The receipt printer" : name;
  const advice = ADVICE.find(([found]) => found.test(error.toLowerCase()))?.[1];
  const reason = error.replace(/^proxy http \d+: /i, "").replace(/\.?$/, ".");
  const help = advice ?? `did not print: ${reason} Check it, then try again.`;
  return { success: false, error, help: `${printer} ${help}` };
}
