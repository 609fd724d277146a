/*
 * Finds out what a note is meant for and asks for its text and price in one dialog. The target can
 * be some units of a line, a whole line, the dish being chosen or the order itself. For each of
 * them a function here hands the dialog its starting values and a save of its own, which writes to
 * the cart or to the preset. The dialog knows nothing of the target: it checks the price, calls
 * that save and closes.
 */
import { html, nothing } from "lit-html";
import { priceField, readTypedAmount, UNREADABLE_PRICE } from "../../../base/typed-amount";
import { changeEdited, type Edited } from "../../../services/cart/rules/edited";
import { type CartLine, noteLine, setNote } from "../../../services/cart/rules/lines";
import type { QuickItem } from "../../../services/menu/rules/menu-types";
import { titleOf } from "../../../services/menu/rules/quick/quick-tree";
import { noteLines } from "../../../services/orders/rules/items/notes";
import { button } from "../../../ui/controls/button";
import { form, numberField, textArea } from "../../../ui/controls/field";
import { openModal } from "../../../ui/overlays/modal";
import { presetOf } from "../cart/add";
import { nameInCart, tappedLine, touchedLine, touchLine } from "../cart/edit";
import { mayChange } from "../cart/locked";
import { openDish } from "../quick/required";
import { cart, change, getState } from "../state";
import "./dialogs.css";

/**
 * The Note button means what the cashier is at: the line that is open, else the dish that is being chosen, like the Qty
 * button; then the line that was made or touched last, and the last dish. Where there is none, the order gets a note of
 * its own.
 */
export function openNote(): void {
  // An open line goes before the dish, so openDish is not even asked then.
  const chosen = tappedLine() ? undefined : openDish();
  if (chosen) {
    openNoteOfDish(chosen);
    return;
  }
  const touched = touchedLine();
  // nobody reads what stands on a voided line
  const isDish = ({ isNote, voided }: CartLine) => !isNote && !voided;
  // The touched line may be gone, voided or a note by now; then the last dish in the cart that
  // still counts takes its place.
  const dish = touched && isDish(touched) ? touched : cart.lines.findLast(isDish);
  const { editedUnits } = getState();
  // Units count only while their line is the open one. Opening a line from the cart clears them,
  // and the note is then for the whole line.
  const isJustAdded = dish && dish === tappedLine() && editedUnits?.lineId === dish.lineId;
  // Without a dish, the last note of the order is opened for changing; without that, undefined
  // asks for a new one.
  if (isJustAdded) openNoteOfUnits(dish, editedUnits);
  else openNoteOf(dish ?? cart.lines.findLast(({ isNote }) => isNote));
}

/** After a second tap on a dish: "one as it is, one without pickles". */
function openNoteOfUnits(line: CartLine, units: Edited): void {
  const { note, notePrice, quantity } = line;
  // Without a number of added units, all of the line is meant. With 1 added of 3, the subtitle
  // ends in "1 of 3".
  const { added = quantity } = units;
  ask({
    title: "Note (Cart Item)",
    subtitle: added < quantity ? `${nameInCart(line)}, ${added} of ${quantity}` : nameInCart(line),
    text: note,
    price: notePrice,
    canClear: true,
    save(text, price) {
      // setNote works on a list, so the line goes in as a list of one and comes out of it again.
      const say = (one: CartLine) => setNote([one], one.lineId, text, price)[0]!;
      const { lines, edited } = changeEdited(cart.lines, units, say);
      cart.set(lines);
      // The note can end up on a line split off from the old one. Touching that line lets the next
      // tap on Note find what was just written.
      touchLine(edited.lineId);
    },
  });
}

/**
 * Changes the given line as a whole; without a line, it adds notes to the order.
 */
export function openNoteOf(line: CartLine | undefined): void {
  // mayChange has already told the cashier why not.
  if (line && !mayChange(line)) return;
  ask({
    title: line ? "Note (Cart Item)" : "Add Note (Order)",
    subtitle: line && !line.isNote ? nameInCart(line) : undefined,
    text: line?.note ?? "",
    price: line?.isNote ? line.basePrice : (line?.notePrice ?? 0),
    canClear: line !== undefined,
    save(text, price) {
      if (line) cart.set(setNote(cart.lines, line.lineId, text, price));
      else cart.set([...cart.lines, ...noteLines(text).map((each) => noteLine(each, price))]);
    },
  });
}

