import { textOf, wordOf } from "../../../../base/text";
import {
  type CardForm,
  type CardKind,
  cardFields,
  cardFormOf,
  NEW_SUBMENU,
  opensSubmenu,
  withCardForm,
  withChoiceKey,
} from "../editing/card-form";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
import { END, withNewCard } from "../places/layout";
import { hasPart } from "./behavior";
import { emptyList } from "./changes";
import { newSubmenuId } from "./copies";
import { leadsOf, nameOfSubmenu, submenusOf } from "./doubles";
import type { Menu } from "./join";
import { withLink } from "./links";
import { withCard, withSubmenu } from "./parts";

/** A card as its form is saved: where it belongs, and the submenu that it opens. */

export interface CardEntry {
  /** Its submenu; nothing for a category. */
  page: string | undefined;
  /** Made when the form opens: saved twice it is still one card. */
  id: string;
  /** When the form was opened: a submenu whose name has no Latin letters is called by it, once however often it is tried. */
  madeAt: number;
  form: CardForm;
  /** Of a card that was there: the card, and its form as it began. */
  opened?: { card: MenuCard | MenuCategory; form: CardForm } | undefined;
}

export const kindOf = ({ page }: Pick<CardEntry, "page">): CardKind =>
  page === undefined ? "category" : "card";

/** The menu with this card. Once more it makes no difference. */
export function withCardEntry(before: Menu, entry: CardEntry): Menu {
  const { page, id, form, opened } = entry;
  const kind = kindOf(entry);
  let menu = emptyList(before);
  let target = form.target;
  if (target === NEW_SUBMENU && opensSubmenu(form, kind)) {
    const submenu = submenuNamed(menu, form.newSubmenu, entry.madeAt, page);
    target = submenu.id;
    menu = withSubmenu(menu, target, (there) => there ?? submenu);
  }
  const named = { ...form, target: target || opened?.form.target || "" };
  const save = <Card extends MenuCard | MenuCategory>(card: Card): Card =>
    opened ? withCardForm(card, { opened: opened.form, form: named, kind }) : card;
  /** A new one finds its place. One that somebody has deleted meanwhile goes back to where it was. */
  const add = <Card extends MenuCard | MenuCategory>(cards: readonly Card[]): Card[] => {
    if (opened) return [...cards, save(opened.card as Card)];
    const made = { id, ...cardFields(named, kind) } as Card;
    if (page === undefined) return withNewCard(cards, made);
    return withNewCard(cards, { ...made, createdAt: new Date(entry.madeAt) }, END);
  };
  const put = <Card extends MenuCard | MenuCategory>(cards: readonly Card[] = []): Card[] =>
    cards.some((card) => card.id === id)
      ? cards.map((card) => (card.id === id ? save(card) : card))
      : add(cards);

  if (page === undefined) {
    const { kioskMenuData: main } = menu;
    return { ...menu, kioskMenuData: { ...main, categories: put(main.categories) } };
  }
  const hadKey = opened && hasPart(opened.form.behavior, "options") && hasPart(form.behavior, "options");
  const key = hadKey ? opened.form.choiceKey : "";
  return withSubmenu(
    menu,
    page,
    (submenu) =>
      submenu && { ...submenu, cards: withChoiceKey(put(submenu.cards), key, form.choiceKey.trim()) },
  );
}

/** What was changed of a card on the spot. */
export type CardPatch = Partial<Omit<CardForm, "levels">> & { levels?: Partial<CardForm["levels"]> };

/**
 * The menu with this changed in a card that is there. What its other behaviors need stays: whoever has chosen a wrong one finds
 * it again.
 */
export function withCardPatch(
  menu: Menu,
  { page, id, madeAt }: { page: string; id: string } & Pick<CardEntry, "madeAt">,
  patch: CardPatch,
): Menu {
  const card = menu.kioskSubmenus[page]?.cards?.find((other) => other.id === id);
  if (!card) return menu;
  const behavior = patch.behavior === undefined ? {} : { behavior: patch.behavior };
  const base = patch.behavior === undefined ? card : { ...card, ...behavior };
  // a form reads a card without a behavior as one that goes into the cart
  const opened = { card: base, form: { ...cardFormOf(base, "card"), ...behavior } };
  const next = withCardEntry(
    withCard(menu, page, id, () => base),
    { page, id, madeAt, opened, form: patchedForm(opened.form, patch) },
  );
  return patch.target === "" ? withCard(next, page, id, (card) => card && withLink(card, null)) : next;
}

export function patchedForm(form: CardForm, { levels, ...patch }: CardPatch): CardForm {
  const picture = patch.imageUrl === undefined ? {} : { usesImage: patch.imageUrl.trim() !== "" };
  return { ...form, ...patch, ...picture, levels: { ...form.levels, ...levels } };
}

/** One of this name that the view has, else a new one. The card's own page is none: "Coffee" in "Coffee" would lead nowhere. */
export function submenuNamed(menu: Menu, name: string, now: number, page?: string): MenuSubmenu {
  const there = submenusOf(menu).find(
    (submenu) => submenu.id !== page && wordOf(nameOfSubmenu(submenu)) === wordOf(name),
  );
  return there ?? { id: newSubmenuId(menu, name, now), name: name.trim(), cards: [] };
}

/** The menu without a submenu that was made for a card and is of no use any more: it is empty, and nothing opens it. */
export function withoutUnused(menu: Menu, id: string): Menu {
  const isUsed = (menu.kioskSubmenus[id]?.cards ?? []).length > 0 || leadsOf(menu).has(id);
  return isUsed ? menu : withSubmenu(menu, id, () => undefined);
}

/** Where the picture of a dish of this name would stand. */
export function suggestedImage(title: string): string {
  const name = title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "_")
    .replace(/^_|_$/g, "");
  return `img/${textOf(title) === "" ? "title" : name}.png`;
}
