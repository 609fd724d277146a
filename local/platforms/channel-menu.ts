import {
  buildUberMenuPayloadFromViewState,
  type UberMenu,
} from "../../src/services/channels/rules/uber/from-cards";
import type { UberMenuPayload, UberModifierGroup } from "../../src/services/channels/rules/uber/types";
import { aboutView, viewMenuOf } from "../../src/services/channels/rules/uber/view-menu";
import {
  findMark,
  readStockMarks,
  type StockedThing,
} from "../../src/services/menu/rules/stock/out-of-stock";
import type { MenuDocument } from "../../src/services/menu/rules/stock/stock-list";
import type { Database, Reader } from "../database/types";
import type { OrderPlace } from "../functions/platforms/online-ordering";

/** The same translation as for a platform, so that a guest reads the same dishes, choices and prices everywhere. */
export function readChannelMenu(
  reader: Reader,
  { branch, viewId }: OrderPlace,
  { isAsAtTill = false } = {},
): UberMenu {
  const path = `branches/${branch}/views/${viewId}`;
  const menu = `${path}/menu/menustate`;
  const read = (collection: string, kindOf: (id: string) => MenuDocument["kind"]) =>
    reader.query({ collection }).map(({ path: at, fields }): MenuDocument => {
      const id = at.split("/").at(-1)!;
      return { path: at, kind: kindOf(id), id, fields: { id, ...fields } };
    });
  const documents = [
    ...read(`${path}/menu`, (id) => (id === "menustate" ? "menu" : "submenu")).filter(
      ({ id }) => id === "menustate" || id.startsWith("sub__"),
    ),
    ...read(`${menu}/m2QuickItems`, () => "quickItem"),
    ...read(`${menu}/m2QuickCustomizations`, () => "quickGroup"),
  ];
  const about = aboutView(viewId, reader.get(path)?.fields, reader.get(`branches/${branch}`)?.fields);
  return buildUberMenuPayloadFromViewState({ ...viewMenuOf(documents, about), isAsAtTill });
}

/**
 * The same for whoever has a link to it: a large menu takes a third of a second, and the tills would wait for everybody who
 * opens it once more. It is made anew after each change of its view, or of the branch's own document.
 */
export function keepChannelMenus(database: Database): (place: OrderPlace) => UberMenu {
  const kept = new Map<string, UberMenu>();
  const keyOf = ({ branch, viewId }: OrderPlace) => `branches/${branch}/views/${viewId}`;
  database.onCommit((changes) => {
    for (const { path } of changes) {
      kept.delete(path.split("/", 4).join("/"));
      if (path.split("/").length > 2) continue;
      for (const key of kept.keys()) if (key.startsWith(`${path}/`)) kept.delete(key);
    }
  });
  return (place) => {
    const menu = kept.get(keyOf(place)) ?? readChannelMenu(database, place, { isAsAtTill: true });
    kept.set(keyOf(place), menu);
    return menu;
  };
}

/** What the restaurant still has. As at the till, a group asks for no more than what is left of it. */
export function withoutSoldOut({ payload, known }: UberMenu, settings: object, now: number): UberMenuPayload {
  const marks = readStockMarks(settings as Record<string, unknown>, now);
  const isOut = (thing?: StockedThing) => thing !== undefined && findMark(marks, thing, now) !== undefined;
  const isOfOutChoice = ({ id }: { id: string }) => isOut(known.get(id)?.choice);
  const items = new Map(payload.items.map((item) => [item.id, item]));
  const out = new Set(
    payload.items
      .filter(({ id, title }) => {
        const thing = known.get(id) ?? { kind: "item" as const, id, title: title.translations.en_us };
        return isOut(thing) || isOut(thing.tab) || isOut(thing.choice);
      })
      .map(({ id }) => id),
  );
  const mostOf = (group: string, id: string) =>
    items.get(id)!.quantity_info.overrides?.find(({ context_value }) => context_value === group)?.quantity
      .max_permitted ?? 1;
  const groups = payload.modifier_groups.map((group): UberModifierGroup => {
    const left = group.modifier_options.filter(({ id }) => !out.has(id));
    if (left.length === group.modifier_options.length) return group;
    const { min_permitted = 0, min_permitted_unique = 0, ...most } = group.quantity_info.quantity;
    const reachable = left.reduce((sum, { id }) => sum + mostOf(group.id, id), 0);
    const quantity = {
      ...most,
      min_permitted: Math.min(min_permitted, reachable),
      min_permitted_unique: Math.min(min_permitted_unique, left.length),
    };
    return { ...group, modifier_options: left, quantity_info: { quantity } };
  });
  // nobody can order what has none of the sizes left of which one has to be chosen
  const before = new Map(payload.modifier_groups.map((group) => [group.id, group]));
  const isSpent = ({ id, modifier_options }: UberModifierGroup) => {
    const { modifier_options: all, quantity_info } = before.get(id)!;
    const isRequired = (quantity_info.quantity.min_permitted ?? 0) > 0 && !all.some(isOfOutChoice);
    return isRequired && modifier_options.length === 0;
  };
  const spent = new Set(groups.filter(isSpent).map(({ id }) => id));
  const canBeHad = ({ id }: { id: string }) =>
    !out.has(id) && !items.get(id)!.modifier_group_ids?.ids.some((group) => spent.has(group));
  return {
    ...payload,
    categories: payload.categories
      .filter(({ id, title }) => !isOut({ kind: "category", id, title: title.translations.en_us }))
      .map((category) => ({ ...category, entities: category.entities.filter(canBeHad) }))
      .filter(({ entities }) => entities.length > 0),
    modifier_groups: groups,
  };
}
