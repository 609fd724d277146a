/*
 * A random walk over the quick menu and a cart together: each of 12 seeds makes 200 steps that tap
 * cards, take units off, add some, set notes, open lines or reload. Each step first works out from
 * the units before it which ones must be there afterwards, then lets the real functions change the
 * lines, and compares. The walk carries `picks`, `lines` and `edited` from step to step, and they
 * have to agree: what is edited must be a line of the cart.
 */
import { expect, test } from "vitest";
import { quickMenu } from "../../../../local/demo/menu/quick-menu";
import { createRandom } from "../../../../local/demo/random";
import { endEdit, firstPicks, type QuickPicks, tapCard } from "../../menu/rules/quick/quick-choices";
import { changeLine, newLine, openLine } from "../../menu/rules/quick/quick-line";
import { indexQuickMenu, levelsOf } from "../../menu/rules/quick/quick-tree";
import { readLine } from "../../orders/rules/items/line";
import { lineTexts } from "../../orders/rules/items/line-texts";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { changeEdited, type Edited } from "./edited";
import { addLine, type CartLine, type CartMode, replaceLine, setNote, takeAway } from "./lines";

const demo = quickMenu(0);
const menu = {
  ...indexQuickMenu({ items: demo.items, customizations: demo.groups }),
  isSoldOut: () => false,
};

/** What somebody eats and pays for: one text for each unit, whichever line it stands on. */
function units(lines: readonly CartLine[]): string[] {
  // Sorted, so neither the order of lines nor a split or merge of equal units makes a difference:
  // a line of 3 equals lines of 2 and 1.
  return lines.flatMap((line) => Array(line.quantity).fill(unit(line))).sort();
}

function unit(line: CartLine): string {
  // Asked for as if not voided, so that a voided unit differs from its former self by the prefix
  // alone.
  const kitchen = lineTexts({ ...line, voided: false }, { on: "kitchen" }).map(({ text }) => text);
  return `${line.voided ? "voided " : ""}${line.unitPrice.toFixed(2)} ${kitchen.join(", ")}`;
}

/** The units after some of them have become others. */
function after(before: string[], gone: string[], come: string[]): string[] {
  const left = [...before];
  // One copy goes for each text: A, A, B without one A and with C is A, B, C.
  for (const text of gone) left.splice(left.indexOf(text), 1);
  return [...left, ...come].sort();
}

test.each(Array.from({ length: 12 }, (_, seed) => seed))(
  "no unit is lost, doubled or changed by a tap meant for another, seed %i",
  (seed) => {
    const random = createRandom(seed);
    // Odd seeds void units, even ones remove them.
    const mode: CartMode = seed % 2 ? "void" : "remove";
    let picks: QuickPicks = firstPicks(menu);
    let lines: CartLine[] = [];
    let edited: Edited | undefined;
    // For changes that do not come from the menu. Both are reset together, else the next choice
    // would still go to the line edited before.
    const end = () => {
      edited = undefined;
      picks = endEdit(menu, picks);
    };

    for (let step = 0; step < 200; step++) {
      const before = units(lines);
      const line = lines.length > 0 ? random.pick(lines) : undefined;
      // Five of the eleven entries are taps, so that choices follow one another often enough to
      // build up dishes.
      const what = random.pick([
        ...Array(5).fill("tap"),
        "again",
        "less",
        "quantity",
        "note",
        "open",
        "reload",
      ]);
      let expected = before;

      if (what === "tap" || what === "again") {
        const cards = levelsOf(menu, picks.path).flatMap(({ items, groups }) => [
          ...items.map(({ id }) => ({ id })),
          ...groups.flatMap(({ id, options }) => options.map((option) => ({ id, option: option.id }))),
        ]);
        const other = random.chance(0.1) ? random.pick(menu.categories) : random.pick(cards);
        // changeLine compares the picks before the tap with those after it, so the old ones are
        // kept.
        const was = picks;
        const tap = tapCard(menu, was, what === "again" && was.edit ? { id: was.edit.dish } : other);
        picks = tap.picks;
        if (tap.does === "end") edited = undefined;
        if (tap.does === "add") {
          const sold = newLine(menu, picks)!;
          expected = after(before, [], [unit(sold)]);
          const added = addLine(lines, sold);
          lines = added.lines;
          edited = { lineId: added.lineId, added: 1 };
        }
        if (tap.does === "change") {
          const change = (each: CartLine) => changeLine(menu, each, was, picks);
          const own = lines.find(({ lineId }) => lineId === edited!.lineId)!;
          // After a tap that joined a line only the added units may change: of 3 equal dishes with
          // `added` 1, one text is replaced and two stay. Without `added` the whole line changes.
          const count = edited!.added ?? own.quantity;
          expected = after(before, Array(count).fill(unit(own)), Array(count).fill(unit(change(own))));
          ({ lines, edited } = changeEdited(lines, edited!, change));
        }
      } else if (line && !line.voided) {
        if (what === "less") {
          // In "void" the unit comes back as a voided one; in "remove" it is simply gone.
          expected = after(before, [unit(line)], mode === "void" ? [unit({ ...line, voided: true })] : []);
          lines = takeAway(lines, line.lineId, 1, mode);
          end();
        }
        if (what === "quantity") {
          expected = after(before, [], [unit(line)]);
          lines = replaceLine(lines, { ...line, quantity: line.quantity + 1 });
          end();
        }
        if (what === "note") {
          // The price is for one unit, so the text of each unit on the line changes.
          const noted = setNote([line], line.lineId, random.pick(["", "hot", "for Ann"]), 0.5);
          expected = after(before, units([line]), units(noted));
          lines = replaceLine(lines, noted[0]!);
          end();
        }
        if (what === "open") {
          picks = openLine(menu, line, "") ?? endEdit(menu, picks);
          // Without `added`, as what is chosen after opening a line is meant for all its units.
          edited = picks.edit && { lineId: line.lineId };
        }
      }
      if (what === "reload") {
        // To the form that orders keep and back. `expected` is still `before`: this must change no
        // unit. `stored` is carried over by hand.
        lines = lines.map((each) => ({ ...readLine(toOrderItem(each)), stored: each.stored }));
      }

      expect(units(lines), `${what}, step ${step}`).toEqual(expected);
      const own = lines.find(({ lineId }) => lineId === edited?.lineId);
      // Also when units go back to the line they had left: `edited` must then name that line.
      expect(own === undefined).toBe(edited === undefined);
      // Lines are found and replaced by id, so two with the same one would be overwritten
      // together.
      expect(new Set(lines.map(({ lineId }) => lineId)).size).toBe(lines.length);
    }
  },
);
