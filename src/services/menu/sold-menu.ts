import { getMenuState } from "./menus";
import { isCardView } from "./place";
import { getM2QuickMenu } from "./quick-menu";
import { nameOf } from "./rules/cards/behavior";
import { quickRecordsOf } from "./rules/cards/card-menu";
import { joinMenu } from "./rules/cards/join";
import { extractMenu } from "./rules/menu-bundle";
import type { MenuCard } from "./rules/menu-types";
import { listCards, priceOf } from "./rules/prices";
import type { QuickRecords } from "./rules/quick/quick-changes";
import { rankOf } from "./rules/quick/quick-levels";

/** What cannot be sold, as what stands for its price is no number. Nobody pays for a category. */
export function unpricedOf(viewId: string): string[] {
  const menu = joinMenu({ menustate: { ...getMenuState({ viewId })?.raw } });
  const cards = listCards({
    ...menu,
    kioskMenuData: { cards: menu.kioskMenuData.cards ?? [] },
  }) as MenuCard[];
  const items = (getM2QuickMenu({ viewId })?.items ?? []).filter(({ level }) => rankOf(level) !== 0);
  const names = [...cards, ...items].filter((entry) => priceOf(entry) === undefined).map(nameOf);
  return [...new Set(names)];
}

/** A view's newest menu that the device has, of either kind: both are sold by the same rules. */
export function readSoldMenu(viewId: string): QuickRecords | undefined {
  if (!isCardView(viewId)) return getM2QuickMenu({ viewId });
  const cards = getMenuState({ viewId });
  return cards && quickRecordsOf({ ...extractMenu(cards.raw), kioskMenuData: cards.kioskMenuData });
}
