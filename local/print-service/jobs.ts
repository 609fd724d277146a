import { isRecord, recordOf, textOf } from "../../src/base/text";
import { drawLines } from "../../src/services/printing/rules/paper/drawing/driver-lines";
import { readPaper } from "../../src/services/printing/rules/paper/drawing/paper";
import type { PaperLine } from "../../src/services/printing/rules/paper/drawing/roll";
import type { DriverLine } from "../../src/services/printing/rules/paper/driver-lines";
import { paperChars } from "../../src/services/printing/rules/printer-config";
import type { Printer } from "./printers";

/** A job as it arrived and as it looks on paper. */
export interface Job {
  id: number;
  /** Milliseconds since the epoch. */
  time: number;
  printer: string;
  paperWidth: number;
  way: "printer driver" | "direct" | "from the Android app" | "saved as a file";
  /** The request's own fields: bytes in `data`, or driver lines in `lines`. */
  request: Record<string, unknown>;
  paper: PaperLine[];
}

/** The printers are those that have their paper on the page alone. Throws when nothing can be printed of it. */
export function readJob(request: unknown, printers: Printer[]): Omit<Job, "id" | "time"> {
  if (!isRecord(request)) throw new Error("The job is not a record.");
  const name = textOf(request.printerName);
  const address = `${textOf(request.ipAddress)}:${textOf(request.port)}`;
  const printer = printers.find((one) => (name ? one.name === name : one.address === address));
  if (request.mode === "gdi") {
    if (!Array.isArray(request.lines)) throw new Error("The job has no lines.");
    const paperWidth = Number(request.paperWidth);
    const paper = drawLines(
      request.lines as DriverLine[],
      Number(request.fontSize),
      paperChars({ paperWidth }),
    );
    return { printer: name, paperWidth, way: printer?.makesFiles ? FILE : "printer driver", request, paper };
  }
  if (!Array.isArray(request.data)) throw new Error("The job has no bytes.");
  const paperWidth = printer?.paperWidth ?? 80;
  const paper = readPaper(request.data as number[], paperChars({ paperWidth }));
  const way = printer?.makesFiles ? FILE : "direct";
  return { printer: name || (printer?.name ?? address), paperWidth, way, request, paper };
}

const FILE = "saved as a file";

/** What the Android app sends to a printer in the network by itself. */
export function readAppJob(request: unknown, printers: Printer[]): Omit<Job, "id" | "time"> {
  const { host, port, data, encoding } = recordOf(request);
  if (encoding !== "base64") throw new Error(`The app does not know the encoding "${textOf(encoding)}".`);
  const bytes = [...Buffer.from(textOf(data), "base64")];
  return { ...readJob({ ipAddress: host, port, data: bytes }, printers), way: "from the Android app" };
}
