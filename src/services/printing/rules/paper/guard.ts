/**
 * The cash drawer opens by the drawer job and by nothing else. Every other job passes here, and whatever is not
 * text, a picture or layout is taken out: drawer pulses, the initialise command (some printers are set to open the
 * drawer on it) and, unless the caller allows it, paper cuts (some open it on those).
 */
export function stripCashDrawerKick(job: string, mayCut: boolean): string {
  let kept = "";
  let removed = 0;
  let at = 0;
  while (at < job.length) {
    const { keep, length } = commandAt(job, at, mayCut);
    if (keep) kept += job.slice(at, at + length);
    else removed++;
    at += length;
  }
  if (removed > 0) {
    console.warn(
      `[PRINTER] WHITELIST sanitizer: stripped ${removed} non-whitelisted command(s) from print data`,
    );
  }
  return kept;
}

const ESC = "\x1b";
const GS = "\x1d";
const FS = "\x1c";
const DLE = "\x10";
const DC4 = "\x14";
/** Alignment, weight, type, underline, feeds, line spacing, character tables: each with one parameter. */
const LAYOUT = "aE!M-d3JRt";

function commandAt(job: string, at: number, mayCut: boolean): { keep: boolean; length: number } {
  const first = job[at]!;
  if (first >= " " || "\n\r\t".includes(first)) return { keep: true, length: 1 };
  const name = job[at + 1];
  const parameter = job[at + 2];
  if (name === undefined) return { keep: false, length: 1 };
  if (first === ESC) {
    if (name === "2") return { keep: true, length: 2 };
    if (LAYOUT.includes(name)) return { keep: parameter !== undefined, length: 3 };
    return { keep: false, length: name === "p" ? 5 : 2 };
  }
  // the end of a printer's two-byte letters
  if (first === FS) return { keep: name === ".", length: 2 };
  if (first === GS && name === "v" && parameter === "0") {
    const byte = (place: number) => job.charCodeAt(at + place) || 0;
    const length = 8 + (byte(4) + 256 * byte(5)) * (byte(6) + 256 * byte(7));
    return { keep: at + length <= job.length, length };
  }
  if (first === GS) {
    const length = name === "V" && (parameter === "A" || parameter === "B") ? 4 : 3;
    return { keep: parameter !== undefined && (name === "!" || (name === "V" && mayCut)), length };
  }
  return { keep: false, length: first === DLE && name === DC4 ? 5 : 1 };
}
