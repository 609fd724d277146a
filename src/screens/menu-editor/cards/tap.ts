import { categoryNameOf } from "../../../services/menu/rules/cards/behavior";
import { linkOf } from "../../../services/menu/rules/cards/links";
import { showMessage } from "../../../ui/overlays/dialog";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { tellSoldOut } from "../cart/sold-out";
import { NO_FLOW, shownPage } from "../flow/flow";
import { type CardTap, goBack, openPage, type Step, tapAsAdmin, tapCard } from "../flow/steps";
import { takeWaitingNews } from "../menu/menu";
import { cart, change, type EditorMenu, getState } from "../state";
import { takesTap } from "../tools";

/** One listener for all cards: a card that is drawn anew between press and release loses no tap. */
export function tapMenu(event: Event): void {
  const target = event.target as Element;
  const id = target.closest<HTMLElement>("[data-card-id]")?.dataset.cardId;
  const { menu, isAdminMode } = getState();
  if (id === undefined || !menu || (isAdminMode && takesTap(event))) return;
  const option = target.closest<HTMLElement>("[data-option]")?.dataset.option;
  const takesOne = target.closest("[data-takes-one]") !== null || (event as MouseEvent).shiftKey;
  take(stepOf(menu, { id, option, takesOne }));
}

function stepOf(menu: EditorMenu, tap: CardTap): Step {
  const { flow, isAdminMode } = getState();
  if (shownPage(flow) !== undefined)
    return isAdminMode ? tapAsAdmin(menu, flow, tap.id) : tapCard(menu, flow, tap);
  const category = menu.main.categories?.find(({ id }) => id === tap.id);
  if (!category) return { flow };
  const thing = { kind: "category" as const, id: category.id, title: categoryNameOf(category) };
  if (!isAdminMode && menu.isSoldOut(thing)) return { flow };
  return openPage(menu, flow, linkOf(category, true));
}

export function stepBack(): void {
  const { menu, flow } = getState();
  if (menu) take(goBack(menu, flow));
}

export function goToMainMenu(): void {
  take({ flow: NO_FLOW });
}

function take({ flow, line, without = [], says }: Step): void {
  const { way } = getState().flow;
  change({ flow });
  // the same dish twice is two lines: each can still be changed by itself in the kitchen
  if (line) cart.set([...cart.lines, line]);
  // a double tap must not hit a card of the next page
  if (way.length !== flow.way.length) {
    ignoreSecondTap();
    takeWaitingNews();
  }
  tellSoldOut(without);
  if (says) void showMessage(says);
}
