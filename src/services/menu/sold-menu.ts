import { getMenuState } from "./menus";
import { isCardView } from "./place";
import { getM2QuickMenu } from "./quick-menu";
import { quickRecordsOf } from "./rules/cards/card-menu";
import { extractMenu } from "./rules/menu-bundle";
import type { QuickRecords } from "./rules/quick/quick-changes";

/** A view's newest menu that the device has, of either kind: both are sold by the same rules. */
export function readSoldMenu(viewId: string): QuickRecords | undefined {
  if (!isCardView(viewId)) return getM2QuickMenu({ viewId });
  const cards = getMenuState({ viewId });
  return cards && quickRecordsOf({ ...extractMenu(cards.raw), kioskMenuData: cards.kioskMenuData });
}
