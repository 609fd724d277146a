/*
 * A button that marks a card as out of stock or takes the mark back. What it shows and what a tap
 * does both depend on `isOut`, which looks up the thing that `thingOf` makes of the card. A tap on
 * a card in stock first asks for a duration in a modal and saves with it; a tap on one that is out
 * saves without a duration. A save that fails is thrown on to whoever called `onTap`.
 */
import { html } from "lit-html";
import { messageOf } from "../../../base/text";
import { findStockMark, isOutOfStock, saveStock } from "../../../services/menu/out-of-stock";
import { nameOf } from "../../../services/menu/rules/cards/behavior";
import type { MenuCard } from "../../../services/menu/rules/menu-types";
import type { StockedThing } from "../../../services/menu/rules/stock/out-of-stock";
import {
  CARD_DURATIONS,
  DURATIONS,
  type Duration,
  type StockedRow,
} from "../../../services/menu/rules/stock/stock-changes";
import { button } from "../../../ui/controls/button";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import { canRunOut, stockOf } from "../flow/card";
import type { CardOnScreen } from "../tools";

/** A dish that has run out, or is there again: on every screen of the branch that sells it. */
export const stockButton = {
  className: "card-oos-toggle-button",
  label: (card: CardOnScreen) => (isOut(card) ? "Out of Stock ON" : "Out of Stock"),
  title: (card: CardOnScreen) => `Click to mark this card ${isOut(card) ? "available" : "out of stock"}`,
  sign: sign("circleMinus"),
  hasWord: true,
  isFor: ({ card }: CardOnScreen) => canRunOut(card as MenuCard),
  isOn: isOut,
  async onTap(card: CardOnScreen) {
    const name = nameOf(card.card as MenuCard);
    if (!isOut(card)) {
      const duration = await askDuration(name);
      // No duration means that the question was left without a choice, and then nothing is saved.
      if (duration) await save(card, `${name}: out of stock (${DURATIONS[duration]}).`, duration);
      return;
    }
    await save(card, `${name}: available.`);
    // Looked up after the save, as the card's own mark would be found before it. What is still
    // found then is named by its label, so that nobody wonders why the dish stays sold out.
    const left = findStockMark(thingOf(card));
    if (left) showToast(`${name} stays sold out as long as ${left.label} is.`, "info", { ttlMs: 6_500 });
  },
};

function isOut(card: CardOnScreen): boolean {
  return isOutOfStock(thingOf(card));
}

function thingOf({ card, page }: CardOnScreen): StockedThing {
  // What stands on the main menu is a category, whatever kind `stockOf` gives it, so the kind is
  // overwritten there and the rest kept.
  const thing = stockOf(card as MenuCard);
  return page === undefined ? { ...thing, kind: "category" } : thing;
}

/** This device goes by it at once, whatever the cloud does. */
async function save({ card, page }: CardOnScreen, done: string, duration?: Duration): Promise<void> {
  // A category makes one row. A card of a submenu makes two, "item" and "submenu", with the same
  // id and label, and both go into a single `saveStock` call.
  const kinds: StockedRow["kind"][] = page === undefined ? ["category"] : ["item", "submenu"];
  const about = { id: card.id, label: nameOf(card as MenuCard), source: "new-panel" };
  try {
    const end = await saveStock(kinds.map((kind) => ({ kind, ...about, ...(duration && { duration }) })));
    if (end === "saved") showToast(done, "success", { ttlMs: 2_200 });
    else showToast(`${done} ${LATER}`, "info", { ttlMs: 6_500 });
  } catch (error) {
    throw new Error(`Failed to update out-of-stock state: ${messageOf(error)}`, { cause: error });
  }
}

const LATER = "Only this device knows it yet; the others hear of it once the connection is back.";

function askDuration(name: string): Promise<Duration | undefined> {
  return new Promise((resolve) => {
    // This can name `modal` before the line that declares it, as it runs only on a tap or when the
    // modal is dismissed. The promise keeps its first answer; a later one changes nothing.
    const answer = (duration?: Duration) => {
      modal.close();
      resolve(duration);
    };
    const modal = openModal({
      title: "Out of Stock Duration",
      subtitle: `Choose duration for "${name}".`,
      onDismiss: answer,
      content: () => html`<div class="stock-durations">
          ${CARD_DURATIONS.map((duration, at) =>
            button({
              label: DURATIONS[duration],
              look: "soft",
              large: true,
              autofocus: at === 0,
              onTap: () => answer(duration),
            }),
          )}
        </div>
        ${button({ label: "Cancel", onTap: answer })}`,
    });
  });
}
