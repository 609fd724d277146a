/** A drawing of a dish, made of a few flat shapes. The card has the ground. */
export interface Drawing {
  shape: "burger" | "sandwich" | keyof typeof SHAPES;
  of: Ingredient[];
}

/**
 * The order of the ingredients counts: top to bottom in a burger or sandwich, left to right in a
 * bowl, main dish before side on a plate.
 */
export const draw = (shape: Drawing["shape"], ...of: Ingredient[]): Drawing => ({ shape, of });

const COLORS = {
  bun: "#d98e3f",
  bread: "#e6b566",
  beef: "#6b3f2a",
  chicken: "#d99a4e",
  fish: "#e3b04f",
  beans: "#4b3a3f",
  mushrooms: "#b49a83",
  batter: "#d99a4e",
  bacon: "#b5473c",
  ham: "#e79a9a",
  tuna: "#c9a58f",
  cheese: "#f6c445",
  lettuce: "#6fae45",
  tomato: "#d8452f",
  onion: "#e9d6e6",
  egg: "#fff3c9",
  avocado: "#a9c457",
  rice: "#f3ead7",
  corn: "#f2c230",
  cabbage: "#c7d99a",
  potatoes: "#f0c04d",
  sweetPotatoes: "#e0762e",
  macaroni: "#f3b73b",
  chowder: "#efe0bd",
  cola: "#5a2d1e",
  tea: "#b5652a",
  lemonade: "#f5de6b",
  juice: "#f39a2b",
  water: "#bfe1f2",
  coffee: "#5b3a29",
  milk: "#fff8ec",
  chocolate: "#4e2c20",
  apple: "#d9a441",
  strawberry: "#ee8fa0",
} as const;

type Ingredient = keyof typeof COLORS;

export function drawDish({ shape, of }: Drawing): string {
  // The shapes take different numbers of colours, and this wider type lets one call serve them
  // all. The type checker therefore does not count ingredients: a plate with only one would get
  // `undefined` as the colour of its side.
  const drawShape: (...colors: string[]) => string = SHAPES[shape];
  // SVG paints in document order, so the ground comes first and the dish covers it.
  const ground = `<ellipse cx="80" cy="97" rx="56" ry="6" fill="#ecdcc4"/>`;
  const dish = drawShape(...of.map((name) => COLORS[name]));
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 110">${ground}${dish}</svg>`;
}

const box = (x: number, y: number, width: number, height: number, radius: number, color: string) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${color}"/>`;
const oval = (x: number, y: number, across: number, down: number, color: string) =>
  `<ellipse cx="${x}" cy="${y}" rx="${across}" ry="${down}" fill="${color}"/>`;
const path = (line: string, color: string) => `<path d="${line}" fill="${color}"/>`;

/** The lower half of the bread with the layers on it, the first one on top, and where that ends. */
function stack(layers: string[], bread: string, height: number): [drawing: string, top: number] {
  const bottom = 82;
  // y grows downwards. Three burger layers of 9 give 82 - 27 = 55, and the layers begin at 55, 64
  // and 73. Without layers the upper bread sits right on the lower.
  const top = bottom - layers.length * height;
  const parts = layers.map((color, index) => {
    const y = top + index * height;
    // leaves and cheese hang over the edge
    if (color === COLORS.lettuce) {
      return path(`M32 ${y}h96l-6 ${height + 4}-10-5-11 5-11-5-11 5-11-5-11 5-10-5-9 5z`, color);
    }
    // Known by its colour, like lettuce, so no other ingredient may share these two values, as
    // chicken and batter share theirs.
    if (color === COLORS.cheese) return path(`M34 ${y}h92l-14 ${height + 5}-18-6-20 7-22-7z`, color);
    return box(36, y, 88, height, 4, color);
  });
  // the upper layers lie over the lower ones
  return [box(36, bottom, 88, 13, 6, bread) + parts.reverse().join(""), top];
}

