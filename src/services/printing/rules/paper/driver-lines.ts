import type { Align, Step } from "./steps";

/** A line as the print service hands it to a printer's driver. */
export interface DriverLine {
  text: string;
  align: Align;
  bold: boolean;
  /** Percent of the job's base size. */
  scalePct: number;
  /** The line's runs, when it has text; joined they are `text`. */
  segments?: DriverSegment[];
  /** A price to draw at the right edge; `text` may end with it too, for services that cannot do that. */
  rightText?: string;
}

interface DriverSegment {
  text: string;
  bold: boolean;
  scalePct: number;
}

export function toDriverLines(steps: Step[]): DriverLine[] {
  const lines: DriverLine[] = [];
  let align: Align = "left";
  let bold = false;
  let scalePct = 100;
  let segments: DriverSegment[] = [];

  const endLine = (rightText?: string) => {
    const last = segments.pop();
    const text = last?.text.trimEnd();
    if (last && text) segments.push({ ...last, text });
    const worded = segments.filter((segment) => segment.text.trim() !== "");
    lines.push({
      text: segments.map((segment) => segment.text).join(""),
      align,
      bold: worded.length > 0 ? worded.every((segment) => segment.bold) : bold,
      scalePct,
      ...(segments.length > 0 && { segments }),
      ...(rightText && { rightText }),
    });
    segments = [];
  };

  for (const step of steps) {
    if (step.step === "reset") [align, bold, scalePct] = ["left", false, 100];
    else if (step.step === "align") align = step.align;
    else if (step.step === "bold") bold = step.on;
    else if (step.step === "size") {
      // a printer's size command also ends bold type
      bold = false;
      scalePct = Math.min(1_000, Math.max(10, step.size.percent));
    } else if (step.step === "text") segments.push({ text: step.text, bold, scalePct });
    else if (step.step === "lineEnd") endLine(step.rightText);
    else if (step.step === "feed") for (let line = 0; line < step.lines; line++) endLine();
  }
  if (segments.length > 0) endLine();
  return lines;
}
