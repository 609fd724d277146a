/*
 * Draws where a record belongs: buttons for the offered places and, once unfolded, selects for
 * level, attachment, reveal and parents. Nothing is kept here; a tap or choice gives the caller a
 * whole new place or fold state, and the caller draws again. ownPlace and newHomes prepare the
 * offered list: the place a record has, or the categories for a dish that lost its own.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import {
  LEVEL_LABELS,
  levelsAbove,
  type MenuPlace,
  withLevel,
} from "../../../../services/menu/rules/editing/places";
import type { QuickItem, QuickLevel } from "../../../../services/menu/rules/menu-types";
import { rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import { titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import { selectField } from "../../../../ui/controls/field";
import { sign } from "../../../../ui/signs";

/**
 * Where a dish or a group of options belongs. Nearly always that is one of the places that are open on the screen: one tap. All
 * else stands below, folded away until somebody wants it.
 */
interface PlaceFields {
  place: MenuPlace;
  /** In this order, with their labels. */
  levels: readonly { value: QuickLevel; label: string }[];
  levelLabel: string;
  /** The fields of a form begin with it. */
  name: string;
  /** Where what is open on the screen says that it belongs. */
  offered: readonly { label: string; place: MenuPlace }[];
  items: readonly QuickItem[];
  /**
   * Stands under the buttons while the fields are folded, and at the Parent select once they are
   * open, so it is not shown twice.
   */
  error: string | undefined;
  isUnfolded: boolean;
  onUnfold: (isUnfolded: boolean) => void;
  onChange: (place: MenuPlace) => void;
  /** Options name their parents before the level that makes them show. */
  parentsFirst?: boolean;
  hints?: boolean;
}

const nameOf = (items: readonly QuickItem[], id: string) => {
  // A parent may have been deleted while its id still stands in the record; it is then named
  // "(deleted)" and can still be removed by its chip.
  const item = items.find((other) => other.id === id);
  return item ? titleOf(item) : "(deleted)";
};

export function placeFields(props: PlaceFields): TemplateResult {
  const { place, offered, name, error, isUnfolded, onChange, onUnfold } = props;
  // Level and parents decide, the parents in their order: "a, b" and "b, a" do not match. attach
  // and reveal are not compared.
  const isAt = (other: MenuPlace) =>
    other.level === place.level && other.parents.join("\n") === place.parents.join("\n");
  return html`<section class="menu-place">
    <div class="menu-places" role="group" aria-label="Place in the menu">
      ${offered.map(
        (other) => html`<button
          type="button"
          data-level=${other.place.level}
          aria-pressed=${isAt(other.place) ? "true" : "false"}
          @click=${() => onChange(other.place)}
        >${other.label}<small>${LEVEL_LABELS[other.place.level]}</small></button>`,
      )}
      <button type="button" class="menu-place-more" aria-expanded=${isUnfolded ? "true" : "false"} @click=${() => onUnfold(!isUnfolded)}>
        ${offered.some((other) => isAt(other.place)) ? "Elsewhere" : LEVEL_LABELS[place.level]}${sign(isUnfolded ? "up" : "down")}
      </button>
    </div>
    ${error && !isUnfolded ? html`<p class="ui-field-note ui-field-error">${error}</p>` : nothing}
    ${isUnfolded ? html`<div class="menu-place-fields" data-for=${name}>${fieldsOf(props)}</div>` : nothing}
  </section>`;
}

/** For a record that has its place: a stray tap must not move it, so no other one is offered. */
export function ownPlace(
  place: MenuPlace,
  items: readonly QuickItem[],
): { label: string; place: MenuPlace }[] {
  // One parent gives "In Burgers" at level1 and "Below Burgers" at other levels. Two are both
  // named, and four give "Below Burgers and 3 others". No parents leave the label empty, which
  // turns into "Category".
  const [first = "", ...others] = place.parents.map((id) => nameOf(items, id));
  const label = first && `${place.level === "level1" ? "In" : "Below"} ${first}`;
  const more = others.length > 1 ? `${others.length} others` : others[0];
  return [{ label: (more ? `${label} and ${more}` : label) || "Category", place }];
}

/** A dish whose category was deleted: one tap brings it back. Nothing for any other record. */
export function newHomes(
  place: MenuPlace,
  items: readonly QuickItem[],
): { label: string; place: MenuPlace }[] {
  // Lost means that every parent is gone; one survivor is enough to keep the record from being
  // offered new homes.
  const isLost = place.parents.length > 0 && !items.some(({ id }) => place.parents.includes(id));
  if (!isLost || place.level !== "level1") return [];
  return items
    .filter(({ level }) => rankOf(level) === 0)
    .map((category) => ({ label: `In ${titleOf(category)}`, place: { ...place, parents: [category.id] } }));
}

function fieldsOf(props: PlaceFields) {
  const { place, name, items, hints, onChange } = props;
  const above = levelsAbove(place.level).map((value) => ({ value, label: LEVEL_LABELS[value] }));
  const level = selectField({
    name: `${name}Level`,
    label: props.levelLabel,
    options: props.levels,
    value: place.level,
    // Another level has other levels above it to attach to, so the change goes through withLevel
    // instead of overwriting level alone.
    onInput: (value) => onChange(withLevel(place, value as QuickLevel)),
  });
  // A category has nothing above it, so the other fields are left out.
  if (place.level === "category") return level;
  const attach = selectField({
    name: `${name}AttachLevel`,
    label: "Attach To (Parent Level)",
    options: above,
    value: place.attach ?? "",
    ...(hints && {
      hint: "You can attach (e.g. Level 3) to Category/Level 1 and reuse it as a shared modifier.",
    }),
    // Parents are picked from the attach level, so those chosen for the former one are dropped.
    onInput: (value) => onChange({ ...place, attach: value as QuickLevel, parents: [] }),
  });
  const reveal = selectField({
    name: `${name}RevealOn`,
    label: "Show When (reveal at)",
    options: above,
    value: place.reveal ?? "",
    ...(hints && {
      hint: "Controls at which level this item appears while navigating (independent from Attach).",
    }),
    onInput: (value) => onChange({ ...place, reveal: value as QuickLevel }),
  });
  const candidates = items.filter((item) => rankOf(item.level) === rankOf(place.attach));
  // Chosen parents leave the select, so none can be added twice.
  const left = candidates.filter(({ id }) => !place.parents.includes(id));
  // The select serves to add: its value is always "", and picking the empty entry does nothing.
  // Chosen parents stand below as chips.
  const parents = html`<div class="menu-parents">
    ${selectField({
      name: name === "cust" ? "custParentSelect" : `${name}Parent`,
      label: "Parent",
      options: [
        { value: "", label: "(Select parent)" },
        ...left.map((item) => ({ value: item.id, label: titleOf(item) })),
      ],
      value: "",
      error: props.error ?? "",
      onInput: (id) => id && onChange({ ...place, parents: [...place.parents, id] }),
    })}
    <div class="menu-parent-chips">
      ${place.parents.map(
        (id) => html`<span>${nameOf(items, id)}<button
            type="button"
            title="Remove parent"
            aria-label="Remove parent: ${nameOf(items, id)}"
            @click=${() => onChange({ ...place, parents: place.parents.filter((other) => other !== id) })}
          >×</button></span>`,
      )}
    </div>
  </div>`;
  return props.parentsFirst
    ? html`${level}${attach}${parents}${reveal}`
    : html`${level}${attach}${reveal}${parents}`;
}
