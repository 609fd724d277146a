import { pause } from "../../../base/pause";
import { showToast } from "../../../ui/overlays/toast";

let settings: Promise<typeof import("./settings")> | undefined;

/** No part of the start: they come in the first pause after it, and then open at once, with or without a network. */
export function loadSettings(): void {
  void pause().then(load);
}

export async function openSettings(): Promise<void> {
  try {
    (await load()).showSettings();
  } catch (error) {
    console.error("[SETTINGS]", error);
    showToast("Settings could not be loaded. Check the connection, then try again.", "error");
  }
}

function load() {
  settings ??= import("./settings");
  settings.catch(() => {
    settings = undefined;
  });
  return settings;
}
