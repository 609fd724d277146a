/*
 * Draws the photo part of the card form and carries a chosen, taken or dropped image through its
 * upload. It keeps no state: progress goes out through tell, the address through take, and both
 * come back as status and address at the next drawing. For a card that exists already the photo is
 * also linked at once, while a new card gets it when its form is saved.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../../base/text";
import { button } from "../../../../ui/controls/button";
import { type CardPlace, choosePhoto, hasCamera, linkCardPhoto, storeCardPhoto } from "../pictures/upload";

/** Where the form takes a photo: chosen, taken or dropped. */

export interface PhotoStatus {
  text: string;
  kind: "info" | "success" | "error";
  /**
   * While it is set, both buttons are busy and a dropped file is ignored.
   */
  isBusy?: boolean;
}

interface PhotoZone {
  place: CardPlace;
  /** A card that is there gets it at once, a new one with its form. */
  isLinked: boolean;
  address: string;
  status: PhotoStatus | undefined;
  tell(status: PhotoStatus | undefined): void;
  /**
   * With isLinked true the card itself has the photo already, so the form need not count it as a
   * change still to be saved.
   */
  take(address: string, isLinked: boolean): void;
}

export function photoZone(zone: PhotoZone): TemplateResult {
  const { address, status } = zone;
  const choose = (isNew: boolean) => async () => {
    // Clears what was said of the last photo before the choice begins. If nothing is chosen, no
    // upload starts.
    zone.tell(undefined);
    const photo = await choosePhoto(isNew);
    if (photo) await upload(zone, photo);
  };
  const drop = (event: DragEvent) => {
    mark(event, false);
    const photo = event.dataTransfer?.files[0];
    // A drop does not pass through the buttons, so it needs its own check for a running upload. Of
    // several files only the first is taken.
    if (photo && !status?.isBusy) void upload(zone, photo);
  };
  return html`<div
      id="addImageUploadZone"
      @dragover=${(event: DragEvent) => mark(event, true)}
      @dragleave=${(event: DragEvent) => mark(event, false)}
      @drop=${drop}
    >
      ${address ? html`<img src=${address} alt="" @load=${show(true)} @error=${show(false)} />` : nothing}
      <p>Drop image here<br />or</p>
      ${button({ id: "addImagePickBtn", label: "Choose image", busy: status?.isBusy === true, onTap: choose(false) })}
      ${hasCamera() ? button({ label: "Take photo", busy: status?.isBusy === true, onTap: choose(true) }) : nothing}
    </div>
    ${status ? html`<p id="addImageUploadStatus" class="photo-${status.kind}" role="status">${status.text}</p>` : nothing}`;
}

/**
 * An address that does not load hides its image. The load handler shows it again, because lit
 * keeps the same element when only the address changes.
 */
const show =
  (isThere: boolean) =>
  ({ target }: Event) => {
    (target as HTMLElement).hidden = !isThere;
  };

function mark(event: DragEvent, isOver: boolean): void {
  // Without this the browser would not allow the drop, and would handle the file in its own way.
  event.preventDefault();
  (event.currentTarget as HTMLElement).classList.toggle("over", isOver);
}

async function upload({ place, isLinked, tell, take }: PhotoZone, photo: File): Promise<void> {
  // A dropped file can be of any type, so it is checked before anything is sent.
  if (!photo.type.startsWith("image/")) {
    tell({ text: "Please select an image file.", kind: "error" });
    return;
  }
  tell({ text: "Uploading image...", kind: "info", isBusy: true });
  try {
    // A card that is not stored yet uploads under a draft id made from the time.
    const address = await storeCardPhoto(photo, isLinked ? place : { ...place, id: `draft-${Date.now()}` });
    // from here on it is not lost: the form keeps it even if the card cannot have it yet
    take(address, false);
    if (!isLinked) tell({ text: "Image uploaded. Save card to keep this image URL.", kind: "success" });
    else {
      // If linking fails, the form still has the address from the first take, and the error below
      // replaces the busy status, which frees the buttons again.
      await linkCardPhoto(address, place);
      take(address, true);
      tell({ text: "Image uploaded and linked to card.", kind: "success" });
    }
  } catch (error) {
    console.warn("[ADD PANEL IMAGE]", error);
    tell({ text: messageOf(error) || "Upload failed", kind: "error" });
  }
}
