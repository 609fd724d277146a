import { addUnits, isSameDish } from "../../orders/rules/items/line";
import { type CartLine, replaceLine, separateUnits } from "./lines";

/** What taps on the menu change in a cart. */
export interface Edited {
  lineId: string;
  /** After a tap that joined a line: how many units it added. What is chosen next is for them alone. */
  added?: number;
  /** The line that they have left for that. */
  from?: string;
}

/** Changes the line being edited, or only the units of it that are new. */
export function changeEdited(
  lines: readonly CartLine[],
  edited: Edited,
  change: (line: CartLine) => CartLine,
): { lines: CartLine[]; edited: Edited } {
  const { added = 0, from = edited.lineId } = edited;
  const apart =
    added > 0 && !edited.from ? separateUnits(lines, from, added) : { lines, lineId: edited.lineId };
  const { lineId } = apart;
  const line = apart.lines.find((other) => other.lineId === lineId);
  if (!line) return { lines: [...lines], edited };
  const changed = change(line);
  if (lineId === from) return { lines: replaceLine(apart.lines, changed), edited: { lineId } };
  const origin = apart.lines.find((other) => other.lineId === from);
  if (!origin || origin.voided || !isSameDish(origin, changed)) {
    return { lines: replaceLine(apart.lines, changed), edited: { lineId, added, from } };
  }
  // chosen and taken back: as if nothing had been
  const others = apart.lines.filter((other) => other.lineId !== lineId);
  return { lines: replaceLine(others, addUnits(origin, changed)), edited: { lineId: from, added } };
}
