/*
 * Builds a menu in memory as a flat list of documents in which a child names its parent in
 * parentIds. Names, ids and prices follow from the index alone, so each call gives equal content
 * and the runs can be compared.
 */
import type { MenuDocument } from "../src/services/menu/rules/stock/stock-list";

/** 2,000 dishes in 40 categories, each with three groups of four options. */
export function largeMenu(): MenuDocument[] {
  const list = <Made>(length: number, make: (index: number) => Made) =>
    Array.from({ length }, (_, at) => make(at));
  const record = (
    kind: MenuDocument["kind"],
    fields: { id: string; [field: string]: unknown },
  ): MenuDocument => {
    return { path: fields.id, kind, id: fields.id, fields };
  };
  return [
    ...list(40, (at) => record("quickItem", { id: `cat_${at}`, title: `Category ${at}`, level: "category" })),
    ...list(2_000, (at) => {
      const dish = { title: `Dish ${at}`, level: "level1", behavior: "ADD_TO_CART_DIRECT", price: 9.5 };
      // 50 dishes fall to each category: itm_41 goes to cat_1.
      return record("quickItem", { id: `itm_${at}`, ...dish, parentIds: [`cat_${at % 40}`] });
    }),
    ...list(6_000, (at) => {
      const options = list(4, (place) => ({
        id: `o${place}`,
        label: `Option ${at} ${place}`,
        price: place / 4,
      }));
      const group = { title: `Group ${at}`, level: "level2", options, rules: { maxOptions: 0 } };
      // The groups are dealt out in three rounds: itm_5 gets cus_5, cus_2005 and cus_4005.
      return record("quickGroup", { id: `cus_${at}`, ...group, parentIds: [`itm_${at % 2_000}`] });
    }),
  ];
}
