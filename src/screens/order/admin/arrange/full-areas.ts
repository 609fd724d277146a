import { QUICK_LEVELS } from "../../../../services/menu/rules/quick/quick-levels";
import { showToast } from "../../../../ui/overlays/toast";
import { getStanding } from "../../layout/areas";
import { AREA_IDS } from "../../layout/geometry";
import { drawnLevel } from "../../layout/standing-cells";
import { drawNow } from "../../state";

/** After a change of areas or cells: where there are fewer cells than cards, all of them have become lower. */
export function tellIfFull(levels = QUICK_LEVELS.filter((level) => getStanding()?.areas[level].isShown)) {
  drawNow();
  const isFull = levels.some((level) => {
    const { cards = [], grid } = drawnLevel(AREA_IDS[level].gridId) ?? {};
    return grid && cards.filter(({ isGone }) => !isGone).length > grid.cols * grid.rows;
  });
  if (isFull) showToast("Please expand this area to fit all items.", "warning");
}
