/*
 * Runs the cases of places-cases.json against the layout code. The first test plays a list of
 * steps on two tills that share one cloud, each with its own queue of unsent drops, and compares
 * the cards each till shows at the end. The second opens categories one after the other, hands
 * each result to the next, and compares the areas left on screen.
 */
import { expect, test } from "vitest";
import {
  type CellGrid,
  cellsAfterDrop,
  cellsOf,
  type Drop,
  type HeldCells,
  type NO_CELLS,
  withCells,
} from "./cells";
import { AREA_IDS, areasOnScreen, openAreas, type Standing } from "./geometry";
import { withNextLevel } from "./next-level";
import cases from "./places-cases.json";

/**
 * A step may set several fields. They are handled in a fixed order: open, area, order, delete or
 * joins, add or drop, offline, online.
 */
interface Step {
  drop?: string;
  add?: string;
  cell?: number;
  delete?: string;
  /** Moved here, from above in the menu. */
  joins?: string;
  open?: string;
  area?: number[];
  order?: string;
  offline?: string;
  online?: string;
  by?: string;
}

interface CellCase {
  name: string;
  menu: "drinks" | "dishes";
  /**
   * Columns first, then rows; 4 by 3 where a case gives none.
   */
  grid?: number[];
  stored?: Record<string, number>;
  numbers?: Record<string, number>;
  steps: Step[];
  shows: string[];
  "shows B"?: string[];
  saved?: Record<string, number>;
}

test.each(cases.cells as CellCase[])("cells: $name", (given) => {
  const menu = new Map(
    Object.entries(cases.menus[given.menu]).map(([dish, cards]) => [dish, cards.split(" ")]),
  );
  let dish = [...menu.keys()][0]!;
  let grid: CellGrid = { cols: given.grid?.[0] ?? 4, rows: given.grid?.[1] ?? 3 };
  // Later steps copy the grid with a spread, so these bounds stay the same when its size changes.
  grid.bounds = { startCol: 1, endCol: 9, startRow: 0, endRow: 3 };
  let cloud = { cells: given.stored ?? {}, columns: {}, rows: {} } as typeof NO_CELLS;
  const tills = { A: newTill(), B: newTill() };

  function newTill() {
    return { isOffline: false, unsent: [] as Drop[], held: undefined as HeldCells | undefined };
  }
  type Till = ReturnType<typeof newTill>;

  const cards = () => menu.get(dish)!.map((id) => ({ key: id, id, cellNumber: given.numbers?.[id] }));
  // The drop is worked out on whatever is stored at that moment, so one sent late lands on what
  // the other till has changed meanwhile.
  const apply = (stored: typeof cloud, drop: Drop) => withCells(stored, cellsAfterDrop(stored, drop), drop);
  // What a till sees: the cloud with its own unsent drops on top. Those of the other till stay
  // unseen until they are sent.
  const known = (till: Till) => till.unsent.reduce(apply, cloud);
  const standing = (till: Till) => {
    const { cells, rows } = cellsOf(cards(), grid, known(till), till.held);
    return { rows, cells: Object.fromEntries(cards().map(({ key }, at) => [key, cells[at]!])) };
  };
  const show = (till: Till) => {
    const { cells, rows } = standing(till);
    return Array.from({ length: rows }, (_, row) =>
      Array.from({ length: grid.cols }, (_, col) => {
        // With 4 columns, row 1 and column 2 ask for cell 6. A cell without a card shows as a dot.
        return Object.keys(cells).find((key) => cells[key] === row * grid.cols + col) ?? "·";
      }).join(" "),
    );
  };
  const send = (till: Till) => {
    // splice(0) empties the queue as it hands the drops over in their order, so none is sent
    // twice.
    if (!till.isOffline) cloud = till.unsent.splice(0).reduce(apply, cloud);
  };

  for (const step of given.steps) {
    const till = tills[(step.by ?? "A") as "A" | "B"];
    if (step.open) dish = step.open;
    if (step.area) grid = { ...grid, cols: step.area[0]!, rows: step.area[1]! };
    // From here on the till passes these cells to cellsOf as held; before, it holds nothing.
    if (step.order) till.held = standing(till).cells;
    // Taken before the menu changes, because the record of a deletion carries where the cards
    // stood until then.
    const { cells: before, rows } = standing(till);
    if (step.delete || step.joins) {
      const left = menu.get(dish)!.filter((id) => id !== step.delete);
      menu.set(dish, step.joins ? [step.joins, ...left] : left);
      till.unsent.push({
        cards: cards(),
        grid,
        held: before,
        known: known(till),
        ...(rows > grid.rows && { rows }),
      });
      send(till);
    }
    if (step.add) menu.get(dish)!.push(step.add);
    const key = step.drop ?? step.add;
    if (key) {
      // Read after the new card was added, so its first cell is among the held ones.
      const { cells: held } = standing(till);
      till.unsent.push({ key, cell: step.cell!, cards: cards(), grid, held, known: known(till) });
      send(till);
    }
    // Comes after the drops, so what the same step drops is still sent.
    if (step.offline) tills[step.offline as "A" | "B"].isOffline = true;
    if (step.online) {
      const back = tills[step.online as "A" | "B"];
      back.isOffline = false;
      send(back);
    }
  }
  expect(show(tills.A)).toEqual(given.shows);
  expect(show(tills.B)).toEqual(given["shows B"] ?? given.shows);
  if (given.saved) expect(cloud.cells).toEqual(given.saved);
});

