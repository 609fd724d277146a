import { readNumber } from "../../../../base/money";
import type { TypeSize } from "../paper/steps";
import type { PrinterConfig, SectionKey } from "../printer-config";

/** Percent of the printer's normal character, or a named size: "small", "normal", "large", "xlarge", "4xl". */
type Size = number | string;

/** The printer's normal character in points. */
const NORMAL_POINTS = 12;

/** The size of a section: its own percentage of the base size, or a name, which stands for itself. */
export function sizeOf(config: PrinterConfig, key: SectionKey, fallback: Size = "normal"): TypeSize {
  const own = config.contentFontSize[key];
  const base = baseSize(config.fontSize);
  if (!isSet(own)) return typeSize(config, base ?? readSize(fallback));
  const size = readSize(own);
  const scaled = typeof size === "number" && typeof base === "number" ? percent((size * base) / 100) : size;
  return typeSize(config, scaled);
}

export function normalSize(config: PrinterConfig): TypeSize {
  return typeSize(config, "normal");
}

/** How many of the printer's normal letters are as wide as one of this size. */
export function letterWidth({ small, width }: TypeSize): number {
  return (small ? 0.75 : 1) * width;
}

export function areaOf(size: TypeSize): number {
  return size.width * size.height;
}

/** Points, as settings hold them today; above 120 an older percentage, and otherwise a named size. */
function baseSize(fontSize: unknown): Size | undefined {
  if (!isSet(fontSize)) return undefined;
  const points = readNumber(fontSize);
  if (points === undefined) return readSize(fontSize);
  if (points <= 0) return undefined;
  return percent(points <= 120 ? (points / NORMAL_POINTS) * 100 : points);
}

function isSet(value: unknown): value is Size {
  return typeof value === "number" || (typeof value === "string" && value.trim() !== "");
}

function readSize(value: Size): Size {
  if (typeof value === "number") return Number.isFinite(value) ? percent(value) : "normal";
  const name = value.trim().toLowerCase();
  const number = /^(\d+(?:\.\d+)?)\s*%?$/.exec(name);
  if (number) return percent(Number(number[1]));
  if (["small", "normal", "large", "xlarge"].includes(name)) return name;
  const times = Number(/^(\d+)\s*xl$/.exec(name)?.[1] ?? /^(x{2,})l$/.exec(name)?.[1]?.length ?? 0);
  return times >= 2 ? `${times}xl` : "normal";
}

function percent(value: number): number {
  return Math.min(1_000, Math.max(1, Math.round(value)));
}

/** What printers can do between their normal character and eight times its size. */
const STEPS: [below: number, small: boolean, width: number, height: number][] = [
  [85, true, 1, 1],
  [170, false, 1, 1],
  [250, false, 1, 2],
  [330, true, 2, 2],
  [360, false, 2, 2],
  [520, false, 3, 2],
  [700, false, 4, 3],
  [850, false, 6, 4],
  [Number.POSITIVE_INFINITY, false, 8, 6],
];

const NAMED: Record<string, [percent: number, small: boolean, width: number, height: number]> = {
  small: [75, true, 1, 1],
  normal: [100, false, 1, 1],
  large: [200, false, 1, 2],
  xlarge: [300, false, 2, 2],
};

function typeSize(config: PrinterConfig, size: Size): TypeSize {
  const scale = globalScale(config.fontScale);
  const scaled = (times: number) => Math.min(8, Math.max(1, Math.round(times * scale)));
  if (typeof size === "number") {
    const [, small, width, height] = STEPS.find(([below]) => size < below)!;
    return { percent: size, small, width: scaled(width), height: scaled(height) };
  }
  const times = Number.parseInt(size, 10);
  const [exact, small, width, height] = NAMED[size] ?? [Math.min(1_000, times * 100), false, times, times];
  return { percent: exact, small, width: scaled(width), height: scaled(height) };
}

function globalScale(fontScale: unknown): number {
  const value = fontScale === "" ? 0 : (readNumber(fontScale) ?? 100);
  return Math.min(1_000, Math.max(10, Math.round(value))) / 100;
}
