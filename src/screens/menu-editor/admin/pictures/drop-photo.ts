/*
 * Lets photos be dropped on cards in admin mode, and opens the photo button's action on a double
 * tap. All listeners sit on the menu or the window and find the card from the event's target, so
 * cards that are drawn later need none of their own. Both ways go through `tapCardButton`.
 */
import { showMessage } from "../../../../ui/overlays/dialog";
import { getState } from "../../state";
import { tapCardButton } from "../card-buttons";
import { PARTS } from "../parts";
import { findCard } from "../state";

/** A photo that is dropped on a card is its own from then on; a double tap on a card asks for one. */
export function startDroppingPhotos(menu: HTMLElement): void {
  const cardAt = ({ target }: Event) => (target as Element).closest<HTMLElement>(".photo-card");
  const over = "card-image-dragover";
  const unmark = () => menu.querySelector(`.${over}`)?.classList.remove(over);
  // While something is dragged the browser tells only its types, not the files, so this is all
  // that can be checked before the drop.
  const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes("Files") === true;

  // beside a card the browser would open the photo in place of the page
  for (const event of ["dragover", "drop"] as const)
    addEventListener(event, (drag) => getState().isAdminMode && hasFiles(drag) && drag.preventDefault());
  // This event repeats while the pointer rests. A card that is marked already is left alone;
  // otherwise the old mark goes first, so one card at most is marked.
  menu.addEventListener("dragover", (event) => {
    const element = cardAt(event);
    if (element?.classList.contains(over)) return;
    unmark();
    if (getState().isAdminMode && hasFiles(event)) element?.classList.add(over);
  });
  menu.addEventListener("dragleave", (event) => {
    // Moving between elements inside the menu fires this too. Only a target outside, or null when
    // the pointer leaves the window, takes the mark away.
    if (!menu.contains(event.relatedTarget as Node | null)) unmark();
  });
  menu.addEventListener("drop", (event) => {
    unmark();
    // Of several files only the first is used.
    const photo = event.dataTransfer?.files[0];
    const card = findCard(cardAt(event)?.dataset.cardId ?? "");
    if (!getState().isAdminMode || !photo || !card) return;
    if (!photo.type.startsWith("image/")) void showMessage("Please drop an image file.");
    else void tapCardButton("photo", card, async () => (await PARTS.photo()).putCardPhoto(card, photo));
  });
  menu.addEventListener("dblclick", (event) => {
    const card = findCard(cardAt(event)?.dataset.cardId ?? "");
    const isTool = (event.target as Element).closest(
      ".card-tools, .card-resize-handle, input, select, textarea",
    );
    if (getState().isAdminMode && card && !isTool) void tapCardButton("photo", card);
  });
}