type StoredAreas = { like?: "usual" | "wide" } & Record<string, (number | string)[] | string>;

interface AreaCase {
  name: string;
  layouts: Record<string, StoredAreas | "usual" | "wide">;
  grid?: number[];
  opens: string[];
  deepest?: number;
  plusLevel?: boolean;
  shows: string[];
}

test.each(cases.areas as unknown as AreaCase[])("areas: $name", (given) => {
  const shared = cases.layouts as unknown as Record<string, StoredAreas>;
  // The level's own entry wins over the one from `like`. A shared layout may lean on another in
  // turn, as the call repeats itself.
  const rectsOf = (stored: StoredAreas): StoredAreas => {
    const { like, ...own } = stored;
    return { ...(like && rectsOf(shared[like]!)), ...own } as StoredAreas;
  };
  const layoutOf = (category: string) => {
    const stored = given.layouts[category];
    if (!stored) return undefined;
    const rects = Object.entries(rectsOf(typeof stored === "string" ? shared[stored]! : stored)).map(
      ([level, value]) => {
        const { id } = AREA_IDS[level as keyof typeof AREA_IDS];
        // A bare "hidden" stores no place at all, whereas "hidden" as fifth value keeps the place
        // beside it.
        if (value === "hidden") return [id, { visible: false }];
        const [left, top, width, height] = value as number[];
        // Sizes are given in percent. A width of 84 spans 7 columns and a height of 25 spans 3
        // rows, since 2.5 rounds up.
        const units = { colSpan: Math.round(width! / 12), rowSpan: Math.round(height! / 10) };
        const place = {
          leftPct: left! / 100,
          topPct: top! / 100,
          widthPct: width! / 100,
          heightPct: height! / 100,
        };
        return [id, { ...place, ...units, visible: value[4] !== "hidden" }];
      },
    );
    const [w, h] = given.grid ?? [12, 10];
    const gridStep = { widthStepPct: w! / 100, heightStepPct: h! / 100 };
    return { type: "m2_blue_page", gridStep, rects: Object.fromEntries(rects) };
  };
  let standing: Standing | undefined;
  for (const category of given.opens) {
    const layouts = { own: layoutOf(category), ofView: layoutOf("the view") };
    // Each opening starts from the areas that the one before left standing.
    standing = openAreas({ ...layouts, deepest: given.deepest ?? 3, before: standing });
  }
  if (given.plusLevel) standing = withNextLevel(standing!);
  const shows = areasOnScreen(standing!).map(({ level, rect, cols, rows }) => {
    const place = [rect.left, rect.top, rect.width, rect.height].map((part) => Math.round(part * 100));
    return `${level}: ${place.join(" ")}, ${cols}x${rows}`;
  });
  expect(shows).toEqual(given.shows);
});
