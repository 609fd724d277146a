/*
 * Fills in the pictures of a view's cards from one address template, asked for by a button or from
 * the console. The template is remembered in the browser, and the change itself goes through
 * `changeMenu`.
 */
import { readText, writeText } from "../../../../base/store";
import { messageOf, textOf } from "../../../../base/text";
import { withPicturesOf } from "../../../../services/menu/rules/cards/picture-template";
import { showMessage } from "../../../../ui/overlays/dialog";
import { getState } from "../../state";
import { changeMenu, saysFailed } from "../save";

/** At a technician's console, or on a page that has a field and a button for it. */

const KEY = "zel:imageSyncTemplate:v1";

/**
 * Looked up at each use, and null on a page without the field.
 */
const findField = () => document.querySelector<HTMLInputElement>("#imageUrlTemplateInput");

async function syncImageUrlsFromTemplate(asked?: string): Promise<void> {
  // The argument goes before the field, and the field before the stored text. An empty field still
  // counts, since `??` passes over only null and undefined: it ends at the message below and not
  // at the stored template.
  const template = textOf(asked ?? findField()?.value ?? readText(KEY));
  if (!template.includes("{title}")) {
    await showMessage("❌ Please enter a template containing {title}.");
    return;
  }
  writeText(KEY, template);
  // The menu is only checked for being there; the change below works on the one that `changeMenu`
  // hands in.
  const { viewId, menu } = getState();
  if (viewId === "" || !menu) {
    await showMessage(viewId === "" ? "❌ Branch or view not available." : "❌ Menu not available.");
    return;
  }
  // Set inside the change and not added up, so running the change twice would not double the
  // number.
  let count = 0;
  try {
    await changeMenu(
      (menu) => {
        const next = withPicturesOf(template, menu);
        count = next.count;
        return next.menu;
      },
      { viewId },
    );
    await showMessage(`✅ Synced ${count} images.`);
  } catch (error) {
    console.warn("[IMAGE SYNC]", error);
    await showMessage(saysFailed(error, `❌ The images were not saved: ${messageOf(error)}`));
  }
}

export function startPictureTemplate(): void {
  const field = findField();
  if (field) {
    field.value = readText(KEY) ?? "";
    field.addEventListener("input", () => writeText(KEY, field.value.trim()));
  }
  document
    .querySelector("#syncImageUrlsBtn")
    ?.addEventListener("click", () => void syncImageUrlsFromTemplate());
  // Makes it callable from the console, with the template as its argument.
  window.syncImageUrlsFromTemplate = syncImageUrlsFromTemplate;
}

declare global {
  interface Window {
    /** `await syncImageUrlsFromTemplate("https://pictures.example/{title}.jpg")` gives each card of the view its picture. */
    syncImageUrlsFromTemplate?: typeof syncImageUrlsFromTemplate;
  }
}
