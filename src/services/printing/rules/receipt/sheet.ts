import { readNumber } from "../../../../base/money";
import { wordOf } from "../../../../base/text";
import { type Align, type Step, type TypeSize, write, writeLine } from "../paper/steps";
import {
  completeConfig,
  drivesPrinter,
  isNarrow,
  type PrinterConfig,
  paperChars,
  type SectionKey,
} from "../printer-config";
import { blanks, wholeBetween, wrapText } from "../text";
import { letterWidth, normalSize, sizeOf } from "./type-size";

/** A ticket while it is laid out: its settings, its measures in characters of normal type, its steps so far. */
export interface Sheet {
  config: PrinterConfig;
  steps: Step[];
  /** Whether a printer's driver draws it, in type of any size. */
  driven: boolean;
  paperChars: number;
  /** Stands before every left-aligned line. */
  leftPad: string;
  rightMargin: number;
}

export function openSheet(settings: Partial<PrinterConfig>): Sheet {
  const config = completeConfig(settings);
  const driven = drivesPrinter(config);
  const margin = sideMargin(config);
  const shift = leftShift(config);
  return {
    config,
    steps: [{ step: "reset" }],
    driven,
    paperChars: driven ? driverCapacity(config) : paperChars(config),
    leftPad: blanks(margin + shift),
    // a shifted ticket runs to the right edge, and the printer wraps what does not fit
    rightMargin: shift > 0 ? 0 : margin,
  };
}

/** Printers keep a margin of about two characters themselves. */
export function sideMargin(config: PrinterConfig): number {
  return Math.max(0, wholeBetween(config.contentMarginChars ?? 2, 0, 8, 0) - 2);
}

export function leftShift(config: PrinterConfig): number {
  return wholeBetween(config.leftShiftChars ?? 0, 0, 16, 0);
}

/** The base size of a driver's job in points. */
export function driverPoints(config: PrinterConfig): number {
  const own = readNumber(config.gdiFontSize) ?? 0;
  if (own > 0) return own;
  const general = readNumber(config.fontSize) ?? 0;
  return general > 0 && general <= 120 ? general : 12;
}

/** A driver's type is as wide as its points say: about half its height. */
function driverCapacity(config: PrinterConfig): number {
  const printableMm = isNarrow(config.paperWidth) ? 48 : 72;
  const charMm = Math.max(0.1, (0.52 * driverPoints(config) * 25.4) / 72);
  return Math.max(12, Math.floor(printableMm / charMm));
}

/** Characters of this size that the paper holds. */
export function charsAcross({ driven, paperChars }: Sheet, size: TypeSize): number {
  return Math.floor(
    driven ? (paperChars * 100) / Math.max(100, size.percent) : paperChars / letterWidth(size),
  );
}

/** What the margins leave of a line. */
export function withinMargins({ leftPad, rightMargin }: Sheet, chars: number): number {
  return Math.max(10, chars - leftPad.length - rightMargin);
}

/** The characters of this size that stand on a line between the margins. */
export function charsAt(sheet: Sheet, size: TypeSize): number {
  return withinMargins(sheet, charsAcross(sheet, size));
}

export function isBold(sheet: Sheet, key: SectionKey): boolean {
  return ["bold", "b", "700", "800", "900", "true"].includes(
    wordOf(String(sheet.config.contentFontWeight[key])),
  );
}

export function setAlign(sheet: Sheet, align: Align): void {
  sheet.steps.push({ step: "align", align });
}

export function setSize(sheet: Sheet, size: TypeSize): void {
  sheet.steps.push({ step: "size", size });
}

export function setNormalSize(sheet: Sheet): void {
  setSize(sheet, normalSize(sheet.config));
}

export function setBold(sheet: Sheet, on: boolean): void {
  sheet.steps.push({ step: "bold", on });
}

/** Writes in a section's weight, and leaves no bold type behind. */
export function inWeight(sheet: Sheet, key: SectionKey, writeBody: () => void): void {
  const bold = isBold(sheet, key);
  setBold(sheet, bold);
  writeBody();
  if (bold) setBold(sheet, false);
}

/** A line of the ticket, after the left margin. */
export function line(sheet: Sheet, text: string): void {
  writeLine(sheet.steps, sheet.leftPad + text);
}

/** A part of a line in a section's size and weight. */
export function fragment(sheet: Sheet, key: SectionKey, text: string): void {
  setSize(sheet, sizeOf(sheet.config, key));
  inWeight(sheet, key, () => write(sheet.steps, text));
}

/** Text in a section's size and weight, cut into lines that fit. It cannot begin one by itself. */
export function sectionLine(sheet: Sheet, key: SectionKey, text: string, align: Align = "left"): void {
  const whole = text.replace(/\s*[\r\n]\s*/g, " ").trim();
  if (whole === "") return;
  writeSection(sheet, key, align, wrapText(whole, charsAt(sheet, sizeOf(sheet.config, key))));
}

function writeSection(sheet: Sheet, key: SectionKey, align: Align, lines: string[]): void {
  setAlign(sheet, align);
  setSize(sheet, sizeOf(sheet.config, key));
  inWeight(sheet, key, () => {
    for (const text of lines) {
      if (align === "left") line(sheet, text.trim());
      else {
        setAlign(sheet, align);
        writeLine(sheet.steps, text.trim());
      }
    }
  });
  setNormalSize(sheet);
}

/** A rule across the paper. */
export function rule(sheet: Sheet, character: "-" | "="): void {
  setAlign(sheet, "left");
  setNormalSize(sheet);
  ruleLine(sheet, character);
}

export function ruleLine(sheet: Sheet, character: "-" | "="): void {
  line(sheet, character.repeat(charsAt(sheet, normalSize(sheet.config))));
}
