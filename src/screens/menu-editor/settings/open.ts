import { pause } from "../../../base/pause";
import { showToast } from "../../../ui/overlays/toast";

let settings: Promise<typeof import("./settings")> | undefined;

/** No part of the start: they come in the first pause after it, and then open at once, with or without a network. */
export function loadSettings(): void {
  void pause().then(load);
}

let isOpening = false;

export async function openSettings(): Promise<void> {
  // on a slow line a second tap comes before the first has shown anything
  if (isOpening) return;
  isOpening = true;
  try {
    (await load()).showSettings();
  } catch (error) {
    console.error("[SETTINGS]", error);
    showToast("Settings could not be loaded. Check the connection, then try again.", "error");
  } finally {
    isOpening = false;
  }
}

function load() {
  settings ??= import("./settings");
  settings.catch(() => {
    settings = undefined;
  });
  return settings;
}
