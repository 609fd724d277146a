import type { QuickLevel } from "../../../../services/menu/rules/menu-types";
import { followDrags } from "../../../../ui/drags";
import { getState } from "../../state";
import { adminModeEnded, emptyCellTapped, itemOf, itemTapped, selectItem } from "../state";
import { pressArea } from "./area-drag";
import { cellUnder, pressCard } from "./card-drag";

/** A card moves by any spot but its buttons, an area by any spot that no card covers. A tap chooses what stands there. */
export function startDrags(menu: HTMLElement): void {
  const press = (pointer: PointerEvent) => {
    const target = pointer.target as Element;
    const handle = target.closest(".m2p-resize-handle");
    if (target.closest("button")) return undefined;
    const card = target.closest<HTMLElement>(".menu-card");
    if (card) return pressCard(card, pointer);
    const area = target.closest<HTMLElement>(".m2p-rect");
    return area ? pressArea(area, pointer, handle !== null) : undefined;
  };
  adminModeEnded.listen(followDrags(menu, press, () => getState().isAdminMode));
  // before the tap opens the card
  const choose = (event: MouseEvent) => {
    if (!getState().isAdminMode) return;
    const target = event.target as HTMLElement;
    const { cardId = "", customizationId: group } = target.closest<HTMLElement>(".menu-card")?.dataset ?? {};
    // options belong to their group, which has a form of its own
    const item = itemOf({ id: cardId, ...(group !== undefined && { group }) });
    if (item) {
      if (itemTapped(item.id)) event.stopPropagation();
      else selectItem(item.id);
    }
    if (!target.classList.contains("m2p-cell-grid")) return;
    const cell = cellUnder(target, event);
    const { level } = target.parentElement!.dataset;
    if (!cell) return;
    emptyCellTapped({
      level: level as QuickLevel,
      gridId: target.id,
      cell: cell.row * cell.columns + cell.column,
    });
  };
  menu.addEventListener("click", choose, true);
}
