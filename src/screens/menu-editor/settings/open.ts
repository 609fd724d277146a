import { latePart } from "../../../base/late-part";
import { pause } from "../../../base/pause";
import { showToast } from "../../../ui/overlays/toast";

const settings = latePart(() => import("./settings"));

/** No part of the start: they come in the first pause after it, and then open at once, with or without a network. */
export async function loadSettings(): Promise<void> {
  await pause();
  await settings();
}

let isOpening = false;

export async function openSettings(): Promise<void> {
  // on a slow line a second tap comes before the first has shown anything
  if (isOpening) return;
  isOpening = true;
  try {
    (await settings()).showSettings();
  } catch (error) {
    console.error("[SETTINGS]", error);
    showToast("Settings could not be loaded. Check the connection, then try again.", "error");
  } finally {
    isOpening = false;
  }
}
