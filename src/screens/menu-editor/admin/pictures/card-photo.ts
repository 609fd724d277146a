/*
 * Gives a card its photo, either one chosen now or one handed over, and tells the person how it
 * went. Failures end here in a message, so callers need not catch them.
 */
import { messageOf } from "../../../../base/text";
import { showMessage } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { getState } from "../../state";
import type { CardOnScreen } from "../../tools";
import { choosePhoto, linkCardPhoto, storeCardPhoto } from "./upload";

export async function uploadCardPhoto(card: CardOnScreen): Promise<void> {
  const photo = await choosePhoto();
  if (photo) await putCardPhoto(card, photo);
}

export async function putCardPhoto({ card: { id }, page }: CardOnScreen, photo: File): Promise<void> {
  // Noted before the first wait, so changing the view during the upload does not move the link to
  // another view.
  const place = { viewId: getState().viewId, page, id };
  try {
    // Storing comes first: if it fails, the card is left as it was.
    await linkCardPhoto(await storeCardPhoto(photo, place), place);
    showToast("Photo uploaded.", "success", { ttlMs: 2_200, place: "left" });
  } catch (error) {
    console.warn("[NEW PANEL CARD IMAGE UPLOAD]", error);
    await showMessage(`Photo upload failed: ${messageOf(error) || "Upload failed"}`);
  }
}
