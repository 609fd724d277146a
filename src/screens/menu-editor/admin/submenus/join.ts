/*
 * Merges submenus that have the same name, after a preview in which somebody ticks which ones go.
 * `joinDoubles` reads the stored menu, finds the groups, and turns the ticked ids into a map that
 * drives both the merge and the report. Preview, save and report all use the same `shown`, so the
 * numbers belong to what was agreed to. When `changeMenu` leaves something undone, the loop reads,
 * finds and asks again from the start.
 */
import { html } from "lit-html";
import { firstText, joinNames, messageOf } from "../../../../base/text";
import { mergeSubmenus } from "../../../../services/menu/rules/cards/copies";
import {
  type Double,
  type Doubles,
  findDoubles,
  hasAllOf,
  joinedInto,
  leadsOf,
} from "../../../../services/menu/rules/cards/doubles";
import type { Menu } from "../../../../services/menu/rules/cards/join";
import { relink } from "../../../../services/menu/rules/cards/links";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { showMessage } from "../../../../ui/overlays/dialog";
import { openModal } from "../../../../ui/overlays/modal";
import { shownPage } from "../../flow/flow";
import { getState } from "../../state";
import { changeMenu, readMenu, saysFailed } from "../save";
import { jumpAway } from "./jump";
import { whatLeads } from "./says";

/** One submenu in the place of several that have the same name. */

const NAME = "Merge Duplicates";

export async function joinDoubles(): Promise<void> {
  const { viewId } = getState();
  try {
    for (;;) {
      const shown = await readMenu(viewId);
      if (Object.keys(shown.kioskSubmenus).length === 0) {
        return await showMessage("ℹ️ No submenus found in this view.", NAME);
      }
      const doubles = findDoubles(shown, shownPage(getState().flow));
      if (doubles.length === 0) {
        return await showMessage("ℹ️ No exact duplicate submenu names in this view.", NAME);
      }
      const going = await askWhich(shown, doubles);
      // Only leaving the preview gives undefined. A set that arrives here has at least one id, as
      // Merge is disabled while nothing is ticked.
      if (!going) return;
      const kept = joinedInto(doubles, going);
      // `changeMenu` shows the merged menu at once, before the cloud has answered, so whoever
      // looks at a submenu that goes has to be led away first.
      jumpAway(kept);
      // Declared inside the loop, so that a fallback in a round that has to be repeated does not
      // show up in the report of the next.
      let isFallback = false;
      const left = await changeMenu((menu) => mergeSubmenus(menu, kept), {
        viewId,
        shown,
        to: "own",
        onFallback: () => {
          isFallback = true;
        },
      });
      if (left.length === 0) return await showMessage(saysDone(shown, doubles, kept, isFallback), NAME);
      await showMessage("Somebody has just changed one of these submenus. Look at them once more.", NAME);
    }
  } catch (error) {
    console.warn("[MERGE] Failed:", error);
    const failed = `❌ Failed to merge duplicate submenus:\n${messageOf(error)}`;
    await showMessage(saysFailed(error, failed), NAME);
  }
}

function saysDone(
  { kioskMenuData, kioskSubmenus }: Menu,
  doubles: readonly Doubles[],
  kept: ReadonlyMap<string, string>,
  isFallback: boolean,
): string {
  // In spite of its name, `kept` has the ids that go as its keys. A group counts once however many
  // of its submenus go: with two ticked in one group and none in another, the report says 1 group
  // merged and 2 submenus removed.
  const joined = doubles.filter(({ others }) => others.some(({ id }) => kept.has(id)));
  // `shown` is the menu from before the merge, so the old links are still there to count. An entry
  // counts when `relink` returns something other than the same object.
  const categories = (kioskMenuData.categories ?? []).filter((entry) => relink(entry, kept, true) !== entry);
  // Cards inside the submenus that go are left out, since they are deleted and not linked anew.
  const cards = Object.entries(kioskSubmenus)
    .filter(([id]) => !kept.has(id))
    .flatMap(([, submenu]) => submenu.cards ?? [])
    .filter((card) => relink(card, kept) !== card);
  return [
    "✅ Duplicates merged successfully!\n",
    `Groups merged: ${joined.length}`,
    `Submenus removed: ${kept.size}`,
    `Category links remapped: ${categories.length}`,
    `Card links remapped: ${cards.length}`,
    ...(isFallback ? ["⚠️ Some writes used permissions fallback."] : []),
    "\nNo cards were duplicated — kept submenus are unchanged.",
  ].join("\n");
}

