import { html } from "lit-html";
import { pause } from "../../../base/pause";
import { messageOf } from "../../../base/text";
import { isRefused } from "../../../services/cloud/rules/refused";
import {
  beginAgain,
  isFirestoreDocSizeExceededError,
  MaybeSavedError,
} from "../../../services/menu/edit-menu";
import { getBranchSafe } from "../../../services/menu/place";
import type { Menu } from "../../../services/menu/rules/cards/join";
import { OWN_DOCUMENT } from "../../../services/menu/rules/cards/join";
import {
  type LaidOut,
  layOutPage,
  layOutView,
  withPlacesOf,
} from "../../../services/menu/rules/cards/layout";
import { isSame } from "../../../services/menu/rules/same";
import { getSubmenus } from "../../../services/menu/submenus";
import { button } from "../../../ui/controls/button";
import { askConfirm, showMessage } from "../../../ui/overlays/dialog";
import { openModal } from "../../../ui/overlays/modal";
import { shownPage } from "../flow/flow";
import { getState } from "../state";
import { askAdminPin } from "./pin";
import { changeMenu, saysFailed, tellSaving } from "./save";

/** New places for all cards at one press: of the page on screen, or of the whole view. */

const GAP = 2;

export async function arrangePage(): Promise<void> {
  const { viewId, menu, flow } = getState();
  const page = shownPage(flow);
  const shown = page === undefined ? menu?.main.categories : menu?.pages[page]?.cards;
  const none = `ℹ️ No cards found in ${page === undefined ? "main menu" : "this submenu"}.`;
  if (!shown?.length) return showMessage(none);
  const name = "Auto layout";
  try {
    const laidOut = await arrange((menu) => layOutPage(menu, page, GAP), { viewId, page });
    const { categories, cards, notes, steps, putBack } = laidOut;
    // somebody has deleted it since it was opened
    if (categories + cards === 0) return await showMessage(none);
    const lines = [
      `✅ Auto layout done for ${categories + cards} card(s).`,
      notes > 0 && `🗒️ Note cards reserved at top: ${notes}`,
      steps > 0 && `➡️ Next cards pinned bottom-right (16x10): ${steps}`,
    ];
    await showResult(name, lines.filter(Boolean).join("\n"), putBack);
  } catch (error) {
    console.warn("[AUTO LAYOUT] Failed:", error);
    const says = isFirestoreDocSizeExceededError(error)
      ? "❌ Auto layout save failed: menu document is too large (>1MB)."
      : isRefused(error)
        ? "❌ Auto layout blocked by permissions."
        : saysFailed(error, `❌ Auto layout failed: ${messageOf(error)}`);
    await showMessage(says, name);
  }
}

export interface Status {
  text: string;
  isError?: boolean;
}

/** `tell` is called with what the tool is doing. */
export async function arrangeView(tell: (status: Status) => void): Promise<void> {
  const { viewId } = getState();
  const name = "Auto Layout Whole View";
  if (viewId === "") {
    tell({ text: "Open the target view first, then retry.", isError: true });
    await showMessage("❌ Please open the target view first. This tool only runs on the CURRENT view.", name);
    return;
  }
  const approval = await askAdminPin({
    action: "autoLayoutWholeView",
    reason: name,
    texts: { subtitle: name, message: `Enter admin PIN to continue:\n${name}` },
    refused: "❌ This PIN is not authorized.",
  });
  const message = `Apply Auto Layout to CURRENT view "${viewId}"?\n\n- Main menu categories\n- All submenus in this view\n\nThis will update card positions automatically.`;
  if (!approval || !(await askConfirm({ title: name, message }))) {
    tell({ text: "Cancelled." });
    return;
  }
  tell({ text: "Loading view data..." });
  // a large view takes a moment, and until then the screen says so
  await pause(100);
  const layOut = (menu: Menu) => {
    tell({ text: "Saving whole-view layout..." });
    return layOutView(menu);
  };
  try {
    const { menu, before, categories, cards, notes, steps, putBack } = await arrange(layOut, {
      viewId,
      isWhole: true,
    });
    const own = getSubmenus({ branch: getBranchSafe(), viewId });
    const pages = Object.entries(menu.kioskSubmenus);
    const inside = pages.filter(([id]) => !own[OWN_DOCUMENT + id]);
    // the cloud has refused these a document of their own; all others that stand inside were in place before
    const refused = inside.filter(([id, submenu]) => !isSame(submenu, before.kioskSubmenus[id]));
    const counts = [
      `Categories: ${categories}`,
      `Submenu cards: ${cards}`,
      `Notes reserved at top: ${notes}`,
      `Next pinned bottom-right (16x10): ${steps}`,
      `Saved to overflow: ${pages.length - inside.length}`,
      ...(refused.length > 0 ? [`inline fallback: ${refused.length}`] : []),
    ];
    const text = `Done. ${counts.join(", ")}`;
    tell({ text });
    const isUndone = await showResult(name, `✅ Auto Layout Whole View completed.\n${text}`, putBack);
    if (isUndone) tell({ text: "All cards are back where they stood." });
  } catch (error) {
    console.warn("[AUTO LAYOUT WHOLE VIEW] Failed:", error);
    const [status, alert] = isFirestoreDocSizeExceededError(error)
      ? ["menu document is too large (>1MB).", "failed: menu document is too large (>1MB)."]
      : isRefused(error)
        ? ["blocked by Firestore permissions.", "blocked by permissions."]
        : [messageOf(error), `failed: ${messageOf(error)}`];
    tell({ text: saysFailed(error, `Failed: ${status}`), isError: true });
    await showMessage(saysFailed(error, `❌ Auto Layout Whole View ${alert}`), name);
  }
}