/** It comes into the cart with its dish. */
function openNoteOfDish(dish: QuickItem): void {
  // There is no line yet, so the note waits in the preset of this dish.
  const { note, notePrice } = presetOf(dish.id);
  ask({
    title: "Note (Menu Item)",
    subtitle: titleOf(dish),
    text: note,
    price: notePrice,
    canClear: note !== "",
    save(text, price) {
      const lines = noteLines(text).join("\n");
      // The preset is read again when saving, so its other choices are kept as they are by then. A
      // note that comes out empty loses its price, too, or the dish would cost more for no visible
      // reason.
      change({ preset: { ...presetOf(dish.id), note: lines, notePrice: lines === "" ? 0 : price } });
    },
  });
}

/**
 * What the dialog needs to know of its target; save is called only with a price that could be read
 * and is not below 0.
 */
interface Question {
  title: string;
  /** What the note is for. */
  subtitle: string | undefined;
  text: string;
  price: number;
  canClear: boolean;
  save(text: string, price: number): void;
}

/**
 * The question keeps the text it began with, while text and price are drafts that change with the
 * typing.
 */
function ask({ title, subtitle, canClear, ...question }: Question): void {
  let { text } = question;
  let price = priceField(question.price);
  let error = "";
  // Closes only after a valid price; otherwise the dialog stays, with the reason beside the price.
  const save = () => {
    const amount = readTypedAmount(price);
    error = amount === undefined ? UNREADABLE_PRICE : amount < 0 ? "A price cannot be below 0." : "";
    if (amount !== undefined && error === "") {
      question.save(text, amount);
      modal.close();
    } else modal.redraw();
  };
  // Does not look at the price field, so an unreadable price cannot keep a note from being
  // cleared.
  const clear = () => {
    question.save("", 0);
    modal.close();
  };
  /** Whoever types "1,50" sees what it was taken for. */
  const showAsRead = () => {
    const amount = readTypedAmount(price);
    // Left as typed, for the cashier to correct; Save is what complains about it.
    if (amount === undefined) return;
    price = priceField(amount);
    modal.redraw();
  };
  const modal = openModal({
    title,
    ...(subtitle && { subtitle }),
    size: "medium",
    onDismiss: () => modal.close(),
    // "no nuts" is not to be lost by a tap on Kitchen
    get ignoreTapBeside() {
      // Read anew each time through the getter, so a text that is back to its beginning no longer
      // holds the dialog open.
      return text !== question.text;
    },
    // Typing a note only updates the draft. Typing a price also draws again, which takes the error
    // away.
    content: () => html`<div id="noteModal">
      ${form(
        save,
        html`${textArea({
          name: "noteModalText",
          label: "Note",
          placeholder: "Write item...",
          value: text,
          onInput: (value) => {
            text = value;
          },
        })}
        <div class="note-price" @focusin=${selectAll} @mouseup=${selectAll} @change=${showAsRead}>
          ${numberField({
            name: "noteModalPrice",
            label: "Price",
            placeholder: "0.00",
            before: "$",
            value: price,
            error,
            onInput(value) {
              price = value;
              error = "";
              modal.redraw();
            },
          })}
        </div>
        <div class="ui-modal-actions">
          ${canClear ? button({ label: "Clear", onTap: clear }) : nothing}
          ${button({ label: "Cancel", onTap: () => modal.close() })}
          ${button({ label: "Save", look: "main" })}
        </div>`,
      )}
    </div>`,
  });
  const field = document.getElementById("noteModalText") as HTMLTextAreaElement;
  field.focus();
  // Puts the cursor behind an existing note, so that typing adds to it.
  field.setSelectionRange(text.length, text.length);
}

/**
 * Selects the whole price on entering the field, so the first digit replaces "0.00" and is not
 * added to it. It runs on mouseup as well, where the browser would otherwise set the cursor and
 * drop the selection; preventDefault stops that.
 */
function selectAll(event: Event): void {
  if (!(event.target instanceof HTMLInputElement)) return;
  event.preventDefault();
  event.target.select();
}
