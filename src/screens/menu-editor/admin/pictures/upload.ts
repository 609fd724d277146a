import { storePhoto } from "../../../../services/cloud/photos";
import { getBranchSafe } from "../../../../services/menu/place";
import { changeCard } from "../save";

/** The photo of a card: it is stored first, and then the card says where. */

export interface CardPlace {
  viewId: string;
  /** Its submenu; nothing for a category. */
  page: string | undefined;
  id: string;
}

/** On the largest screen a card that takes the whole page is as wide. */
const LONGEST = 1_400;

export const storeCardPhoto = (photo: File, { viewId, id }: CardPlace): Promise<string> =>
  storePhoto(photo, {
    folder: "new-panel-card-images",
    below: [
      [getBranchSafe(), "branch"],
      [viewId, "view"],
      [id, "card"],
    ],
    usual: "image",
    longest: LONGEST,
  });

export async function linkCardPhoto(imageUrl: string, place: CardPlace): Promise<void> {
  const left = await changeCard(place, (card) => ({ ...card, imageUrl }));
  if (left.length > 0) throw new Error(`Could not find this card in view "${place.viewId}".`);
}

/** Nothing when the person chooses none. `isNew`: with the device's camera. */
export function choosePhoto(isNew = false): Promise<File | undefined> {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = "image/*";
  if (isNew) input.setAttribute("capture", "environment");
  return new Promise((resolve) => {
    input.addEventListener("change", () => resolve(input.files?.[0]));
    input.addEventListener("cancel", () => resolve(undefined));
    input.click();
  });
}

/** Only browsers of tablets and phones open the camera for a page that asks for a photo. */
export const hasCamera = () => "capture" in HTMLInputElement.prototype;
