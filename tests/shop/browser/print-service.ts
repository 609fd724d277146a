import type { Random } from "../../../local/demo/random";
import { MINUTE, SECOND } from "../../../src/base/time";
import { readPaper } from "../../../src/services/printing/rules/paper/drawing/paper";
import type { CardRequest } from "../cloud/cloud";
import type { Later } from "./window";

export interface PrintJob extends CardRequest {
  signal?: { limit: number };
}

/** What becomes of a job in trouble. Whoever sent it hears nothing of a ticket whose answer is lost. */
const FATES = ["service is off", "out of paper", "answer lost"] as const;

/** The program that passes a counter's jobs to its printers, and the papers that came out of them. */
export class PrintService {
  /** How often something happens to a job, from 0 to 1. */
  trouble = 0;
  /** Each as its lines read. */
  readonly papers: string[][] = [];

  constructor(
    private readonly random: Random,
    private readonly tell: (what: string) => void,
    private readonly hasPrinter: (address: string) => boolean,
  ) {}

  /** Without a job it is only asked which printers its computer has: here all of them are in the network. */
  answer(request: PrintJob, later: Later): Promise<object> {
    if (request.body !== undefined) return this.print(request, later);
    const answer = { ok: true, json: async () => ({ printers: [] }) };
    return new Promise((resolve) => later(10, () => resolve(answer)));
  }

  private print({ body = "", signal }: PrintJob, later: Later): Promise<object> {
    const fate = this.random.chance(this.trouble) ? this.random.pick(FATES) : undefined;
    if (fate) this.tell(`prints: ${fate}`);
    return new Promise((resolve, reject) => {
      later(signal?.limit ?? MINUTE, () => reject(new DOMException("No answer in time.", "TimeoutError")));
      if (fate === "service is off") {
        later(10, () => reject(new TypeError("Failed to fetch")));
        return;
      }
      const { ipAddress, data } = JSON.parse(body);
      const isThere = this.hasPrinter(ipAddress);
      const isPrinted = isThere && fate !== "out of paper";
      if (isPrinted) {
        const lines = readPaper(data);
        this.papers.push(lines.flatMap((line) => (line.kind === "text" ? [line.text] : [])));
      }
      const answer = isPrinted
        ? { success: true }
        : { success: false, error: isThere ? "The printer has no paper." : "The printer is switched off." };
      if (fate === "answer lost") return;
      later(this.random.whole(50, 2 * SECOND), () =>
        resolve({ ok: true, status: 200, text: async () => JSON.stringify(answer) }),
      );
    });
  }
}
