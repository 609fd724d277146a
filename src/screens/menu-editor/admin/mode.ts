/*
 * Connects the admin tools to the screen once, when this module is loaded, and switches the mode
 * on and off after that. The calls at the end start the tools and fill the places that the screen
 * keeps for them, so starting the mode again adds no second listeners.
 */
import { pause } from "../../../base/pause";
import { Brain } from "../../../services/menu/brain";
import { dismissModals } from "../../../ui/overlays/modal";
import { setAdminMode } from "../menu/menu";
import { loadViews } from "../menu/view";
import { getState, onDraw } from "../state";
import { adminSections, endAdminMode, headerTools } from "../tools";
import { startCardTools } from "./card-tools";
import { startDraggingCards } from "./drag-cards";
import { adminHeader } from "./header";
import { loadParts } from "./parts";
import { startDroppingPhotos } from "./pictures/drop-photo";
import { startPictureTemplate } from "./pictures/template";
import { startQuickEdit } from "./quick-edit/fields";
import { layoutSection, viewsSection } from "./settings";
import { adminModeEnded, openCard } from "./state";
import "./admin.css";

/** The switch between selling from the menu and arranging it. It is never stored: each start of the screen sells. */
export function startAdminMode(): void {
  setAdminMode(true);
  // Not awaited: the mode is on at once, and the loading follows behind it.
  void pause(1_800).then(loadMore);
}

/** What live news may have missed is not to be arranged over. */
async function loadMore(): Promise<void> {
  // The parts load alongside; only the views are waited for before the menu is refreshed.
  void loadParts();
  await loadViews();
  await Brain.refreshOnce().catch((error) => console.warn("[ADMIN] The menu was not refreshed:", error));
}

function leave(): void {
  // The end is announced first, with the mode still on; the switch itself comes last.
  adminModeEnded.emit();
  openCard(undefined);
  dismissModals();
  setAdminMode(false);
}

startCardTools();
/**
 * Looked up at import, so the container has to be in the page before this module loads.
 */
const menu = document.querySelector<HTMLElement>("#menuContainer")!;
startDraggingCards(menu);
startDroppingPhotos(menu);
startQuickEdit();
startPictureTemplate();
endAdminMode.fill(leave);
headerTools.fill(() => adminHeader(leave));
adminSections.views.fill(viewsSection);
adminSections.layout.fill(layoutSection);
onDraw(() => document.body.classList.toggle("admin-mode", getState().isAdminMode));