const SHAPES = {
  burger: (...layers: string[]) => {
    const [half, top] = stack(layers, COLORS.bun, 9);
    // Every second seed sits 6 lower. They are joined after the dome, or it would hide them.
    const seeds = [60, 76, 92, 104].map((x, index) => oval(x, top - 22 + (index % 2) * 6, 3, 1.8, "#f7e2b4"));
    return half + path(`M34 ${top}c0-26 20-34 46-34s46 8 46 34z`, COLORS.bun) + seeds.join("");
  },
  sandwich: (...layers: string[]) => {
    const [half, top] = stack(layers, COLORS.bread, 8);
    // The pick ends at `top - 14`, one unit below the upper edge of the bread, so the two touch.
    const pick = box(79, top - 34, 2, 20, 1, "#b98b4a") + oval(80, top - 34, 4, 4, "#7fae3f");
    return half + box(34, top - 15, 92, 15, 7, COLORS.bread) + pick;
  },
  // Four colours land at x = 50, 70, 90 and 110, every second one 5 higher. The division by
  // `colors.length - 1` calls for at least two. The bowl is painted over their lower halves.
  bowl: (...colors: string[]) =>
    colors
      .map((color, index) =>
        oval(50 + (index * 60) / (colors.length - 1), 52 - (index % 2) * 5, 22, 17, color),
      )
      .join("") +
    path("M26 56h108c0 24-18 40-54 40s-54-16-54-40z", "#3f6f8f") +
    box(24, 53, 112, 7, 3, "#5588a8"),
  plate: (main: string, side: string) =>
    oval(80, 78, 62, 17, "#dfe6ea") +
    oval(80, 75, 58, 15, "#ffffff") +
    [0, 1, 2, 3, 4, 5]
      .map((index) => oval(92 + (index % 3) * 11, 66 + Math.floor(index / 3) * 9, 9, 8, side))
      .join("") +
    path("M32 72c2-20 22-32 42-26 16 4 22 18 16 27-8 11-56 14-58-1z", main) +
    path("M46 62c6-8 18-12 28-9l-2 4c-9-2-17 1-23 8z", "#ffffff44"),
  soup: (color: string) =>
    path("M24 54h112c0 26-20 42-56 42s-56-16-56-42z", "#b5544a") +
    oval(80, 54, 56, 14, "#cf6d61") +
    oval(80, 54, 48, 10, color) +
    [60, 76, 92, 100].map((x, index) => oval(x, 52 + (index % 2) * 5, 4, 2, COLORS.lettuce)).join(""),
  // Four rings behind, three in front, then the basket over the lower edges.
  basket: (color: string) =>
    [46, 66, 86, 106].map((x, index) => ring(x + 4, 50 - (index % 2) * 10, color)).join("") +
    [56, 80, 100].map((x) => ring(x, 58, color)).join("") +
    path("M28 60h104l-12 36H40z", "#c4483a") +
    path("M28 60h104l-3 9H31z", "#ffffff"),
  // `(index * 7) % 16` gives 0, 7, 14, 5, 12, 3, 10 and 1, which looks uneven yet is the same each
  // time. The carton hides the lower ends.
  fries: (color: string) =>
    [0, 1, 2, 3, 4, 5, 6, 7]
      .map((index) => box(48 + index * 8, 20 + ((index * 7) % 16), 7, 60, 2, color))
      .join("") +
    path("M42 50c12 10 64 10 76 0l-9 46H51z", "#c4483a") +
    oval(80, 76, 11, 11, "#f7d9a8"),
  glass: (color: string) =>
    path("M88 8l5 1-8 40h-5z", "#d8452f") +
    path("M50 26h60l-7 70H57z", "#ffffff") +
    path("M52 38h56l-5.500 54H57.500z", color) +
    [66, 84, 94].map((x, index) => box(x, 44 + index * 8, 11, 11, 3, "#ffffff66")).join(""),
  // Handle and steam are lines with a stroke, which `path` cannot give, as it only fills.
  mug: (color: string) =>
    `<path d="M108 50c20-4 24 26-2 26" fill="none" stroke="#e9eef1" stroke-width="8"/>` +
    `<path d="M66 30c-5-7 5-9 0-17M84 30c-5-7 5-9 0-17" fill="none" stroke="#d9c5a8" stroke-width="3" stroke-linecap="round"/>` +
    path("M42 42h68v36c0 12-8 18-18 18H60c-10 0-18-6-18-18z", "#ffffff") +
    oval(76, 42, 34, 7, "#e9eef1") +
    oval(76, 42, 29, 5, color),
  pie: (color: string) =>
    path("M30 88l84-48 20 14v34z", color) +
    path("M30 88l84-48 20 14z", "#eec27a") +
    path("M114 40c10-4 24 4 24 14s-4 34-4 34V54z", "#c98a3d"),
  cake: (color: string) =>
    path("M36 56l30-16h62l-28 16z", "#ffffff") +
    path("M36 56h64v36H36zM100 56l28-16v36l-28 16z", color) +
    box(36, 70, 64, 5, 0, "#ffffff55") +
    oval(84, 42, 7, 6, "#d8452f"),
  // The cup follows the scoops and covers where they end.
  sundae: (color: string) =>
    oval(66, 42, 19, 18, color) +
    oval(94, 42, 19, 18, COLORS.milk) +
    oval(80, 30, 19, 18, color) +
    oval(80, 12, 5, 5, "#d8452f") +
    path("M40 50h80l-22 30H62z", "#cfe3ee") +
    path("M76 80h8v10h16v5H60v-5h16z", "#cfe3ee"),
};

/**
 * Stands below `SHAPES`, which works because the shapes call it only once the module has loaded.
 */
const ring = (x: number, y: number, color: string) =>
  `<ellipse cx="${x}" cy="${y}" rx="13" ry="11" fill="none" stroke="${color}" stroke-width="8"/>`;
