/** The rows of what can be sold out, for bench/sold-out.ts. */

import { render } from "lit-html";
import "../src/screens/shell/settings/out-of-stock/page.css";
import { findRows, openList } from "../src/screens/shell/settings/out-of-stock/list";
import { PAGE, stockRows } from "../src/screens/shell/settings/out-of-stock/rows";
import { NO_MARKS } from "../src/services/menu/rules/stock/out-of-stock";
import type { MenuDocument } from "../src/services/menu/rules/stock/stock-list";
import "../src/ui/look";
import { median } from "./median-page";
import type { Figures } from "./page";

const WORDS = ["Chicken", "Cheese", "Chili", "Corn", "Beef", "Bean", "Rice", "Salad"];

export async function measure(): Promise<Figures> {
  // The two words make 64 pairs and the index makes each title unique: 10 gives "Chili Cheese 10",
  // from 10 % 8 = 2 and 10 >> 3 = 1.
  const documents = Array.from({ length: 2000 }, (_, index): MenuDocument => {
    const title = `${WORDS[index % 8]} ${WORDS[(index >> 3) % 8]} ${index}`;
    return { path: "", kind: "quickItem", id: `item_${index}`, fields: { title, level: "level1" } };
  });
  const place = document.createElement("ul");
  Object.assign(place.style, { height: "600px", overflow: "auto" });
  document.body.append(place);
  const list = openList(documents, NO_MARKS);
  const nothingToDo = () => undefined;
  const draw = (search: string) => {
    // The search goes through the whole list, but only the first page of what it finds is drawn.
    const rows = findRows(list, ["category", "item"], search).slice(0, PAGE);
    render(stockRows({ ...list, rows, renaming: [], choose: nothingToDo, rename: nothingToDo }), place);
    // Forces the layout, so that it counts in the figure.
    place.getBoundingClientRect();
  };
  // Neighbours differ by one letter, also from the last back to the first, so every run is a
  // single key press.
  const typed = ["", "c", "ch", "che", "chee", "che", "ch", "c"];
  draw("");
  // In the last figure even runs enter "chee" at once and odd runs clear it, so its median is
  // taken over both directions.
  return {
    "list made, ms": await median(() => openList(documents, NO_MARKS)),
    "letter typed, ms": await median((run) => draw(typed[run % typed.length]!)),
    "all letters taken off, ms": await median((run) => draw(run % 2 ? "" : "chee")),
  };
}
