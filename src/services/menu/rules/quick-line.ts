import type { OrderLine } from "../../orders/rules/items/line";
import type { QuickMenu, QuickPicks } from "./quick-choices";

/** The line that these picks make. */
export function newLine(_menu: QuickMenu, _picks: QuickPicks): OrderLine {
  throw new Error("not built yet");
}

/** The line after a tap. Only what the tap changed is changed on it. */
export function changeLine<Line extends OrderLine>(
  _menu: QuickMenu,
  _line: Line,
  _before: QuickPicks,
  _after: QuickPicks,
): Line {
  throw new Error("not built yet");
}

/** The picks of a line that is opened again; nothing when its dish has left the menu. */
export function openLine(_menu: QuickMenu, _line: OrderLine, _category: string): QuickPicks | undefined {
  throw new Error("not built yet");
}
