import { readNumber } from "../../src/base/money";
import { textOf } from "../../src/base/text";
import { NO_DRIVERS, UNSURE } from "../../src/services/printing/rules/result";
import { printInstalled } from "./installed";
import { printInNetwork } from "./network";

/** The last job of each printer. */
const turns = new Map<string, Promise<void>>();

/**
 * To a printer of the restaurant, one job at a time for each. Throws why it did not come out, or that nobody knows. Whoever
 * has hung up before its turn will ask for the job again, so it must not come out now.
 */
export function sendJob(request: Record<string, unknown>, isWanted: () => boolean): Promise<void> {
  const name = textOf(request.printerName);
  const host = textOf(request.ipAddress);
  const port = readNumber(request.port) ?? 0;
  if (request.mode === "gdi") throw new Error(NO_DRIVERS);
  const data = Uint8Array.from(request.data as number[]);
  const print = async () => {
    if (!isWanted()) throw new Error(UNSURE);
    return name ? printInstalled(name, data) : printInNetwork(host, port, data, isWanted);
  };
  const printer = name || `${host}:${port}`;
  const turn = (turns.get(printer) ?? Promise.resolve()).then(print, print);
  turns.set(printer, turn);
  return turn;
}

/** Ends once no printer has a job. */
export async function allSent(): Promise<void> {
  await Promise.allSettled(turns.values());
}