/** Shows what would go and what leads there. Ticked from the start is only what nobody would miss. */
function askWhich(menu: Menu, doubles: readonly Doubles[]): Promise<Set<string> | undefined> {
  const leads = leadsOf(menu);
  // The ticks live in this one set: it starts with the submenus whose cards are the same, each
  // checkbox changes it, and Merge answers with the set itself.
  const going = new Set(
    doubles.flatMap(({ others }) => others.filter(({ isSame }) => isSame)).map(({ id }) => id),
  );
  return new Promise((resolve) => {
    const answer = (value?: Set<string>) => {
      modal.close();
      resolve(value);
    };
    const set = (id: string, isGoing: boolean) => {
      if (isGoing) going.add(id);
      else going.delete(id);
      // The number in the first line and the state of the Merge button both come from `going`, so
      // each tick needs a redraw.
      modal.redraw();
    };
    const other = (double: Double, kept: string) => html`<li>
      ${checkBox({
        label: `REMOVE: ${say(menu, double.id)}`,
        hint: [whatGoes(menu, double, kept), whatLeads(leads.get(double.id))].join(" "),
        checked: going.has(double.id),
        onChange: (isGoing) => set(double.id, isGoing),
      })}
    </li>`;
    // The kept one is not among `others`, hence the one added: with two others the heading says 3
    // duplicates.
    const group = ({ name, kept, others }: Doubles) => html`<section class="submenu-doubles">
      <h3 dir="auto">"${name}" (${others.length + 1} duplicates)</h3>
      <p>KEEP: ${say(menu, kept)}<small>${whatLeads(leads.get(kept))}</small></p>
      <ul>${others.map((double) => other(double, kept))}</ul>
    </section>`;
    const modal = openModal({
      title: "🔍 Merge Duplicate Submenus — Preview",
      size: "large",
      onDismiss: answer,
      content: () => html`<p>
          Found ${doubles.length} duplicate name(s), ${going.size} submenu(s) will be removed.
        </p>
        <div class="submenu-doubles-all">${doubles.map(group)}</div>
        <p class="submenu-doubles-effect">What will happen:
✅ KEEP the submenu with more cards (unchanged, no cards added)
🔗 REMAP all card/category links to the kept submenu
🗑️ DELETE the duplicate submenu docs
⚠️ Cards inside deleted submenus are NOT copied (no duplication)</p>
        <div class="ui-modal-actions">
          ${button({ label: "Cancel", onTap: () => answer() })}
          ${button({
            label: "Merge",
            look: "dangerous",
            disabled: going.size > 0 ? undefined : "Tick what is to be removed.",
            onTap: () => answer(going),
          })}
        </div>`,
    });
  });
}

function say({ kioskSubmenus }: Menu, id: string): string {
  return `${id.slice(0, 20)}... (${kioskSubmenus[id]?.cards?.length ?? 0} cards)`;
}

/**
 * The `id` inside the callback is the card's, not the submenu's; it serves as a name for a card
 * that has neither title nor name.
 */
const namesOf = ({ kioskSubmenus }: Menu, id: string) =>
  (kioskSubmenus[id]?.cards ?? []).map(({ title, name, id }) => firstText(title, name, id));

/**
 * `into` is the submenu this one is compared with, which need not be the `kept` one of its group;
 * only then is it named in the text.
 */
function whatGoes(menu: Menu, { id, into, isSame }: Double, kept: string): string {
  if (isSame) return into === kept ? "Its cards are the same." : `Its cards are the same as in ${into}.`;
  const there = new Set(namesOf(menu, into));
  // Compared by name alone: with Cola and Water here and Cola and Tea there, Water is reported as
  // gone. A card that differs under the same name is not found this way, so the two answers below
  // cover that case without calling the submenus equal.
  const lost = namesOf(menu, id).filter((name) => !there.has(name));
  if (lost.length > 0) return `Would be gone: ${joinNames(lost)}.`;
  return hasAllOf(menu, id, into)
    ? "The other one has all its cards, and more."
    : "Its cards differ in more than their names.";
}
