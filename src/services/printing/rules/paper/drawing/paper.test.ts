/*
 * Feeds short jobs of printer bytes to the paper reader, and one driver line to its drawing
 * counterpart, and compares what would stand on the paper. Each line read from a job is first
 * turned into a short string, so an expected roll is a plain list.
 */
import { expect, test } from "vitest";
import { drawLines } from "./driver-lines";
import { readPaper } from "./paper";
import type { PaperLine } from "./roll";

/** "bold 12x24:text" a run, with what differs from a plain left line; other lines by their names. */
function describe(line: PaperLine): string {
  // The values join in the order in which the reader sets the fields, and a picture's dots get
  // commas, as in "27,64".
  if (line.kind !== "text") return Object.values(line).join(" ");
  const runs = [...line.runs, ...(line.right ? [line.right] : [])].map((run) => {
    const size = `${Math.round(run.width)}x${Math.round(run.height)}`;
    return `${run.bold ? "bold " : ""}${run.underline ? "underline " : ""}${size === "12x24" ? "" : `${size} `}${run.text}`;
  });
  return `${line.align === "left" ? "" : `${line.align} `}${line.feed === 30 ? "" : `feed ${line.feed} `}${runs.join("|")}`;
}

const ESC = "\x1b";
const GS = "\x1d";

// In the first cut case four feeds of 30 dots make the 120 up to the blade, so the cut lands
// before "Bye". In the picture case the bytes 0x1b and "@" would reset the printer if they were
// not taken as dots.
test.each<[string, string, string[], number?]>([
  [
    "styles end where they are switched off",
    `A${ESC}E\x01B${ESC}-\x01C${ESC}E\0${ESC}-\0D\n`,
    ["A|bold B|bold underline C|D"],
  ],
  [
    "print mode, character size, small font",
    `${ESC}!\x10a${ESC}!\x30b${GS}!\x22c${ESC}!\0${ESC}M\x01d${ESC}!\0e\n`,
    ["feed 72 12x48 a|24x48 b|36x72 c|9x17 d|e"],
  ],
  [
    "each line has its side",
    `${ESC}a\x01mid\n${ESC}a\x02end\n${ESC}a\0no${ESC}a\x01w\n`,
    ["center mid", "right end", "now"],
  ],
  [
    "58 mm hold 32 characters",
    `${"=".repeat(32)}\n${"-".repeat(33)}\n`,
    ["=".repeat(32), "-".repeat(32), "-"],
    32,
  ],
  ["80 mm hold 24 wide ones", `${ESC}!\x20${"x".repeat(25)}`, [`24x24 ${"x".repeat(24)}`, "24x24 x"]],
  ["spacing never cuts into the letters", `${ESC}3\x12a\n${ESC}2b\n`, ["feed 24 a", "b"]],
  [
    "a cut goes through what the feed has not carried past the blade",
    `Tea\nBye${ESC}d\x04${GS}V\x01${GS}VA\x03x`,
    ["Tea", "cut true", "Bye", "", "", "", "cut false", "x"],
  ],
  [
    "the drawer's job",
    `${ESC}@${ESC}p\0\x19\xfa${ESC}p\x01\x19\xfa${ESC}d\x01`,
    ["reset", "drawer 2 50", "drawer 5 50", ""],
  ],
  ["a pulse hidden in a ticket", "A\x10\x14\x01\0\x05B", ["drawer 2 500", "AB"]],
  ["each code table has letters of its own", `Jos\xe9${ESC}t\x10\xe9${ESC}t\x11\x82\n`, ["JosΘéВ"]],
  ["a picture", `a\n${GS}v0\0\x01\0\x02\0\x1b@b\n`, ["a", "picture left 1 2 27,64", "b"]],
  ["a picture that was cut off", `${GS}v0\0\x01\0\xff\xff\x1b`, ["picture left 1 1 27"]],
  [
    "unknown commands are shown, their rest prints",
    `${GS}(kAB\x1eP\n${ESC}`,
    ["unknown 1d 28", "unknown 1e", "kABP", "unknown 1b 00"],
  ],
])("%s", (_, job, paper, width) => {
  // One character stands for one byte, as no code here is above 0xff. Without a width the reader's
  // 48 columns apply.
  expect(
    readPaper(
      [...job].map((character) => character.charCodeAt(0)),
      width,
    ).map(describe),
  ).toEqual(paper);
});

test("a driver's line prints its price once, flush right", () => {
  // The text ends with the price, which is cut off along with the no-break spaces before it, as
  // trimEnd counts those as blanks.
  const line = {
    text: "1  Tea\u00a0\u00a0$3.25",
    align: "left",
    bold: false,
    scalePct: 100,
    rightText: "$3.25",
  } as const;
  const [drawn] = drawLines([line], 12, 80);
  expect(drawn).toMatchObject({ text: "1  Tea", right: { text: "$3.25" } });
});
