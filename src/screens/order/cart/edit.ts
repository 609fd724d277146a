import type { CartLine } from "../../../services/cart/rules/lines";
import { lineTexts } from "../../../services/orders/rules/items/line-texts";
import { openLineInMenu } from "../quick/levels";
import { cart, change, getState } from "../state";
import { mayChange } from "./locked";

/** Which line of the cart taps on the menu change. */

/** The line that was being edited when the tap under way began, which has ended that. */
let tapped: string | undefined;
/**
 * Keeps its meaning after the edit: a note is mostly for the line that was made last. Opened once more, an order begins
 * without one.
 */
let touched: { lineId: string; nonce: string } | undefined;

/** A tap beside the menu ends the edit, before what was tapped hears of it. Its end brings the menu back to the dishes. */
export function startLineEditing(): void {
  document.addEventListener("click", noteTap, true);
}

/** Looking around, and what lies above the screen, has nothing to do with the line. */
const OUT_OF_IT = "#menuContainer, .ui-scroll, .ui-modal, .ui-modal-shield, .ui-toasts";

function noteTap({ target }: Event): void {
  tapped = getState().editedLine;
  if (tapped !== undefined) touchLine(tapped);
  if (tapped === undefined || !(target instanceof Element) || target.closest(OUT_OF_IT)) return;
  change({ editedLine: undefined });
}

/** The line that the tap under way found open. */
export function tappedLine(): CartLine | undefined {
  return findLine(tapped ?? getState().editedLine);
}

export function touchedLine(): CartLine | undefined {
  return tappedLine() ?? (touched?.nonce === getState().session.nonce ? findLine(touched.lineId) : undefined);
}

/** What is said next is mostly for this line. */
export function touchLine(lineId: string): void {
  touched = { lineId, nonce: getState().session.nonce };
}

/** As the cart tells it from the others: by its name, and by what was chosen where another line has that name, too. */
export function nameInCart(line: CartLine): string {
  const isAlone = cart.lines.every(
    ({ lineId, name, voided }) => name !== line.name || voided || lineId === line.lineId,
  );
  const texts = lineTexts(line).flatMap(({ kind, text }) => (kind === "note" ? [] : text));
  return isAlone ? line.name : texts.join(", ");
}

function findLine(lineId: string | undefined): CartLine | undefined {
  return cart.lines.find((line) => line.lineId === lineId);
}

/** A tap on a row opens its line for changing, where the menu has it; on the row that is open, it ends that. */
export function openCartLine(lineId: string): void {
  const line = findLine(lineId);
  if (!line || line.voided) return;
  touchLine(lineId);
  if (!mayChange(line)) return;
  const isMarked = tapped === lineId || getState().editedLine === lineId;
  // a line that was just sold is marked, too, but the next size would be another drink
  if (isMarked && getState().picks?.edit?.isOpened !== false) change({ editedLine: undefined });
  else editLine(line);
}

/** The same for a row that another screen shows: the tap on it has ended nothing here. */
export function openBorrowedLine(lineId: string): void {
  tapped = undefined;
  openCartLine(lineId);
}

export function editLine(line: CartLine): void {
  change({ editedLine: line.lineId, editedUnits: undefined });
  openLineInMenu(line);
}
