import { expect, test } from "vitest";
import type { MenuCard, MenuCategory } from "../menu-types";
import { changeDocuments, documentsOf, emptyList, moveOut, type Target } from "./changes";
import table from "./changes-cases.json";
import {
  copyCards,
  duplicateSubmenu,
  mergeSubmenus,
  nameOfDuplicate,
  newSubmenuId,
  pasteCards,
} from "./copies";
import { type Documents, type Fields, joinMenu, type Menu } from "./join";
import { withLink } from "./links";

/** One step of a change. A place is "main", "main/<category>", "<submenu>" or "<submenu>/<card>". */
interface Step {
  set?: string;
  move?: string;
  link?: string;
  add?: MenuCard;
  delete?: string;
  merge?: Record<string, string>;
  duplicate?: string;
  paste?: string[];
  moveOut?: true;
  to?: unknown;
  from?: string;
  name?: string;
}

interface Case {
  name: string;
  menu: string;
  documents?: Documents;
  changes: (Step | Step[])[];
  refused?: boolean;
  after: Documents;
  left?: string[];
}

const menus = table.menus as unknown as Record<string, Documents>;
const newId = (kind: string, old: string) => `${kind}_${old}`;
type Entry = MenuCard | MenuCategory;

/** Changes the entry at a place, or takes it away. */
function at(menu: Menu, place: string, change: (entry: Fields | undefined) => Fields | undefined): Menu {
  const [page = "", id] = place.split("/");
  const inList = (entries: Entry[] = []) =>
    entries.flatMap((entry) =>
      entry.id === id ? ((change({ ...entry }) ?? []) as unknown as Entry) : entry,
    );
  if (page === "main") {
    const { kioskMenuData: main } = menu;
    const next = id ? { ...main, categories: inList(main.categories) } : change({ ...main });
    return { ...menu, kioskMenuData: next as Menu["kioskMenuData"] };
  }
  const { [page]: submenu, ...others } = menu.kioskSubmenus;
  const next = id ? { ...submenu, cards: inList(submenu?.cards) } : change(submenu && { ...submenu });
  return { ...menu, kioskSubmenus: { ...others, ...(next && { [page]: next }) } as Menu["kioskSubmenus"] };
}

function carryOut(menu: Menu, step: Step): Menu {
  const { set, move, link, add, paste, to } = step;
  const place = set ?? move;
  if (place) return at(menu, place, (entry) => ({ ...entry, ...(to as Fields) }));
  if (link) return at(menu, link, (entry) => ({ ...withLink(entry as unknown as MenuCard, to as string) }));
  if (add) {
    return at(emptyList(menu), String(to), (entry) => ({
      ...entry,
      cards: [...((entry?.cards ?? []) as MenuCard[]), add],
    }));
  }
  if (step.delete) {
    const isCard = step.delete.includes("/") && !step.delete.startsWith("main/");
    return at(isCard ? emptyList(menu) : menu, step.delete, () => undefined);
  }
  if (step.merge) return mergeSubmenus(menu, new Map(Object.entries(step.merge)));
  if (step.duplicate) {
    const id = newSubmenuId(menu, nameOfDuplicate(menu.kioskSubmenus[step.duplicate]!));
    return duplicateSubmenu(menu, step.duplicate, id, newId);
  }
  const from = joinMenu(menus[step.from!]!);
  const cards = paste!.map((copied) => {
    const [page = "", id] = copied.split("/");
    const entries: Entry[] | undefined =
      page === "main" ? from.kioskMenuData.categories : from.kioskSubmenus[page]?.cards;
    return entries!.find((entry) => entry.id === id)!;
  });
  const target =
    to === "main" ? ("main" as const) : { submenuId: String(to), title: step.name ?? String(to) };
  return pasteCards(menu, copyCards(from, cards), target, newId);
}

test.each((table.cases as unknown as Case[]).map((row) => [row.name, row] as const))("%s", (_, row) => {
  const before: Documents = { ...menus[row.menu], ...row.documents };
  const shown = joinMenu(before);
  let documents = before;
  const allLeft: string[] = [];
  for (const steps of row.changes.map((change) => [change].flat())) {
    if (steps[0]?.moveOut) {
      documents = { ...documents, ...moveOut(documents) };
      continue;
    }
    const wanted = steps.reduce(carryOut, shown);
    const to: Target = steps.some(({ move, merge, duplicate, paste }) => move || merge || duplicate || paste)
      ? "own"
      : "there";
    const names = [...documentsOf(shown, wanted), "older"];
    const read = Object.fromEntries(names.map((name) => [name, documents[name]]));
    const { write, left } = changeDocuments(read, shown, wanted, to, row.refused);
    expect(names).toEqual(expect.arrayContaining(Object.keys(write)));
    documents = { ...documents, ...write };
    allLeft.push(...left);
  }
  const changed = Object.keys(documents).filter(
    (name) => JSON.stringify(documents[name]) !== JSON.stringify(before[name]),
  );
  expect(Object.fromEntries(changed.map((name) => [name, documents[name]]))).toEqual(row.after);
  expect(allLeft).toEqual(row.left ?? []);
});
