import type { CardPosition, MenuCard } from "../../../src/services/menu/rules/menu-types";

/** Where cards stand on their page, in steps of 2 percent, as somebody would lay them out by hand. */

interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

const PAGE: Area = { left: 2, top: 2, width: 96, height: 96 };
/** The way back stands below. */
const SUBPAGE: Area = { ...PAGE, height: 86 };

const even = (size: number) => 2 * Math.floor(size / 2);

function place({ left, top, width, height }: Area): CardPosition {
  return { left, top, right: 100 - left - width, bottom: 100 - top - height };
}

/** In rows from the top left, side by side. */
function rowsIn(area: Area, count: number, columns: number, most = area.height): CardPosition[] {
  const width = even(area.width / columns);
  const height = Math.min(most, even(area.height / Math.ceil(count / columns)));
  return Array.from({ length: count }, (_, at) => {
    const [column, row] = [at % columns, Math.floor(at / columns)];
    return place({ left: area.left + column * width, top: area.top + row * height, width, height });
  });
}

export const categoryPlaces = (count: number) => rowsIn(PAGE, count, count <= 6 ? 3 : 4);

export const sizePlaces = (count: number) => rowsIn(SUBPAGE, count, count, 38);

export function dishPlaces(count: number): CardPosition[] {
  const columns = count <= 4 ? Math.max(2, count) : count <= 6 ? 3 : 4;
  return rowsIn(SUBPAGE, count, columns, 60);
}

/** What has to be chosen stands at the left, what can be at the right, and the next step beside the way back. */
export function withOptionPlaces(cards: readonly MenuCard[]): MenuCard[] {
  const choices = cards.filter(({ behavior }) => behavior === "CHOICE");
  const others = cards.filter(({ behavior }) => behavior !== "CHOICE" && behavior !== "NEXT");
  const side = others.length === 0 ? 96 : choices.length > 0 ? 32 : 0;
  const places = new Map<MenuCard, CardPosition>();

  if (others.length === 0) {
    const all = rowsIn({ ...SUBPAGE, height: 74 }, choices.length, Math.max(2, choices.length));
    choices.forEach((choice, at) => void places.set(choice, all[at]!));
  } else {
    const rows = choices.reduce((sum, { options }) => sum + (options?.length ?? 0) + 1, 0);
    let top = 2;
    for (const choice of choices) {
      const height = even(Math.min(14, 86 / rows) * ((choice.options?.length ?? 0) + 1));
      places.set(choice, place({ left: 2, top, width: side, height }));
      top += height;
    }
  }
  const area = { left: 2 + (side % 96), top: 2, width: 96 - (side % 96), height: 76 };
  const columns = others.length <= 4 ? [1, 2, 3, 2][others.length - 1]! : area.width < 96 ? 4 : 6;
  const all = rowsIn(area, others.length, columns, 38);
  others.forEach((card, at) => void places.set(card, all[at]!));
  const next = place({ left: 34, top: 80, width: 64, height: 18 });
  return cards.map((card) => ({ ...card, position: places.get(card) ?? next }));
}
