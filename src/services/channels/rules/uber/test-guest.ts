import { tapCard } from "../../../menu/rules/quick/quick-choices";
import { findMissing } from "../../../menu/rules/quick/quick-missing";
import { levelsOf } from "../../../menu/rules/quick/quick-tree";
import type { Till } from "../../../menu/rules/quick/test-till";
import type { OrderLine } from "../../../orders/rules/items/line";
import type { UberItem, UberMenuPayload } from "./types";

/** A guest who wants the same at the till and at a platform. */
export interface Sold {
  line: OrderLine;
  /** Nothing is missing that the till asks for. */
  isComplete: boolean;
}

interface Chance {
  pick<Item>(from: readonly Item[]): Item;
}

/** What is ordered by tapping here and there until something is sold and some of it chosen. */
export function orderSomething(till: Till, random: Chance, requiredLevels: readonly string[]): Sold | [] {
  till.endEdit();
  till.tap(random.pick(till.menu.categories).id);
  for (let taps = 0; taps < 8; taps++) {
    const levels = levelsOf(till.menu, till.picks.path);
    const { items, groups } = random.pick(
      levels.filter((level) => level.items.length + level.groups.length > 0),
    );
    const cards = groups.flatMap(({ id, options }) => options.map((option) => ({ id, option: option.id })));
    till.take(tapCard(till.menu, till.picks, random.pick([...items, ...cards])));
  }
  const line = till.lines[till.edited];
  return line ? { line, isComplete: findMissing(till.menu, till.picks, requiredLevels).length === 0 } : [];
}

/** The same dish at the platform, with how many of which option by group, and what of it is not offered there. */
export interface OrderedThere {
  id: string;
  options: Record<string, Record<string, number>>;
  missing: OrderLine["path"][number][];
}

export function orderThere(payload: UberMenuPayload, line: OrderLine): OrderedThere {
  const titles = new Map(payload.items.map(({ id, title }) => [id, title.translations.en_us]));
  const isDish = ({ external_data }: UberItem) => external_data.startsWith(`source_card:${line.itemId} |`);
  const dish = payload.items.find(isDish)!;
  const offered = payload.modifier_groups
    .filter(({ id }) => dish.modifier_group_ids?.ids.includes(id))
    .flatMap(({ id: group, title, modifier_options }) =>
      modifier_options.map(({ id }) => ({
        group,
        title: title.translations.en_us,
        id,
        label: titles.get(id),
      })),
    );
  const there: OrderedThere = { id: dish.id, options: {}, missing: [] };
  for (const entry of line.path) {
    const { label, baseLabel = label, count } = entry;
    // an extra in three measures is a group of its own
    const [, extra, measure] = /^(.*) \((.+)\)$/.exec(baseLabel) ?? [];
    const found =
      offered.find((option) => option.label === baseLabel) ??
      offered.find((option) => option.title === extra && option.label === measure);
    if (found) there.options[found.group] = { ...there.options[found.group], [found.id]: count };
    else there.missing.push(entry);
  }
  return there;
}
