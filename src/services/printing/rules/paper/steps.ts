/**
 * What a printer is told, in order. One list serves every printer: `escpos.ts` turns it into bytes,
 * `driver-lines.ts` into the styled lines that a printer's driver draws.
 */
export type Step =
  /** Normal type at the left; the first step of every paper. */
  | { step: "reset" }
  | { step: "align"; align: Align }
  | { step: "size"; size: TypeSize }
  | { step: "bold"; on: boolean }
  /** The printer's usual spacing without a number of dots. */
  | { step: "lineSpacing"; dots?: number }
  | { step: "text"; text: string }
  /** `rightText` is a price that a driver may draw at the right edge. */
  | { step: "lineEnd"; rightText?: string }
  | { step: "feed"; lines: number }
  | { step: "cut" };

export type Align = "left" | "center" | "right";

export interface TypeSize {
  /** Exact, for drivers; a printer has only the steps below. */
  percent: number;
  small: boolean;
  width: number;
  height: number;
}

/** Adds text from outside. Its control characters print as blanks: no name can write a line of its own. */
export function write(steps: Step[], text: string): void {
  if (text !== "") steps.push({ step: "text", text: text.replace(/\p{Cc}/gu, " ") });
}

export function writeLine(steps: Step[], text: string): void {
  write(steps, text);
  steps.push({ step: "lineEnd" });
}

/** A paper of plain lines, as the test prints are. */
export function plainPaper(lines: string[]): Step[] {
  const steps: Step[] = [];
  for (const line of lines) writeLine(steps, line);
  return steps;
}
