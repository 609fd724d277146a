import { readNumber } from "../../../../base/money";
import { type Align, type Step, type TypeSize, write, writeLine } from "../paper/steps";
import {
  completeConfig,
  drivesPrinter,
  isNarrow,
  type PrinterConfig,
  paperChars,
  type SectionKey,
} from "../printer-config";
import { blanks, wholeBetween, wordOf, wrapText } from "../text";
import { normalSize, sizeOf } from "./type-size";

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
  /** Between the margins. */
  innerChars: number;
}

export function openSheet(settings: Partial<PrinterConfig>): Sheet {
  const config = completeConfig(settings);
  const driven = drivesPrinter(config);
  const chars = driven ? driverCapacity(config) : paperChars(config.paperWidth);
  const margin = sideMargin(config);
  const shift = leftShift(config);
  const leftPad = blanks(margin + shift);
  // a shifted ticket runs to the right edge, and the printer wraps what does not fit
  const rightMargin = shift > 0 ? 0 : margin;
  return {
    config,
    steps: [{ step: "reset" }],
    driven,
    paperChars: chars,
    leftPad,
    rightMargin,
    innerChars: Math.max(10, chars - leftPad.length - rightMargin),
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

/** Characters of this size that fit between the margins: the one rule by which text is cut into lines. */
export function charsAt(sheet: Sheet, size: TypeSize): number {
  const { driven, innerChars, leftPad, rightMargin } = sheet;
  if (driven) return Math.max(10, Math.floor((innerChars * 100) / Math.max(100, size.percent)));
  return Math.max(10, Math.floor(sheet.paperChars / size.width) - leftPad.length - rightMargin);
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

/** A whole line in a section's size and weight; the printer wraps it when it is too long. */
export function sectionLine(
  sheet: Sheet,
  key: SectionKey,
  text: string,
  align: "left" | "center" = "left",
): void {
  const words = text.trim();
  if (words === "") return;
  setAlign(sheet, align);
  setSize(sheet, sizeOf(sheet.config, key));
  inWeight(sheet, key, () => {
    if (align === "left") return line(sheet, words);
    setAlign(sheet, align);
    writeLine(sheet.steps, words);
  });
  setNormalSize(sheet);
}

/** Text in a section's size and weight, cut into lines that fit. */
export function centredText(sheet: Sheet, key: SectionKey, text: string): void {
  const size = sizeOf(sheet.config, key);
  setAlign(sheet, "center");
  setSize(sheet, size);
  inWeight(sheet, key, () => {
    for (const piece of wrapText(text, charsAt(sheet, size))) {
      setAlign(sheet, "center");
      writeLine(sheet.steps, piece.trim());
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
  const { config, driven, innerChars, paperChars: across, rightMargin } = sheet;
  const toTheEdge = Math.floor(across / normalSize(config).width) - rightMargin;
  line(sheet, character.repeat(driven ? innerChars : Math.max(10, toTheEdge)));
}
