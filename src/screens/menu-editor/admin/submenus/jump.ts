import { goToMainMenu } from "../../cards/tap";
import { openPage } from "../../flow/steps";
import { takeWaitingNews } from "../../menu/menu";
import { change, getState } from "../../state";
import { adminModeEnded } from "../state";

/**
 * Submenus that are opened without the card that leads there. Nobody may begin to sell from one: a size would go without its
 * dish.
 */

/** By their places on the way. */
let jumps: { at: number; page: string }[] = [];

adminModeEnded.listen(() => {
  const { way } = getState().flow;
  if (jumps.some(({ at, page }) => way[at] === page)) goToMainMenu();
  jumps = [];
});

export function jumpTo(page: string): void {
  takeWaitingNews();
  const { menu, flow } = getState();
  if (!menu) return;
  const next = openPage(menu, flow, page).flow;
  if (next.way.length > flow.way.length) jumps.push({ at: flow.way.length, page });
  change({ flow: next });
}

/** Another submenu is on screen in the place of one that goes. */
export function jumpAway(kept: ReadonlyMap<string, string>): void {
  const { flow } = getState();
  const way = flow.way.map((id, at) => {
    const page = kept.get(id) ?? id;
    if (page !== id) jumps.push({ at, page });
    return page;
  });
  change({ flow: { ...flow, way } });
}