interface Arranged extends LaidOut {
  before: Menu;
  /** For who has put the cards there by hand and wants them back. Answers whether they are. */
  putBack(): Promise<boolean>;
}

interface Part {
  viewId: string;
  /** Without it the main menu. */
  page?: string | undefined;
  isWhole?: boolean;
}

/** How it stood before a layout whose answer got lost: Undo after the next try has to lead there. */
const unanswered = new Map<string, Menu>();

/** Begins again with the menu as it is by then, when somebody has just deleted what was laid out. */
async function arrange(layOut: (menu: Menu) => LaidOut, part: Part): Promise<Arranged> {
  const { viewId, page, isWhole = false } = part;
  const options = { viewId, ...(isWhole && { to: "own" as const }) };
  const what = JSON.stringify(part);
  const run: { before?: Menu; done?: LaidOut } = {};
  const change = (menu: Menu) => {
    run.done = layOut(menu);
    run.before ??= (isSame(run.done.menu, menu) && unanswered.get(what)) || menu;
    return run.done.menu;
  };
  await beginAgain(async () => {
    delete run.before;
    const left = await changeMenu(change, options).catch((error) => {
      if (error instanceof MaybeSavedError && run.before) unanswered.set(what, run.before);
      throw error;
    });
    unanswered.delete(what);
    return left;
  });
  const { before, done } = run as Required<typeof run>;
  const moved = isWhole ? before : onlyPage(before, page);
  const putBack = () => tellSaving(changeMenu((menu) => withPlacesOf(menu, moved), options));
  return { ...done, before, putBack };
}

/** On others somebody else may be moving cards meanwhile. */
function onlyPage({ kioskMenuData, kioskSubmenus }: Menu, page: string | undefined): Menu {
  if (page === undefined) return { kioskMenuData, kioskSubmenus: {} };
  const submenu = kioskSubmenus[page];
  return { kioskMenuData: {}, kioskSubmenus: submenu ? { [page]: submenu } : {} };
}

/**
 * What was laid out by hand can be had back, also when the first try does not reach the cloud. Answers whether somebody has
 * done so.
 */
async function showResult(title: string, message: string, putBack: () => Promise<boolean>): Promise<boolean> {
  while (await askToUndo(title, message)) if (await putBack()) return true;
  return false;
}

function askToUndo(title: string, message: string): Promise<boolean> {
  return new Promise((resolve) => {
    const answer = (isUndo: boolean) => {
      modal.close();
      resolve(isUndo);
    };
    const modal = openModal({
      title,
      message,
      onDismiss: () => answer(false),
      content: () => html`<div class="ui-modal-actions">
        ${button({ label: "Undo", title: "Puts all cards back where they stood", onTap: () => answer(true) })}
        ${button({ label: "OK", look: "main", autofocus: true, onTap: () => answer(false) })}
      </div>`,
    });
  });
}
